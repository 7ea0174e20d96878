import { UiElement } from '#core/elements/element';
import { reducedMotion } from '#core/motion/motion';

const introExitDurationMs = 180;

/** The welcome rises a little as it goes. Hide it as soon as this settles; an exit that was cut short counts as well. */
export async function playExit(backdrop: HTMLElement): Promise<void> {
  const parts = [backdrop, ...backdrop.querySelectorAll<HTMLElement>('#introDialog')];
  for (const part of parts) new UiElement(part).clearAnimations();
  const leaving = { transform: ['none', 'translateY(-12px) scale(0.99)'], filter: ['blur(0)', 'blur(2px)'] };
  const keyframes = [{ opacity: [1, 0] }, { opacity: [1, 0], ...(!reducedMotion.matches && leaving) }];
  const easings = ['ease-in', 'cubic-bezier(0.4, 0, 0.2, 1)'];
  const animations = parts.map((part, index) =>
    part.animate(keyframes[index] ?? {}, { duration: introExitDurationMs, easing: easings[index], fill: 'forwards' }),
  );
  await Promise.allSettled(animations.map(({ finished }) => finished));
  for (const animation of animations) animation.cancel();
}
