import { formatAmount } from '#core/amounts';
import { UiElement } from '#core/elements/element';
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
  #drawn = '';
  /** The keys of the rows on show. */
  #order: readonly string[] = [];

  /** A badge that gets its focus back mustn't open its card again. */
  constructor(private readonly returnFocus: (badge: HTMLElement) => void) {}

  /** Draws only what is new: somebody may be reading. */
  render(items: Items): void {
    const list = document.getElementById('subscriptionList');
    const news = JSON.stringify([items, UserState.CURRENCY]);
    if (!list || (news === this.#drawn && list.childElementCount > 0)) return;
    this.#drawn = news;
    UiElement.getId('subscriptionListSummary').text(summaryOf(items));
    UiElement.getId('subscriptionMonthlyOut').html(
      html`<span class="currency">${UserState.CURRENCY}</span>${formatAmount(monthlyOut(items))}`,
    );
    const isCancelled = ({ state }: TrackedSubscription) => state === 'cancelled';
    const sections = [
      { label: 'Active', rows: items.filter((item) => !isCancelled(item)) },
      { label: 'Cancelled', rows: items.filter(isCancelled) },
    ].filter(({ rows }) => rows.length > 0);
    const rows = sections.flatMap((section) => section.rows).map(subscriptionRow);
    let position = 0;
    const focused = rowsIn(list).findIndex((row) => row.contains(document.activeElement));
    const markup = sections.map((section) => [sectionRow(section.label), section.rows.map(() => rows[position++])]);
    new UiElement(list).html(rows.length > 0 ? html`${markup}` : emptyList());
    for (const [index, row] of rowsIn(list).entries()) {
      const { menu, details } = rows[index].contents;
      new UiElement(row.querySelector<HTMLElement>('.rowDropDownMenu')!).html(menu!());
      new UiElement(row.querySelector<HTMLElement>('.transactionDetails')!).html(details!());
    }
    const order = sections.flatMap((section) => section.rows.map(({ key }) => key));
    if (focused >= 0) this.#focusAgain(list, focused, order.indexOf(this.#order[focused]));
    this.#order = order;
  }

  /** The same subscription, wherever it stands now, or the one that took the place of one that is gone. */
  #focusAgain(list: HTMLElement, before: number, now: number): void {
    const rows = rowsIn(list);
    const badge = rows[now < 0 ? Math.min(before, rows.length - 1) : now]?.querySelector<HTMLElement>('.subscriptionIndicator');
    if (badge) this.returnFocus(badge);
  }
}
