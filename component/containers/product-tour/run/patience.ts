import { pause } from '#core/motion/motion';

const longestMs = 2000;

/**
 * Waits for one work after another, but no longer than this altogether: a server that says nothing keeps nobody from
 * their workspace, and what it says later is drawn then.
 */
export function patience(limitMs = longestMs): (work: Promise<unknown>) => Promise<void> {
  const end = pause(limitMs);
  return async (work) => void (await Promise.race([work, end]));
}
