import { reducedMotion } from '#core/motion/motion';

const easing = 'cubic-bezier(0.22, 1, 0.36, 1)';

/** Lets elements come in one after another. */
export function animateSettingsWave(elements: Iterable<Element>, { duration = 540, offsetY = 14, stagger = 120 } = {}): void {
  if (reducedMotion.matches) return;
  const keyframes = [
    { opacity: 0, transform: `translateY(${offsetY}px) scale(0.985)` },
    { opacity: 1, transform: 'none' },
  ];
  [...elements].forEach((element, index) => {
    for (const animation of element.getAnimations()) animation.cancel();
    element.animate(keyframes, { duration, easing, delay: index * stagger, fill: 'backwards' });
  });
}
