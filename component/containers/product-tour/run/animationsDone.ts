import { nextFrame, pause } from '#core/motion/motion';

/** What comes to its place takes no longer; bars that fill up and figures that roll may go on. */
const longestMs = 400;
/** A fade begins a few frames after it was asked for. */
const framesBehind = 4;

async function frames(count: number): Promise<void> {
  for (let passed = 0; passed < count; passed += 1) await nextFrame();
}

/** Those that end by themselves, without the tour's own. */
function running(): Animation[] {
  return document.getAnimations().filter(({ effect }) => {
    const target = effect instanceof KeyframeEffect ? effect.target : null;
    return Number.isFinite(Number(effect?.getComputedTiming().endTime)) && !target?.closest('#productTourContainer');
  });
}

/** Settles once everything in the workspace stands where it will stay. */
export async function animationsDone(): Promise<void> {
  await frames(2);
  const brief = running().filter(({ effect }) => Number(effect?.getComputedTiming().endTime) <= longestMs);
  const atRest = Promise.allSettled(brief.map(({ finished }) => finished));
  await Promise.race([atRest, pause(longestMs)]);
}

/** For work that nobody sees: whatever would move meanwhile is at its end at once. */
export async function withoutAnimations(work: () => Promise<void>): Promise<void> {
  let frame = 0;
  const skip = () => {
    for (const animation of running()) animation.finish();
    frame = requestAnimationFrame(skip);
  };
  skip();
  try {
    await work();
    await frames(framesBehind);
  } finally {
    cancelAnimationFrame(frame);
  }
}
