import { EventBus } from '#core/eventBus';
import type { BankActivity } from './records/bankActivity';
import { countReview } from '#domain/banks';

interface BrokerageNews {
  total: number;
  reviewKey: string;
}

async function digest(value: unknown): Promise<string> {
  const bytes = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(JSON.stringify(value)));
  return Array.from(new Uint8Array(bytes), (byte) => byte.toString(16).padStart(2, '0')).join('');
}

/** Tells the workspace how much waits for a review. */
export class ReviewSummary {
  #generation = 0;

  constructor(
    private readonly activity: BankActivity,
    private readonly brokerage: BrokerageNews,
  ) {}

  get counts(): { bank: number; brokerage: number } {
    return { bank: countReview(this.activity.accounts), brokerage: this.brokerage.total };
  }

  async publish(): Promise<void> {
    const generation = (this.#generation += 1);
    const { bank, brokerage } = this.counts;
    const { accounts } = this.activity;
    const keys = accounts.map(({ reviewKey }) => reviewKey).filter(Boolean);
    const reviewKey = await digest([keys.sort(), this.brokerage.reviewKey]);
    if (generation !== this.#generation) return;
    EventBus.set('BankSync:Summary', {
      connectedAccounts: accounts.filter(({ connectionActive }) => connectionActive !== false).length,
      needsReview: bank + brokerage,
      bankNeedsReview: bank,
      brokerageNeedsReview: brokerage,
      reviewKey,
    });
  }

  drop(): void {
    this.#generation += 1;
  }
}
