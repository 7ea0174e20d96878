import type { FastifyInstance, FastifyRequest } from 'fastify';
import { appOrigin, settings } from '#settings';

/** The workspace page as the host names it and as the browser does; a development run adds its own address. */
export const PAGE_ORIGINS: readonly string[] = [appOrigin, `https://${settings.pageHost}`];

/**
 * The page opens some requests itself, with the user's cookies. No other page
 * may read a reply.
 */
export function answerPageOnly(server: FastifyInstance, pageOrigins: readonly string[]): void {
  server.addHook('onRequest', async (request, reply) => {
    const { origin } = request.headers;
    if (!origin || !pageOrigins.includes(origin)) return;
    reply.headers({ 'access-control-allow-origin': origin, 'access-control-allow-credentials': 'true', vary: 'Origin' });
    if (request.method !== 'OPTIONS') return;
    reply.headers({
      'access-control-allow-methods': 'GET, POST, DELETE',
      'access-control-allow-headers': 'Accept, Authorization, Content-Type, If-None-Match, X-CSRF-Token, X-Requested-With',
      'access-control-max-age': '600',
    });
    return reply.code(204).send();
  });
}

/** Browsers name the page that sends a request; a foreign one can't use the user's cookies. */
export function comesFromForeignPage(request: FastifyRequest, pageOrigins: readonly string[]): boolean {
  return request.headers.origin !== undefined && !pageOrigins.includes(request.headers.origin);
}
