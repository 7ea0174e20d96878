const longestWaitMs = 1000;

/** Settles once whatever fades or moves in the workspace has come to rest. What turns for ever doesn't count. */
export async function animationsDone(): Promise<void> {
  const isPassing = ({ effect }: Animation) => Number.isFinite(Number(effect?.getComputedTiming().endTime));
  const passing = document.getAnimations().filter(isPassing);
  const atRest = Promise.allSettled(passing.map(({ finished }) => finished));
  await Promise.race([atRest, new Promise((resolve) => setTimeout(resolve, longestWaitMs))]);
}
