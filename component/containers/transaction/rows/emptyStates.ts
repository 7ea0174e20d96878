import { Calendar, monthNames } from '#core/constants';
import { html, type Markup } from '#core/markup';
import { UserState } from '#core/userState';

export interface Period {
  month?: number;
  months?: readonly number[];
  year?: number;
  years?: readonly number[];
}

export function emptyFilterState(): Markup {
  return html`<div class="transactionEmptyState" role="status"><span class="transactionEmptyStateTitle">No Transactions Found</span><p class="transactionEmptyStateCopy">No transactions match this filter.</p></div>`;
}

export function emptyPeriodTitle({ month, months = [], year, years = [] }: Period = {}): string {
  const shownMonth = months.length === 1 ? months[0] : (month ?? Calendar.MONTH);
  const shownYear = years.length === 1 ? years[0] : (year ?? Calendar.THIS_YEAR);
  if (!(shownMonth > 0)) return 'No Transactions In This View';
  return `No Transactions In ${monthNames[shownMonth - 1]}${shownYear > 1 ? ` ${shownYear}` : ''}`;
}

/** An empty month is a beginning: it offers the three ways to fill it. */
export function emptyPeriodState(period: Period = {}): Markup {
  const hasBank = UserState.BANKS.CONNECTED.length > 0;
  const copy = hasBank
    ? 'Click Manual Entry to add one now, review connected bank activity, or import a CSV.'
    : 'Click Manual Entry to add one now, link a bank in Settings, or import a CSV.';
  return html`<div class="transactionEmptyState transactionEmptyStateActionable" role="status"><span class="transactionEmptyStateTitle">${emptyPeriodTitle(period)}</span><p class="transactionEmptyStateCopy">${copy}</p><div class="transactionEmptyStateActions">${[
    action('manual', 'Manual Entry'),
    hasBank ? action('fetch', 'Bank Activity') : action('settings', 'Link Bank'),
    action('import', 'Import CSV'),
  ]}</div></div>`;
}

function action(name: string, label: string): Markup {
  return html`<button type="button" class="transactionEmptyStateAction control" data-transaction-empty-action="${name}">${label}</button>`;
}
