import { createHmac } from 'node:crypto';
import type { ServerContext } from '#server/core/context';
import { isSameText } from '#server/core/secrets';
import { MINUTE, secondsNow } from '#server/core/time';

export const TOKEN_SECONDS = 5 * MINUTE;

interface Claims {
  sub: number;
  exp: number;
}

/** Lets a user's application deliver events for a while, and do nothing else. */
export function signToken(context: ServerContext, userId: number): string {
  const claims: Claims = { sub: userId, exp: secondsNow(context) + TOKEN_SECONDS };
  const content = [{ alg: 'HS256', typ: 'JWT' }, claims].map(encode).join('.');
  return `${content}.${signatureOf(context, content)}`;
}

/** The user whom the token was given to, or null when it isn't ours or has run out. */
export function userOfToken(context: ServerContext, token: string): number | null {
  const [header, payload = '', signature = ''] = token.split('.');
  if (!isSameText(signature, signatureOf(context, `${header}.${payload}`))) return null;
  const { sub, exp }: Claims = JSON.parse(Buffer.from(payload, 'base64url').toString());
  return exp > context.now().getTime() / 1000 ? sub : null;
}

function signatureOf({ secret }: ServerContext, content: string): string {
  return createHmac('sha256', secret).update(`usage ${content}`).digest('base64url');
}

function encode(value: object): string {
  return Buffer.from(JSON.stringify(value)).toString('base64url');
}
