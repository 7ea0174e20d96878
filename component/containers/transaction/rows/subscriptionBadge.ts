import { html, truncate, type Markup } from '#core/markup';
import type { SubscriptionFlag, SubscriptionState, TrackedSubscription } from '#domain/ledger/entry';
import { offeredActions } from './rowActions';
import { money, nothing, numberOf, type Allocation, type RowData } from './rowData';
import { dataAttributes } from './rowParts';

export type Subscription = Partial<SubscriptionFlag> & Partial<TrackedSubscription>;

/** The parts of a row that the badge and its buttons read. */
type SubscribedRow = Pick<RowData, 'name' | 'amount' | 'date' | 'isSpending' | 'brokerage' | 'optimistic'> & { id?: number | string };

type DateField = 'lastRenewalDate' | 'lastSeenDate' | 'lastCancelledDate';

const states: Record<SubscriptionState, { dateLabel: string; date: DateField; statusLabel: string; badge: string }> = {
  tracked: { dateLabel: 'Last renewal', date: 'lastRenewalDate', statusLabel: 'Active subscription', badge: 'Active' },
  cancelled: { dateLabel: 'Last paid', date: 'lastCancelledDate', statusLabel: 'Cancelled subscription', badge: 'Cancelled' },
  alert: { dateLabel: 'Latest charge', date: 'lastSeenDate', statusLabel: 'Potential active subscription', badge: 'Warning' },
};

const badgeTones: Record<SubscriptionState, string> = { tracked: 'badge-pink', cancelled: '', alert: 'badge-negative' };

function stateOf(flag: Subscription): SubscriptionState {
  const state = String(flag.state ?? '').trim();
  return Object.hasOwn(states, state) ? (state as SubscriptionState) : 'tracked';
}

const latestCharge = (flag: Subscription, row: SubscribedRow) => numberOf(flag.lastAmount ?? row.amount);

/** The "SUB" badge with its card; nothing for a payment that nobody watches. Its amount tells two contracts of a merchant apart. */
export function subscriptionIndicator(flag: Subscription | null | undefined, row: SubscribedRow): Markup {
  if (!flag?.label) return nothing;
  const state = stateOf(flag);
  const merchant = flag.merchant || row.name || 'Subscription';
  const stateClass = state === 'tracked' ? (flag.isTracked ? ' is-tracked' : '') : ` is-${state}`;
  return html`<span class="subscriptionIndicator${stateClass}" data-subscription-watch="true" role="button" tabindex="0" aria-expanded="false" aria-haspopup="dialog" aria-label="View subscription details for ${merchant}: ${flag.label}, ${money(latestCharge(flag, row))}"><span class="subscriptionIndicatorLabel badge ${badgeTones[state]}">${flag.label}</span>${watchCard(flag, row, state, merchant)}</span>`;
}

function watchCard(flag: Subscription, row: SubscribedRow, state: SubscriptionState, merchant: string): Markup {
  const { dateLabel, date, statusLabel, badge } = states[state];
  const latest = latestCharge(flag, row);
  const warning = flag.warningText?.trim() || (state === 'alert' ? 'A charge was detected after cancellation.' : '');
  return html`<div class="subscriptionIndicatorHover subscriptionWatchHover hover-card is-${state}" data-docs="transactionSubscriptions" role="dialog" aria-label="Subscription details">
<span class="hoverEyebrow">Subscription Watch</span>
<div class="hoverHeading"><span class="hoverTitle">${truncate(merchant, 23)}</span><span class="subscriptionHoverBadge badge ${badgeTones[state]} is-${state}">${badge}</span></div>
<span class="hoverStatus">${flag.statusLabel || statusLabel}</span>
<div class="hoverStats">${[
    hoverStat('Average charge', money(numberOf(flag.averageAmount ?? latest))),
    hoverStat('Payments', Math.max(1, numberOf(flag.occurrenceCount))),
    hoverStat('First seen', flag.firstSeenDate || row.date || 'Unknown'),
    hoverStat(dateLabel, flag[date] || flag.lastRenewalDate || flag.lastSeenDate || row.date || 'Unknown'),
  ]}</div>
${warning ? html`<p class="subscriptionHoverWarning">${warning}</p>` : nothing}
<div class="hoverDivider"></div>
<div class="hoverFooter"><span>Latest charge</span><b>${money(latest)}</b></div>
${subscriptionPopupActions(row, flag)}
</div>`;
}

export function hoverStat(label: string, value: string | number): Markup {
  return html`<div class="hoverStat"><span>${label}</span><b>${value}</b></div>`;
}

interface SubscriptionAction {
  action?: 'track' | 'cancel' | 'remove';
  label?: string;
  icon?: string;
}

export function subscriptionActions(flag: Subscription): SubscriptionAction[] {
  const isCancelled = flag.state === 'cancelled';
  const isTracked = flag.state === 'tracked' || flag.isTracked === true;
  const actions: SubscriptionAction[] = [
    isTracked && !isCancelled
      ? { action: 'cancel', label: 'Cancel', icon: 'icon-contract' }
      : { action: 'track', label: 'Track', icon: 'icon-bookmark' },
  ];
  if (isTracked || isCancelled || flag.state === 'alert') actions.push({ action: 'remove', label: 'Untrack', icon: 'icon-clear' });
  return actions;
}

/** A row without a server id can't be asked for anything. */
function isTrackable({ id }: Pick<SubscribedRow, 'id'>): boolean {
  return offeredActions.has('track') && numberOf(id) > 0;
}

export function subscriptionActionButton(row: Pick<SubscribedRow, 'id'>, action: SubscriptionAction, classes = ''): Markup {
  const { action: name = 'track', label = 'Track', icon = 'icon-bookmark' } = action;
  const attributes = dataAttributes({ action: name, db_id: row.id, ledger: 'Spending' });
  return html`<button type="button" class="trackSubscription ${classes}"${attributes}><i class="${icon}"></i><span>${label}</span></button>`;
}

export function subscriptionPopupActions(row: SubscribedRow, flag: Subscription): Markup {
  if (!isTrackable(row)) return nothing;
  const buttons = subscriptionActions(flag).map((action, position) =>
    subscriptionActionButton(
      row,
      action,
      position === 0 ? 'subscriptionHoverAction control' : 'subscriptionHoverAction is-secondary control',
    ),
  );
  return html`<div class="subscriptionHoverActions">${buttons}</div>`;
}

export function subscriptionMenuActions(row: SubscribedRow, flag: Subscription | null | undefined): Markup {
  if (!flag?.label || !isTrackable(row)) return nothing;
  return html`${subscriptionActions(flag).map((action) => subscriptionActionButton(row, action, 'menuItem menu-item'))}`;
}

export function trackSubscriptionButtons(row: SubscribedRow, dpa?: Allocation, flag?: Subscription | null): Markup {
  if (row.optimistic || !row.isSpending || row.brokerage || dpa?.isDpa || flag?.label || !isTrackable(row)) return nothing;
  return subscriptionActionButton(row, { action: 'track', label: 'Track Subscription', icon: 'icon-bookmark' }, 'menuItem menu-item');
}
