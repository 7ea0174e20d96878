import { html, type Markup } from '#core/markup';
import type { SubscriptionState, TrackedSubscription } from '#domain/ledger/entry';
import { merchantIcons } from '../rows/icons';
import { money, movedMoney, nothing } from '../rows/rowData';
import { detailLabel, listRow, rowAttributes, viewDetails, type RowMarkup } from '../rows/rowParts';
import { subscriptionIndicator, subscriptionMenuActions } from '../rows/subscriptionBadge';

const states: Record<SubscriptionState, { label: string; dateLabel: string; dateOf: (item: TrackedSubscription) => string }> = {
  tracked: { label: 'Active', dateLabel: 'Last renewal', dateOf: (item) => item.lastRenewalDate || item.lastSeenDate },
  cancelled: { label: 'Cancelled', dateLabel: 'Last paid', dateOf: (item) => item.lastCancelledDate || item.lastSeenDate },
  alert: { label: 'Needs attention', dateLabel: 'Latest charge', dateOf: (item) => item.lastSeenDate },
};

export function emptyList(): Markup {
  return html`<div class="transactionEmptyState" role="status">
    <span class="transactionEmptyStateTitle">No subscriptions found</span>
    <p class="transactionEmptyStateCopy">Tracked subscriptions will appear here.</p>
    <p class="transactionEmptyStateCopy">To track one, choose "Track Subscription" in the menu at the end of a payment's row.</p>
  </div>`;
}

export function sectionRow(label: string): Markup {
  return html`<div class="totalDayAmount subscriptionSectionRow" role="heading" aria-level="3"><div class="merchantsContainer">${label}</div></div>`;
}

function detailLabels(item: TrackedSubscription): Markup {
  const { label, dateLabel, dateOf } = states[item.state];
  return html`${[
    detailLabel('Status', label, 'editLedger'),
    detailLabel('Category', item.category || 'Uncategorised', 'editCategory'),
    detailLabel('Card', item.card || 'Not assigned', 'editCard'),
    detailLabel('Average', money(item.averageAmount)),
    // What the headline counts: of two contracts with one merchant, or of a yearly one, the row's amount doesn't tell it.
    detailLabel('Monthly', money(item.monthlyAmount)),
    detailLabel('Payments', item.occurrenceCount),
    detailLabel('First seen', item.firstSeenDate || 'Unknown', 'editDate'),
    detailLabel(dateLabel, dateOf(item) || 'Unknown', 'editDate'),
    item.warningText ? detailLabel('Warning', item.warningText, 'editDescription') : nothing,
  ]}`;
}

/** A recurring payment, drawn like the ledger's own rows. */
export function subscriptionRow(item: TrackedSubscription, position: number): RowMarkup {
  const { merchant, lastAmount: amount, lastSeenDate: date, card, category, region, transactionId: id } = item;
  const name = merchant || 'Subscription';
  const index = `subscription_${item.key}`;
  const row = { name, amount, date, id, isSpending: true, optimistic: false };
  const flag = { ...item, label: 'SUB' };
  return listRow({
    index,
    displayIndex: position + 1,
    classes: ' subscriptionTransactionRow',
    attributes: rowAttributes({ index, date, name, amount, card, category, region }),
    icon: merchantIcons(name, index, region),
    name,
    caption: [category, card].filter(Boolean).join(' · '),
    badges: subscriptionIndicator(flag, row),
    amount: movedMoney('-', amount),
    heardName: `${name}, ${money(amount)}`,
    menu: () => [viewDetails(index), subscriptionMenuActions(row, flag)],
    details: () => detailLabels(item),
  });
}
