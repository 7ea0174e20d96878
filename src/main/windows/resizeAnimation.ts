import type { PlatformWindow, Rectangle } from '../platform/types.ts';
import { wait } from '../utils/wait.ts';

const LENGTH_MS = 400;
const FRAME_DELAY_MS = 10;

/** Grows or shrinks the window about a centre that glides from the old one to the new, for as long as it is wanted. */
export async function animateToCentered(
  window: PlatformWindow,
  start: Rectangle,
  target: Rectangle,
  isWanted: () => boolean,
): Promise<void> {
  const startedAt = performance.now();
  while (isWanted()) {
    const progress = Math.min(1, (performance.now() - startedAt) / LENGTH_MS);
    window.setBounds(boundsBetween(start, target, progress * (2 - progress)));
    if (progress === 1) return;
    await wait(FRAME_DELAY_MS);
  }
}

function boundsBetween(start: Rectangle, target: Rectangle, share: number): Rectangle {
  const between = (from: number, to: number): number => from + (to - from) * share;
  const width = Math.round(between(start.width, target.width));
  const height = Math.round(between(start.height, target.height));
  const centreX = between(start.x + start.width / 2, target.x + target.width / 2);
  const centreY = between(start.y + start.height / 2, target.y + target.height / 2);
  return { x: Math.round(centreX - width / 2), y: Math.round(centreY - height / 2), width, height };
}
