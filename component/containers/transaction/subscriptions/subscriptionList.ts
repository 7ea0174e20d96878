import { formatAmount } from '#core/amounts';
import { write } from '#core/elements/write';
import { html } from '#core/markup';
import { UserState } from '#core/state/userState';
import type { SubscriptionState, TrackedSubscription } from '#domain/ledger/entry';
import { fromPence, toPence } from '#domain/money';
import { emptyList, sectionRow, subscriptionRow } from './subscriptionTemplates';

type Items = readonly TrackedSubscription[];

function summaryOf(items: Items): string {
  if (items.length === 0) return 'No subscriptions';
  const count = (state: SubscriptionState) => items.filter((item) => item.state === state).length;
  const [alerts, cancelled] = [count('alert'), count('cancelled')];
  return [
    `${items.length} subscription${items.length === 1 ? '' : 's'}`,
    `${count('tracked')} active`,
    alerts > 0 && `${alerts} need attention`,
    cancelled > 0 && `${cancelled} cancelled`,
  ]
    .filter(Boolean)
    .join(' · ');
}

/** What all that goes on comes to in a month, a yearly payment by its twelfth. */
function monthlyOut(items: Items): number {
  const active = items.filter(({ state }) => state === 'tracked');
  return fromPence(active.reduce((sum, { monthlyAmount }) => sum + toPence(Math.abs(monthlyAmount)), 0));
}

const rowsIn = (list: HTMLElement) => [...list.querySelectorAll<HTMLElement>('.rowContainer')];

/** The view of the user's recurring payments. */
export class SubscriptionList {
  /** A badge that gets its focus back mustn't open its card again. */
  constructor(private readonly returnFocus: (badge: HTMLElement) => void) {}

  render(items: Items): void {
    const list = document.getElementById('subscriptionList');
    if (!list) return;
    write('subscriptionListSummary', summaryOf(items));
    write('subscriptionMonthlyOut', html`<span class="currency">${UserState.CURRENCY}</span>${formatAmount(monthlyOut(items))}`);
    const isCancelled = ({ state }: TrackedSubscription) => state === 'cancelled';
    const sections = [
      { label: 'Active', rows: items.filter((item) => !isCancelled(item)) },
      { label: 'Cancelled', rows: items.filter(isCancelled) },
    ].filter(({ rows }) => rows.length > 0);
    const rows = sections.flatMap((section) => section.rows).map(subscriptionRow);
    let position = 0;
    const before = rowsIn(list);
    const focused = before.find((row) => row.contains(document.activeElement));
    const markup = sections.map((section) => [sectionRow(section.label), section.rows.map(() => rows[position++])]);
    write(list, rows.length > 0 ? html`${markup}` : emptyList());
    for (const [index, row] of rowsIn(list).entries()) {
      const { menu, details } = rows[index].contents;
      write(row.querySelector('.rowDropDownMenu'), menu!());
      write(row.querySelector('.transactionDetails'), details!());
    }
    if (!focused || document.activeElement !== document.body) return;
    // A badge that reads otherwise is a new one.
    const badge = focused.isConnected && focused.querySelector<HTMLElement>('.subscriptionIndicator');
    if (badge) return this.returnFocus(badge);
    // Whoever meant the row that is gone, and presses Enter twice, must not cancel the one in its place.
    const row = rowsIn(list)[before.indexOf(focused)] ?? rowsIn(list).at(-1);
    row?.querySelector<HTMLElement>('.rowDropDownMenuIcon')?.focus({ preventScroll: true });
  }
}
