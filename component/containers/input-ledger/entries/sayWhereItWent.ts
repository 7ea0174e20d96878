import { listedBy } from '#containers/transaction/engine/ledgerQuery';
import { UiElement } from '#core/elements/element';
import { EventBus } from '#core/eventBus';
import { readToolbarFilters } from '#core/ledger/toolbarFilters';
import '#core/notificationRequest';
import type { LedgerEntry } from '#domain/ledger/entry';
import { scopeMatcher } from '#domain/ledger/scope';

/** To whoever listens, and to all when the list doesn't show the entry: without a word it would seem lost, and be typed again. */
export function sayWhereItWent(rows: readonly LedgerEntry[]): void {
  const state = readToolbarFilters();
  const [{ name, date }] = rows;
  if (rows.some(listedBy(state))) {
    const status = UiElement.getId('manualEntryStatus').text('');
    requestAnimationFrame(() => status.text(`${name} is in your ledger.`));
    return;
  }
  const isInScope = scopeMatcher(state.selectedMonths, state.selectedYears)(date);
  const message = isInScope
    ? `${name} is in your ledger. The search or the filters on screen leave it out.`
    : `${name} is in your ledger under ${date}, which the months on screen leave out.`;
  EventBus.emit('Notification:Show', { eyebrow: 'Transaction', title: 'Entry Added', message, tone: 'success' });
}
