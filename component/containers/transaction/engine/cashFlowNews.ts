import { EventBus } from '#core/eventBus';
import type { LedgerFilterState } from '#core/ledger/toolbarFilters';
import type { Answer } from '#core/service/apiClient';
import type { ProcessTransactionsReply } from '#domain/ledger/replies';
import { toProcessQuery } from './ledgerQuery';

/** Hands the graphs their part of an answer. Other months of the same years are the same view to them. */
export function announceCashFlow(state: LedgerFilterState, reply?: Answer<ProcessTransactionsReply>): void {
  const { month: _month, months: _months, ...view } = toProcessQuery(state);
  EventBus.set('Transaction:CashFlow', { view: JSON.stringify(view), cashFlow: reply?.cashFlow ?? null });
}
