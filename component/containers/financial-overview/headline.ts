import { formatAmount, isBelowZero } from '#core/amounts';
import { write } from '#core/elements/write';
import { EventBus } from '#core/eventBus';
import { html, type Markup } from '#core/markup';
import type { NumberAnimationOptions, NumberAnimator } from '#core/motion/numberAnimator';
import { UserState } from '#core/state/userState';

/** Stands for a figure that nobody has told yet. */
export const unknown = '—';

const money = { decimals: 2, duration: 650, grouped: true };

/** The ids of a large figure's number and of the currency before it. */
interface Headline {
  value: string;
  currency: string;
}

/** What was last shown in each element: most changes leave most figures alone. */
const shown = new WeakMap<HTMLElement, string>();

export function showAmount(animator: NumberAnimator, id: string, amount: number, look: NumberAnimationOptions = {}): void {
  const element = document.getElementById(id);
  const text = `${look.prefix ?? ''}${amount}`;
  if (!element || (shown.get(element) === text && look.from === undefined)) return;
  shown.set(element, text);
  animator.to(element, amount, { ...money, ...look });
}

/** With its currency, and the sign before it. */
export function showMoney(animator: NumberAnimator, id: string, amount: number | null): void {
  if (amount === null) withholdAmount(animator, id);
  else showAmount(animator, id, amount, { prefix: UserState.CURRENCY });
}

const currencyBefore = (amount: number) => `${isBelowZero(amount) ? '-' : ''}${UserState.CURRENCY}`;

/** A figure that can't be told stands where it was, then gives way to a dash. */
export function withholdAmount(animator: NumberAnimator, id: string): void {
  const element = document.getElementById(id);
  if (!element) return;
  shown.delete(element);
  animator.stop(element, false);
  write(id, unknown);
}

export function showHeadline(animator: NumberAnimator, { value, currency }: Headline, amount: number, { fromZero = false } = {}): void {
  fitHeadlines(value, formatAmount(amount).length + 1);
  write(currency, currencyBefore(amount));
  showAmount(animator, value, Math.abs(amount), fromZero ? { from: 0 } : {});
}

const lengths = new Map<string, number>();

/** All large figures have one size: that of the longest. */
function fitHeadlines(value: string, length: number): void {
  lengths.set(value, length);
  document.getElementById('financialOverview')?.style.setProperty('--length', String(Math.max(...lengths.values())));
}

export function withholdHeadline(animator: NumberAnimator, { value, currency }: Headline): void {
  fitHeadlines(value, 1);
  withholdAmount(animator, value);
  write(currency, '');
}

export function arrowOf(amount: number): Markup {
  return html`<i class="${amount < 0 ? 'icon-arrow-down' : 'icon-arrow-up'}"></i>`;
}

/** The theme's own colours: a fixed green that reads well on black doesn't on white. */
export function signColour(amount: number): string {
  return amount < 0 ? 'var(--negative)' : 'var(--positive)';
}

/** Whether nothing covers the workspace any more, for panels that come late. */
export function isWorkspaceRevealed(): boolean {
  return EventBus.get('Loader:Active') === false;
}
