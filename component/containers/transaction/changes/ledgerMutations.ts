import { EventBus } from '#core/eventBus';
import type { LumetoService } from '#core/service/lumetoService';
import { applyFinancialSummary } from '#core/state/financialState';
import { isChanging, sendChange } from '#core/state/fresh';
import type { ApiReply } from '#domain/reply';
import type { ResourceName } from '#domain/resources';

/**
 * How money data change on the page: put the change into the stores, announce it,
 * send it; then either acknowledge what the server confirmed, or take the change
 * back and ask for the server's state.
 */

/** All that a change of the ledger may move. */
const ledgerResources: ResourceName[] = ['transactions', 'restEasy', 'loans', 'sinkingFunds'];

/** While a change waits for its answer, replies to other questions may not know of it yet. */
export function isLedgerChanging(): boolean {
  return isChanging(ledgerResources);
}

/** Always gives a reply: a lost connection counts as a refusal. */
export async function runLedgerMutation<Reply extends ApiReply>(request: () => Promise<Reply>): Promise<Reply | ApiReply> {
  try {
    return (await sendChange(ledgerResources, request)) ?? { success: false };
  } catch (failure) {
    console.warn('Ledger mutation request failed', failure);
    return { success: false, message: 'The ledger could not be updated.' };
  }
}

/** The stores hold the change already, so its own news needs no fetching. */
export function acknowledgeLedgerMutation(reply: ApiReply, appliedResources: readonly ResourceName[] = ['transactions']): void {
  const resourceVersions = reply.resourceVersions ?? null;
  EventBus.emit('Realtime:HydrateRequested', { appliedResources, resourceVersions, resources: [], source: 'ledger_mutation' });
}

export function reconcileLedgerMutation(resources: readonly ResourceName[] = ['transactions']): void {
  EventBus.emit('Realtime:HydrateRequested', { resources, source: 'ledger_rollback' });
  if (!resources.includes('restEasy')) return;
  EventBus.emit('RestEasy:Change');
  EventBus.emit('Financial:SpendingList', { refreshRestEasy: true });
}

export function emitLocalLedgerChange({ isRestEasy = false } = {}): void {
  EventBus.emit(isRestEasy ? 'RestEasy:Change' : 'Financial:TotalsUpdated', { localOnly: true });
  EventBus.emit('Financial:SpendingList', { localOnly: true });
}

/** News that was on its way during a change may have brought figures from before it. */
export async function confirmFinancialSummary(service: LumetoService): Promise<void> {
  const summary = await service.getFinancialSummary().catch(() => null);
  if (!summary?.success || isLedgerChanging()) return;
  applyFinancialSummary(summary);
  EventBus.emit('Financial:ServerSummaryUpdated');
}

export function showTransactionWarning(title: string, message: string): void {
  EventBus.emit('Notification:Show', { eyebrow: 'Transaction', title, message, tone: 'warning' });
}
