import { Calendar, monthNames } from '#core/constants';
import { EventBus } from '#core/eventBus';
import { html, type Markup } from '#core/markup';
import { UserState } from '#core/state/userState';

interface Period {
  month?: number;
  months?: readonly number[];
  year?: number;
  years?: readonly number[];
  /** Whether other months and years have anything to show. */
  hasMore?: boolean;
}

interface EmptyState {
  title: string;
  copy: string;
  steps: readonly Step[];
  classes?: string;
}

interface Step {
  action: string;
  label: string;
  /** What must be in the page for the step to lead anywhere. */
  needs?: string;
}

const everywhere: Step = { action: 'everywhere', label: 'Show All Months' };

/** Says what is missing, and offers the steps that the workspace can take. */
function emptyState({ title, copy, steps, classes = '' }: EmptyState): Markup {
  const buttons = steps
    .filter(isPossible)
    .map(
      ({ action, label }) =>
        html`<button type="button" class="transactionEmptyStateAction control" data-transaction-empty-action="${action}">${label}</button>`,
    );
  return html`<div class="transactionEmptyState${classes}" role="status"><span class="transactionEmptyStateTitle">${title}</span><p class="transactionEmptyStateCopy">${copy}</p><div class="transactionEmptyStateActions">${buttons}</div></div>`;
}

/** The list is written before the areas that are loaded after it: they will be there once it can be seen. */
function isPossible({ needs }: Step): boolean {
  return !needs || EventBus.get('Loader:Active') === true || document.querySelector(needs) !== null;
}

export function emptyFilterState({ isEverywhere = false } = {}): Markup {
  const clear = { action: 'clear', label: 'Clear Filters' };
  return emptyState({
    title: 'No Transactions Found',
    copy: 'No transactions match this filter.',
    steps: isEverywhere ? [clear] : [everywhere, clear],
  });
}

export function failedState(): Markup {
  return emptyState({
    title: 'Transactions Unavailable',
    copy: 'Your ledger could not be read. Lumeto keeps trying.',
    steps: [{ action: 'retry', label: 'Try Again' }],
  });
}

export function emptyPeriodTitle({ month, months = [], year, years = [] }: Period = {}): string {
  if (months.length > 1 || years.length > 1) return 'No Transactions In This View';
  const shownMonth = months.length === 1 ? months[0] : (month ?? Calendar.MONTH);
  const shownYear = years.length === 1 ? years[0] : (year ?? Calendar.THIS_YEAR);
  if (!(shownMonth > 0)) return 'No Transactions In This View';
  return `No Transactions In ${monthNames[shownMonth - 1]}${shownYear > 1 ? ` ${shownYear}` : ''}`;
}

/** An empty month is a beginning: it offers the ways to fill it. */
export function emptyPeriodState(period: Period = {}): Markup {
  const hasBank = UserState.BANKS.CONNECTED.length > 0;
  const steps: Step[] = [
    { action: 'manual', label: 'Manual Entry', needs: 'input-ledger-container:defined' },
    hasBank
      ? { action: 'fetch', label: 'Bank Activity', needs: '#bankSyncReviewPanel' }
      : { action: 'settings', label: 'Link Bank', needs: 'settings-container:defined' },
    { action: 'import', label: 'Import CSV', needs: 'bulk-import-container:defined' },
  ];
  const [title, classes] = [emptyPeriodTitle(period), ' transactionEmptyStateActionable'];
  if (!steps.every(isPossible)) {
    if (period.hasMore) return emptyState({ title, classes, copy: 'Other months have more to show.', steps: [...steps, everywhere] });
    return emptyState({ title, classes, copy: 'What you earn and spend will show here.', steps });
  }
  const copy = hasBank
    ? 'Click Manual Entry to add one now, review connected bank activity, or import a CSV.'
    : 'Click Manual Entry to add one now, link a bank in Settings, or import a CSV.';
  return emptyState({ title, classes, copy, steps });
}
