import type { ServerContext } from './context';

/** In seconds. */
export const MINUTE = 60;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;
export const DAY_MS = DAY * 1000;

export function secondsNow(context: ServerContext): number {
  return Math.floor(context.now().getTime() / 1000);
}

/** Node goes on in the time zone that it found at its start, while the computer travels. One that was set for it stays. */
export function followTimeZone(): void {
  if (!process.env.TZ) delete process.env.TZ;
}
