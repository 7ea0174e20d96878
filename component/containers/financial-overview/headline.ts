import { formatAmount } from '#core/amounts';
import type { NumberAnimator } from '#core/numberAnimator';
import { EventBus } from '#core/eventBus';
import { UserState } from '#core/userState';

const look = { decimals: 2, duration: 650, grouped: true };

interface Headline {
  /** Of the element that holds the number. */
  value: string;
  currency: string;
}

/** Moves a panel's large figure to its amount. */
export function showHeadline(animator: NumberAnimator, { value, currency }: Headline, amount: number, { fromZero = false } = {}): void {
  const element = document.getElementById(value);
  if (!element) return;
  element.parentElement?.style.setProperty('--length', String(formatAmount(amount).length + 1));
  write(currency, UserState.CURRENCY);
  animator.to(element, amount, fromZero ? { ...look, from: 0 } : look);
}

/** A figure that can't be told stands where it was, then gives way to a dash. */
export function withholdHeadline(animator: NumberAnimator, { value, currency }: Headline): void {
  animator.stop(document.getElementById(value), false);
  write(value, '—');
  write(currency, '');
}

/** Writes into an element only when its text changes. */
export function write(id: string, text: string): void {
  const element = document.getElementById(id);
  if (element && element.textContent !== text) element.textContent = text;
}

/** Whether nothing covers the workspace any more, for panels that come late. */
export function isWorkspaceRevealed(): boolean {
  return EventBus.get('Loader:Active') === false;
}

/** The theme's own colours: a fixed green that reads well on black doesn't on white. */
export function signColour(amount: number): string {
  return amount < 0 ? 'var(--negative)' : 'var(--positive)';
}
