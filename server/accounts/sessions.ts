import type { FastifyReply, FastifyRequest } from 'fastify';
import type { ServerContext } from '#server/core/context';
import { Refusal } from '#server/core/refusal';
import type { Authenticate, SessionUser } from '#server/core/routes';
import { keyedHash, randomToken, tokenHash } from '#server/core/secrets';
import { SpareWrites } from '#server/core/spareWrites';
import { DAY, secondsNow } from '#server/core/time';
import { readCookie, setCookie } from './cookies';
import { ACCOUNT_DELETED, isLeftDevice } from './leftDevices';

const SESSION_SECONDS = 30 * DAY;

/** Tells whose request it is; a session in use lives on. */
export function authenticate(context: ServerContext): Authenticate {
  const find = context.store.prepare('SELECT id, user_id, expires_at FROM sessions WHERE token_hash = ?');
  const writes = new SpareWrites();
  const prolong = context.store.prepare('UPDATE sessions SET expires_at = ? WHERE id = ?');
  return (request) => {
    const token = readCookie(request, 'lumeto_auth');
    if (!token) return null;
    const now = secondsNow(context);
    const session = find.get(tokenHash(token)) as { id: number; user_id: number; expires_at: number } | undefined;
    if (!session && isLeftDevice(context, request)) throw new Refusal('Unauthorized', { status: 401, code: ACCOUNT_DELETED });
    if (!session) return null;
    if (session.expires_at <= now) {
      // A window that stayed open over a long sleep learns by its stream that it has to sign in again.
      context.streams.endSession(session.id);
      return null;
    }
    if (session.expires_at < now + SESSION_SECONDS - DAY) writes.try(() => prolong.run(now + SESSION_SECONDS, session.id));
    return sessionUser(context, session.user_id, session.id);
  };
}

/** Starts a session in the place of the one that the request came with. */
export function startSession(context: ServerContext, userId: number, request: FastifyRequest, reply: FastifyReply): SessionUser {
  endSessionOf(context, request);
  const { token, session } = addSession(context, userId);
  setCookie(reply, 'lumeto_auth', token);
  return session;
}

export function addSession(context: ServerContext, userId: number): { token: string; session: SessionUser } {
  const token = randomToken();
  const now = secondsNow(context);
  const runOut = context.store.prepare('DELETE FROM sessions WHERE expires_at <= ? RETURNING id').pluck().all(now) as number[];
  for (const id of runOut) context.streams.endSession(id);
  const { lastInsertRowid } = context.store
    .prepare('INSERT INTO sessions (user_id, token_hash, expires_at) VALUES (?, ?, ?)')
    .run(userId, tokenHash(token), now + SESSION_SECONDS);
  return { token, session: sessionUser(context, userId, Number(lastInsertRowid)) };
}

/** Ends the request's session, run out or not, and tells whose it was. */
export function endSessionOf(context: ServerContext, request: FastifyRequest): number | null {
  const ended = context.store
    .prepare('DELETE FROM sessions WHERE token_hash = ? RETURNING id, user_id')
    .get(tokenHash(readCookie(request, 'lumeto_auth'))) as { id: number; user_id: number } | undefined;
  if (!ended) return null;
  context.streams.endSession(ended.id);
  return ended.user_id;
}

export function endSessions(context: ServerContext, userId: number, except?: number): void {
  const ended = context.store
    .prepare('DELETE FROM sessions WHERE user_id = ? AND id IS NOT ? RETURNING id')
    .all(userId, except ?? null) as { id: number }[];
  for (const { id } of ended) context.streams.endSession(id);
}

function sessionUser(context: ServerContext, id: number, sessionId: number): SessionUser {
  return { id, sessionId, csrfToken: keyedHash(context.secret, 'csrf', sessionId) };
}
