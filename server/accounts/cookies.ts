import type { FastifyReply, FastifyRequest } from 'fastify';

type CookieName = 'lumeto_auth' | 'lumeto_trust_token' | 'lumeto_trust_user';

/** The page's own event stream is a cross-site request, hence SameSite=None. */
const ATTRIBUTES = 'Path=/; HttpOnly; Secure; SameSite=None';

export function readCookie(request: FastifyRequest, name: CookieName): string {
  for (const pair of (request.headers.cookie ?? '').split(';')) {
    const [key, value = ''] = pair.split('=', 2);
    if (key?.trim() === name) return value.trim();
  }
  return '';
}

/** Without `maxAge` (in seconds) the cookie ends with the application. */
export function setCookie(reply: FastifyReply, name: CookieName, value: string, maxAge?: number): void {
  reply.header('set-cookie', `${name}=${value}; ${ATTRIBUTES}${maxAge === undefined ? '' : `; Max-Age=${maxAge}`}`);
}

export function expireCookie(reply: FastifyReply, name: CookieName): void {
  reply.header('set-cookie', `${name}=; ${ATTRIBUTES}; Max-Age=0; Expires=Thu, 01 Jan 1970 00:00:00 GMT`);
}
