import { html, optionMarkup, type Markup } from '#core/markup';
import type { BrokerageActivityItem, BrokerageActivityKind } from '#domain/brokerages';
import { amountOf, isReviewable, isZeroCorrection, itemState, type ItemState } from './itemState';

/** What the user has put into an item's card. It holds for the item as it was then. */
export interface BrokerageDraft {
  fingerprint: string;
  category?: string;
  kind?: string;
  /** As it was typed. */
  amount?: string;
}

interface BrokerageList {
  rows: readonly BrokerageActivityItem[];
  drafts: ReadonlyMap<string, BrokerageDraft>;
  /** The item that is being saved. */
  pending: string;
  error: string;
  /** The item that the error is about; empty for the list itself. */
  errorRowId: string;
  nextCursor: string | null;
  isLoading: boolean;
}

const icons: Record<ItemState['tone'], string> = { recorded: 'icon-check', waiting: 'icon-history', review: 'icon-warning' };
const kinds: Record<BrokerageActivityKind, string> = {
  income: 'Income',
  expense: 'Expense',
  transfer: 'Transfer / no financial change',
};

const currencyOf = ({ currency }: Pick<BrokerageActivityItem, 'currency'>) => (/^[A-Z]{3}$/.test(currency) ? currency : 'GBP');

function amountText(item: Pick<BrokerageActivityItem, 'amount' | 'currency'>): string {
  const amount = amountOf(item);
  if (amount === null) return 'Amount unverified';
  return new Intl.NumberFormat('en-GB', { style: 'currency', currency: currencyOf(item) }).format(amount);
}

function dateText(day: string): string {
  const date = new Date(day);
  if (Number.isNaN(date.getTime())) return '';
  return new Intl.DateTimeFormat('en-GB', { day: 'numeric', month: 'short', year: 'numeric', timeZone: 'UTC' }).format(date);
}

function errorBlock(message: string, canRetry = true): Markup {
  const retry = canRetry ? html`<button type="button" class="control brokerageActivityRetry">Try again</button>` : '';
  return html`<div class="brokerageActivityError" role="alert"><p>${message}</p>${retry}</div>`;
}

export function usualKind(item: BrokerageActivityItem): BrokerageActivityKind {
  if (isZeroCorrection(item)) return 'transfer';
  return item.kind in kinds ? item.kind : Number(item.amount) < 0 ? 'expense' : 'income';
}

function fields(item: BrokerageActivityItem, draft: Partial<BrokerageDraft>, off: string): Markup | string {
  const { id, isReconciliation } = item;
  if (!isReviewable(item)) return '';
  const category = draft.category ?? (item.category || (isReconciliation ? 'Brokerage reconciliation' : ''));
  const line = (label: string, control: Markup) =>
    html`<div class="bankReviewField"><span class="bankReviewLabel">${label}</span>${control}</div>`;
  const categoryField = line(
    'Category',
    html`<input class="input" type="text" aria-label="Category" maxlength="100" placeholder="Enter a category" autocomplete="off" data-brokerage-category="${id}" value="${category}"${off}>`,
  );
  if (item.applied) return html`<div class="bankReviewFields">${categoryField}</div>`;
  const chosen = draft.kind ?? usualKind(item);
  const offered = isZeroCorrection(item) ? [['transfer', 'No financial change']] : Object.entries(kinds);
  const options = offered.map(([value, label]) => optionMarkup({ value, label, selected: value === chosen }));
  const hint = isReconciliation ? 'Verified amount, cannot be edited.' : 'Enter expenses as a negative amount.';
  return html`<div class="bankReviewFields">${categoryField}
${line('Type', html`<custom-select class="control bankReviewControl" aria-label="Activity type" data-brokerage-kind="${id}" value="${chosen}"${off}>${options}</custom-select>`)}
${line(
  `Amount (${currencyOf(item)})`,
  html`<input class="input brokerageAmount" type="text" aria-label="Amount (${currencyOf(item)})" autocomplete="off" data-brokerage-amount="${id}" data-currency="${currencyOf(item)}" aria-describedby="brokerage-amount-hint-${id}" value="${draft.amount ?? item.amount ?? ''}"${isReconciliation ? ' readonly' : ''}${off}>`,
)}
<p class="caption bankReviewHint" id="brokerage-amount-hint-${id}">${hint}</p></div>`;
}

function card(item: BrokerageActivityItem, list: BrokerageList): Markup {
  const { id, brokerage, symbol, reportedValue } = item;
  const { title, label, tone, description, note, action } = itemState(item);
  const isSaving = list.pending === id;
  const off = list.pending ? ' disabled' : '';
  const save = html`<button type="button" class="button button-primary brokerageActivitySave" data-brokerage-id="${id}"${off}>${isSaving ? 'Saving…' : action}</button>`;
  return html`<article class="brokerageActivityRow" data-brokerage-row="${id}" data-state="${tone}" aria-labelledby="brokerage-title-${id}" aria-busy="${isSaving}">
<header><span class="brokerageActivityIcon" aria-hidden="true"><i class="${icons[tone]}"></i></span><div class="rowTexts"><span class="brokerageActivityBroker">${brokerage || 'Brokerage'}</span><span class="rowCaption brokerageActivityMeta">${[dateText(item.date), symbol, reportedValue && amountText(reportedValue)].filter(Boolean).join(' · ')}</span></div><span class="bankReviewBadge brokerageActivityBadge">${label}</span><span class="brokerageActivityAmount${amountOf(item) === null ? ' isUnverified' : ''}">${amountText(item)}</span></header>
<div class="brokerageActivityBody"><h3 id="brokerage-title-${id}">${title}</h3><p class="muted">${description}</p>
${fields(item, list.drafts.get(id) ?? {}, off)}<p class="caption brokerageActivityNote">${note}</p>${list.errorRowId === id ? errorBlock(list.error, false) : ''}
<footer class="brokerageActivityActions">${action ? save : html`<p class="caption brokerageActivityWaitingHint">No review action available yet</p>`}</footer></div></article>`;
}

function emptyList(isLoading: boolean): Markup {
  const [title, text] = isLoading
    ? ['Loading brokerage activity', 'Checking for records to review…']
    : ['Nothing to reconcile', 'Brokerage activity needing attention will appear here.'];
  return html`<div class="bankReviewEmpty brokerageActivityEmpty" role="status"><span class="bankReviewEmptyIcon" aria-hidden="true"><i class="icon-bar-graph"></i></span><h3>${title}</h3><p>${text}</p></div>`;
}

export function brokerageSection(list: BrokerageList): Markup {
  const { rows, error, errorRowId, nextCursor, isLoading, pending } = list;
  const more = html`<button type="button" class="control brokerageActivityMore"${isLoading || pending ? ' disabled' : ''}>${isLoading ? 'Loading…' : 'Load more activity'}</button>`;
  return html`<div class="brokerageActivitySection" aria-busy="${isLoading}">${error && !errorRowId ? errorBlock(error) : ''}
${rows.length === 0 && !error ? emptyList(isLoading) : ''}${rows.map((item) => card(item, list))}${nextCursor ? more : ''}</div>`;
}
