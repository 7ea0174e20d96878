import { EventBus } from '#core/eventBus';
import type { LumetoService } from '#core/service/lumetoService';
import { applyFinancialSummary } from '#core/state/financialState';
import type { ApiReply } from '#domain/reply';
import type { ResourceName } from '#domain/resources';

/**
 * How money data change on the page: put the change into the stores, announce it,
 * send it; then either acknowledge what the server confirmed, or take the change
 * back and ask for the server's state.
 */

let inFlight = 0;

/** While a change waits for its answer, replies to other questions may not know of it yet. */
export function isLedgerChanging(): boolean {
  return inFlight > 0;
}

/** Always gives a reply: a lost connection counts as a refusal. */
export async function runLedgerMutation<Reply extends ApiReply>(request: () => Promise<Reply>): Promise<Reply | ApiReply> {
  inFlight++;
  try {
    return (await request()) ?? { success: false };
  } catch (failure) {
    console.warn('Ledger mutation request failed', failure);
    return { success: false, message: 'The ledger could not be updated.' };
  } finally {
    inFlight--;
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
