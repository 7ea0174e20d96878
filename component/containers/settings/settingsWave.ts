import { reducedMotion } from '#core/motion/motion';

const timing = { duration: 540, easing: 'cubic-bezier(0.22, 1, 0.36, 1)', fill: 'backwards' } as const;
const staggerMs = 120;

/** Lets elements come in one after another. */
export function animateSettingsWave(elements: Iterable<Element>): void {
  if (reducedMotion.matches) return;
  const keyframes = [
    { opacity: 0, transform: 'translateY(14px) scale(0.985)' },
    { opacity: 1, transform: 'none' },
  ];
  [...elements].forEach((element, index) => {
    for (const animation of element.getAnimations()) animation.cancel();
    element.animate(keyframes, { ...timing, delay: index * staggerMs });
  });
}
