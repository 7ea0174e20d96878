import { NumberTween } from '#core/motion/numberTween';

const symbols = '£$€¥₹';
const amount = new RegExp(
  String.raw`^\(?\s*[+\-\u2212]?\s*[${symbols}]?\s*(?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d+)?\s*(?:%|x|[${symbols}])?\s*\)?$`,
);

/** Whether a figure can be counted to: a month's name can't. */
export function isCountable(value: string | number): boolean {
  return typeof value === 'number' ? Number.isFinite(value) : amount.test(value.trim());
}

/** Counts to a figure, or writes what is none. */
export function showCardValue(element: HTMLElement, value: string | number, { fromZero = false, staticClass = '' } = {}): void {
  const isStatic = !isCountable(value);
  if (staticClass) element.classList.toggle(staticClass, isStatic);
  if (!isStatic) {
    element.removeAttribute('title');
    NumberTween.to(element, value, { duration: 650, grouped: true, ...(fromZero && { from: 0 }) });
    return;
  }
  NumberTween.stop(element, false);
  const text = String(value);
  if (element.textContent !== text) element.textContent = text;
  element.title = text.trim();
  if (!element.title) element.removeAttribute('title');
}
