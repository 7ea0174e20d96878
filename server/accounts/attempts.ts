import type { ServerContext } from '#server/core/context';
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
  const { store } = context;
  const key = `${thing}:${who}`;
  const now = secondsNow(context);
  store.prepare('DELETE FROM attempts WHERE at <= ?').run(now - DAY);
  const count = store.prepare('SELECT count(*) FROM attempts WHERE key = ? AND at > ?').pluck();
  if (LIMITS[thing].some(({ most, seconds }) => (count.get(key, now - seconds) as number) >= most)) return false;
  store.prepare('INSERT INTO attempts (key, at) VALUES (?, ?)').run(key, now);
  return true;
}

export function forgetAttempts(context: ServerContext, thing: Thing, who: string | number): void {
  context.store.prepare('DELETE FROM attempts WHERE key = ?').run(`${thing}:${who}`);
}
