import type { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import type { SubscriptionFlag, TrackedSubscription } from '#domain/ledger/entry';
import type { SubscriptionTrackingReply } from '#domain/ledger/replies';

type Tracking = SubscriptionTrackingReply['subscriptionTracking'];

/** Knows which rows belong to recurring payments, and what their cards tell. */
export class SubscriptionTracker {
  /** The newest request; replies to older ones are dropped. */
  #request = 0;
  #applied = '';

  constructor(private readonly lumetoService: LumetoService) {}

  /** True when something new was learnt. What can't be read leaves the badges as they were. */
  async hydrate(): Promise<boolean> {
    const request = ++this.#request;
    const reply = await this.lumetoService.getBudgetSubscriptionInsights().catch(() => null);
    if (request !== this.#request || !reply?.success || !reply.subscriptionTracking) return false;
    const news = JSON.stringify(reply.subscriptionTracking);
    if (news === this.#applied) return false;
    this.#applied = news;
    applyTracking(reply.subscriptionTracking);
    return true;
  }
}

function applyTracking({ items = [], transactionFlags = {} }: Tracking): void {
  const details: Record<string, TrackedSubscription> = {};
  const flags: Record<string, SubscriptionFlag> = {};
  for (const { matchedTransactionIds, ...item } of items) {
    const { state, isTracked } = item;
    for (const id of new Set([...matchedTransactionIds, item.transactionId])) {
      details[id] = item;
      flags[id] = { isTracked, label: 'SUB', state, tone: state };
    }
  }
  FinancialState.TRANSACTION.SUBSCRIPTION_DETAILS = details;
  FinancialState.TRANSACTION.SUBSCRIPTION_FLAGS = { ...flags, ...transactionFlags };
}
