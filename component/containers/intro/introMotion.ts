import { UiElement } from '#core/elements/element';
import { reducedMotion } from '#core/motion/motion';

const introExitDurationMs = 180;

/** The logo, which the loading screen has just wiped away, draws itself again once it can be seen. */
export function drawLogo(logo: Element, seen: Promise<void>): void {
  if (reducedMotion.matches) return;
  const drawing = logo.animate(
    { strokeDasharray: ['0 1', '1 1'], opacity: [0, 1, 1], rotate: ['-90deg', '0deg'] },
    { duration: 1100, easing: 'cubic-bezier(0.45, 0, 0.15, 1)', fill: 'backwards' },
  );
  drawing.pause();
  void seen.then(() => drawing.play());
}

/** The welcome rises a little as it goes. Hide it as soon as this settles; an exit that was cut short counts as well. */
export async function playExit(backdrop: HTMLElement, dialog: HTMLElement): Promise<void> {
  for (const part of [backdrop, dialog]) new UiElement(part).clearAnimations();
  const rise = { transform: ['none', 'translateY(-12px) scale(0.99)'], filter: ['blur(0)', 'blur(2px)'] };
  const timing = { duration: introExitDurationMs, fill: 'forwards' } as const;
  const animations = [
    backdrop.animate({ opacity: [1, 0] }, { ...timing, easing: 'ease-in' }),
    dialog.animate({ opacity: [1, 0], ...(!reducedMotion.matches && rise) }, { ...timing, easing: 'cubic-bezier(0.4, 0, 0.2, 1)' }),
  ];
  await Promise.allSettled(animations.map(({ finished }) => finished));
  for (const animation of animations) animation.cancel();
}
