const badges = '#transactionContent .subscriptionIndicator';

const paymentOf = (badge: Element | null | undefined) => badge?.querySelector<HTMLElement>('.trackSubscription')?.dataset.db_id;

/** Whoever works by keyboard goes on from the row whose subscription was changed. */
export function keepBadgeFocus(redraw: () => void, returnFocus: (badge: HTMLElement) => void): void {
  const payment = paymentOf(document.activeElement?.closest(badges));
  redraw();
  if (!payment) return;
  const again = [...document.querySelectorAll<HTMLElement>(badges)].find((badge) => paymentOf(badge) === payment);
  if (again) returnFocus(again);
}
