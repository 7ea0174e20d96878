import { UiElement } from '#core/elements/element';
import { NumberTween } from '#core/motion/numberTween';

const COUNT_MS = 650;

export type CountTo = (figure: HTMLElement, text: string, options?: { from?: number }) => void;

/**
 * Counts the figures of a list to their new values. Whether the list can be seen is asked once: every further question
 * after a change would have the whole page laid out again.
 */
export function countFigures(list: HTMLElement, isStatic = false): CountTo {
  const duration = !isStatic && new UiElement(list).isVisible() ? COUNT_MS : 0;
  return (figure, text, options) => NumberTween.to(figure, text, { ...options, duration, animateHidden: true });
}
