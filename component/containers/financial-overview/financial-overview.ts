import { Container } from '#core/containers/container';
import { EventBus } from '#core/eventBus';

declare module '#core/eventBus' {
  interface Topics {
    'BankSync:Summary': BankSyncSummary | undefined;
  }
}

/** What the review of bank and brokerage activity says of itself. */
interface BankSyncSummary {
  needsReview?: number;
  bankNeedsReview?: number;
  brokerageNeedsReview?: number;
  connectedAccounts?: number;
  /** Changes with the set of open items. */
  reviewKey?: string;
}

/** The strip of panels above the workspace, and the word that activity waits for review. */
export class FinancialOverview extends Container {
  static override readonly containerId = 'FinancialOverview';

  private bankReviewCount: number | null = null;

  override onInit(): void {
    EventBus.subscribe('BankSync:Summary', (summary) => this.showBankReviewWarning(summary));
    this.showBankReviewWarning(EventBus.get('BankSync:Summary'));
  }

  /** Speaks up when there is more to review than there was last. */
  showBankReviewWarning({ needsReview, reviewKey = '' }: BankSyncSummary = {}): void {
    if (EventBus.get('ProductTour:Active')) return;
    const count = Math.max(0, Number(needsReview) || 0);
    const previous = this.bankReviewCount;
    this.bankReviewCount = count;
    if (count === 0 || (previous !== null && count <= previous)) return;
    EventBus.emit('Notification:Show', {
      sourceKey: `reconciliation:${count}:${reviewKey}`,
      eyebrow: 'Reconciliation',
      title: count === 1 ? '1 item needs review' : `${count} items need review`,
      message: 'Check your bank and brokerage activity in Reconciliation.',
      tone: 'warning',
      action: { event: 'BankSync:OpenReview', label: 'Review' },
    });
  }
}
