/** Live: `matches` follows the user's setting. */
export const reducedMotion = window.matchMedia('(prefers-reduced-motion: reduce)');

export function nextFrame(): Promise<void> {
  return new Promise((resolve) => requestAnimationFrame(() => resolve()));
}

export function pause(ms = 0): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}

/** Left to themselves, they would begin a frame later: somebody waits for what follows them. */
export function beginAtOnce(animations: readonly Animation[]): void {
  for (const animation of animations) animation.startTime = document.timeline.currentTime;
}

/** Between two long pieces of work: the window draws and takes what is typed. One that isn't on show is not waited for. */
export function breathe(): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, 50);
    requestAnimationFrame(() => {
      clearTimeout(timer);
      resolve();
    });
  });
}
