import type { ServerContext } from '#server/core/context';

export const MINUTE = 60;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;

export function secondsNow(context: ServerContext): number {
  return Math.floor(context.now().getTime() / 1000);
}
