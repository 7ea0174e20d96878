import { reducedMotion } from '#core/motion/motion';

const shut: Keyframe = { height: '0px', opacity: 0, transform: 'translateY(-4px)' };
const openAt = (height: number): Keyframe => ({ height: `${height}px`, opacity: 1, transform: 'none' });

interface Movement {
  animation: Animation;
  isShutting: boolean;
}

/**
 * Each element's one movement. A newer one takes over from where the older one
 * stands, and the older one's end step never runs.
 */
const movements = new WeakMap<HTMLElement, Movement>();

/** Opens what has just been displayed to its natural height. */
export function openHeight(element: HTMLElement, finish: () => void): void {
  const from = movements.has(element) ? openAt(element.getBoundingClientRect().height) : shut;
  move(element, false, from, openAt(element.scrollHeight), { duration: 180, easing: 'cubic-bezier(0.16, 1, 0.3, 1)' }, finish);
}

export function shutHeight(element: HTMLElement, finish: () => void): void {
  const from = openAt(element.getBoundingClientRect().height);
  move(element, true, from, shut, { duration: 150, easing: 'cubic-bezier(0.4, 0, 0.2, 1)' }, finish);
}

export function isShutting(element: HTMLElement): boolean {
  return movements.get(element)?.isShutting === true;
}

/** Lets an element take its natural height at once. */
export function releaseHeight(element: HTMLElement): void {
  const movement = movements.get(element);
  movements.delete(element);
  movement?.animation.cancel();
  element.style.removeProperty('overflow');
}

function move(
  element: HTMLElement,
  isShutting: boolean,
  from: Keyframe,
  to: Keyframe,
  timing: KeyframeAnimationOptions,
  finish: () => void,
): void {
  releaseHeight(element);
  element.style.overflow = 'hidden';
  const animation = element.animate([from, to], { ...timing, fill: 'forwards', ...(reducedMotion.matches && { duration: 0 }) });
  movements.set(element, { animation, isShutting });
  const end = (): void => {
    if (movements.get(element)?.animation !== animation) return;
    if (isShutting) finish();
    releaseHeight(element);
    if (!isShutting) finish();
  };
  animation.finished.then(end, end);
}
