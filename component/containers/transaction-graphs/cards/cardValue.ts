import { NumberTween } from '#core/motion/numberTween';

const COUNT_MS = 650;
const symbols = '£$€¥₹';
const amount = new RegExp(
  String.raw`^\(?\s*[+\-\u2212]?\s*[${symbols}]?\s*(?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d+)?\s*(?:%|x|[${symbols}])?\s*\)?$`,
);

/** Whether a figure can be counted to: a month's name can't. */
function isCountable(value: string | number): boolean {
  return typeof value === 'number' ? Number.isFinite(value) : amount.test(value.trim());
}

/** Counts to a figure, or writes what is none. */
export function showCardValue(element: HTMLElement, value: string | number, { fromZero = false, staticClass = '' } = {}): void {
  const isStatic = !isCountable(value);
  if (staticClass) element.classList.toggle(staticClass, isStatic);
  if (!isStatic) {
    hush(element);
    element.removeAttribute('title');
    NumberTween.to(element, value, { duration: COUNT_MS, grouped: true, ...(fromZero && { from: 0 }) });
    return;
  }
  NumberTween.stop(element, false);
  const text = String(value);
  if (element.textContent !== text) element.textContent = text;
  element.title = text.trim();
  if (!element.title) element.removeAttribute('title');
}

const hushed = new WeakMap<Element, number>();

/** Only where the figures end up is to be heard, not every number on the way. */
function hush(element: HTMLElement): void {
  const region = element.closest('[aria-live]');
  if (!region) return;
  region.ariaBusy = 'true';
  clearTimeout(hushed.get(region));
  hushed.set(
    region,
    window.setTimeout(() => (region.ariaBusy = null), COUNT_MS + 50),
  );
}
