import { listedBy } from '#containers/transaction/engine/ledgerQuery';
import { UiElement } from '#core/elements/element';
import { formatDate, formatLongDate } from '#core/dates';
import { EventBus } from '#core/eventBus';
import { readToolbarFilters } from '#core/ledger/toolbarFilters';
import '#core/notificationRequest';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import type { LedgerEntry } from '#domain/ledger/entry';
import { describeOlder, findOpeningDay, isOlderThanOpening } from '#domain/ledger/openingBalance';
import { scopeMatcher } from '#domain/ledger/scope';

/** Why the list doesn't show the rows, if it doesn't: without a word they would seem lost. */
export function describeHiddenRow(rows: readonly LedgerEntry[]): string | null {
  const state = readToolbarFilters();
  const [{ name, date }] = rows;
  if (rows.some(listedBy(state))) {
    const isListShown = document.getElementById('transactionContent')?.checkVisibility() !== false;
    return isListShown ? null : `${name} is in your ledger. "Transactions" shows it.`;
  }
  const isInScope = scopeMatcher(state.selectedMonths, state.selectedYears)(date);
  return isInScope
    ? `${name} is in your ledger. The search or the filters on screen leave it out.`
    : `${name} is in your ledger under ${formatLongDate(date)}, which the months on screen leave out.`;
}

/** Somebody new types this month's rent though the opening balance was counted after it. What a card owes isn't in there. */
function describeCountedTwice({ ledger, name, date, card = '' }: LedgerEntry): string | null {
  const isNoCash = ledger === 'RestEasy' || (ledger === 'Spending' && UserState.CARDS.CREDIT.includes(card));
  return !isNoCash && isOlderThanOpening(date, findOpeningDay(FinancialState.TRANSACTION.LIST))
    ? describeOlder(`${name} is`, FinancialState.TRANSACTION.LIST, UserState.CURRENCY)
    : null;
}

export function sayAdded(message: string): void {
  EventBus.emit('Notification:Show', { eyebrow: 'Transaction', title: 'Entry Added', message, tone: 'success' });
}

const statusMs = 4000;

/** Nobody should wonder, and type it again: the row may stand below the others or, in a small window, behind the form. */
export function sayWhereItWent(rows: readonly LedgerEntry[]): void {
  const message = [describeHiddenRow(rows), describeCountedTwice(rows[0])].filter(Boolean).join(' ');
  if (message) return sayAdded(message);
  const [{ name, date }] = rows;
  const status = UiElement.getId('manualEntryStatus').text('');
  // In words: whoever writes the month first would take 04/01 for a day in April.
  const day = date === formatDate() ? '' : ` under ${formatLongDate(date)}`;
  requestAnimationFrame(() => status.text(`${name} is in your ledger${day}.`));
  status.el?.animate({ opacity: [1, 1, 0], offset: [0, 0.95, 1] }, { duration: statusMs, fill: 'forwards' });
}
