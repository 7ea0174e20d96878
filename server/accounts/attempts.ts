import type { FastifyRequest } from 'fastify';
import type { ServerContext } from '#server/core/context';
import { Refusal } from '#server/core/refusal';
import { DAY, HOUR, MINUTE, secondsNow } from '#server/core/time';

/** How often a thing may be tried: `most` times in so many seconds, all lines at once. */
const LIMITS = {
  'sign-in': [{ most: 10, seconds: 15 * MINUTE }],
  client: [{ most: 100, seconds: 15 * MINUTE }],
  code: [
    { most: 1, seconds: MINUTE },
    { most: 5, seconds: HOUR },
    { most: 10, seconds: DAY },
  ],
  password: [{ most: 10, seconds: 15 * MINUTE }],
} as const;

type Thing = keyof typeof LIMITS;

/** Counts an attempt, unless there were too many: then it answers false. Attempts count before their outcome is known. */
export function mayTry(context: ServerContext, thing: Thing, who: string | number): boolean {
  return secondsToWait(context, thing, who) === 0;
}

/** As `mayTry`, for those who tell how long it takes until the next attempt counts. */
export function secondsToWait(context: ServerContext, thing: Thing, who: string | number): number {
  const { store } = context;
  const key = `${thing}:${who}`;
  const now = secondsNow(context);
  // Attempts of a time to come were noted while the clock was wrong.
  store.prepare('DELETE FROM attempts WHERE at <= ? OR at > ?').run(now - DAY, now);
  const oldestCounted = store.prepare('SELECT at FROM attempts WHERE key = ? AND at > ? ORDER BY at DESC LIMIT 1 OFFSET ?').pluck();
  const waits = LIMITS[thing].map(({ most, seconds }) => {
    const at = oldestCounted.get(key, now - seconds, most - 1) as number | undefined;
    return at === undefined ? 0 : at + seconds - now;
  });
  const wait = Math.max(...waits);
  if (wait === 0) store.prepare('INSERT INTO attempts (key, at) VALUES (?, ?)').run(key, now);
  return wait;
}

/** For what anybody may ask without a session, and what costs work or sends mail. */
export function limitClient(context: ServerContext, { ip }: FastifyRequest): void {
  if (!mayTry(context, 'client', ip)) throw new Refusal('Too many attempts. Please wait a few minutes and try again.');
}

export function forgetAttempts(context: ServerContext, thing: Thing, who: string | number): void {
  context.store.prepare('DELETE FROM attempts WHERE key = ?').run(`${thing}:${who}`);
}

/** For an attempt that failed by no fault of whoever made it. */
export function forgetLastAttempt(context: ServerContext, thing: Thing, who: string | number): void {
  context.store
    .prepare('DELETE FROM attempts WHERE rowid = (SELECT rowid FROM attempts WHERE key = ? ORDER BY at DESC LIMIT 1)')
    .run(`${thing}:${who}`);
}
