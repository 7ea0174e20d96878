import { keepFocus } from '#core/elements/keepFocus';
import { EventBus } from '#core/eventBus';
import { showTransactionWarning } from '#core/ledger/transactionWarning';
import type { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import { readFresh, sendChange } from '#core/state/fresh';
import { contract } from '#domain/api/contract';
import type { SubscriptionFlag, TrackedSubscription } from '#domain/ledger/entry';
import type { SubscriptionTrackingReply } from '#domain/ledger/replies';

declare module '#core/eventBus' {
  interface Topics {
    /** The user tracks, has cancelled or forgets a recurring payment. */
    'SubscriptionTracking:Updated': void;
  }
}

type Tracking = SubscriptionTrackingReply['subscriptionTracking'];

const sources = contract['GET /api/budgets/subscription-insights'].signedBy;
const holders = '.subscriptionHoverActions, .rowDropDownMenu';
const actions = ['track', 'cancel', 'remove'] as const;

/** Knows the user's recurring payments, which rows belong to them, and what their cards tell. */
export class SubscriptionTracker {
  /** The newest request; replies to older ones are dropped. */
  #request = 0;
  #applied = '';
  #items: TrackedSubscription[] = [];

  constructor(private readonly lumetoService: LumetoService) {}

  get items(): readonly TrackedSubscription[] {
    return this.#items;
  }

  /** True when something new was learnt. What can't be read leaves the badges as they were. */
  async hydrate(): Promise<boolean> {
    const request = ++this.#request;
    const reply = await readFresh(sources, () => this.lumetoService.getBudgetSubscriptionInsights()).catch(() => null);
    return request === this.#request && reply?.success === true && this.#apply(reply.subscriptionTracking);
  }

  /** Does what a button of a card, a menu or the list says. */
  async update(button: HTMLElement): Promise<void> {
    const { db_id, ledger, action: wanted } = button.dataset;
    const transactionId = Number(db_id);
    const action = actions.find((each) => each === (wanted?.trim() || 'track'));
    if (!(transactionId > 0) || !action || (ledger && ledger !== 'Spending')) return;
    const buttons = button.closest(holders)?.querySelectorAll('button') ?? [];
    const ask = () => this.lumetoService.updateBudgetSubscriptionTracking({ action, transactionId, ledger: 'Spending' });
    const reply = await keepFocus(async () => {
      for (const each of buttons) each.disabled = true;
      const answer = await sendChange(['budgets', 'transactions'], ask).catch(() => null);
      for (const each of buttons) each.disabled = false;
      return answer;
    });
    if (!reply?.success) {
      showTransactionWarning('Subscription Not Changed', reply?.message || 'No answer came from the server. Try again.');
      return;
    }
    this.#request += 1;
    this.#apply(reply.subscriptionTracking);
    EventBus.emit('SubscriptionTracking:Updated');
  }

  #apply(tracking: Tracking | undefined): boolean {
    const news = JSON.stringify(tracking);
    if (!tracking || news === this.#applied) return false;
    this.#applied = news;
    this.#items = fillSubscriptions(tracking);
    return true;
  }
}

/** Puts into the store which rows belong to which subscription, and answers with the subscriptions. */
export function fillSubscriptions({ items = [], transactionFlags = {} }: Tracking): TrackedSubscription[] {
  const details: Record<string, TrackedSubscription> = {};
  const flags: Record<string, SubscriptionFlag> = {};
  const subscriptions = items.map(({ matchedTransactionIds, ...item }) => {
    const { state, isTracked, transactionId } = item;
    const flag: SubscriptionFlag = { isTracked, label: 'SUB', state, tone: state };
    for (const id of new Set([...matchedTransactionIds, transactionId])) {
      details[id] = item;
      flags[id] = flag;
    }
    return item;
  });
  FinancialState.TRANSACTION.SUBSCRIPTION_DETAILS = details;
  FinancialState.TRANSACTION.SUBSCRIPTION_FLAGS = Object.assign(flags, transactionFlags);
  return subscriptions;
}
