/** Live: `matches` follows the user's setting. */
export const reducedMotion = window.matchMedia('(prefers-reduced-motion: reduce)');

export function nextFrame(): Promise<void> {
  return new Promise((resolve) => requestAnimationFrame(() => resolve()));
}
