import { html, type Markup } from '#core/markup';
import type { BankReconciliation } from '#domain/bankRecords';
import type { ReconcileAction } from '#domain/bankReview';
import { displayDate } from '../records/recordWords';

export interface Question {
  id: string;
  isLinked: boolean;
  reconciliation: BankReconciliation;
  money: (amount: number | null | undefined) => string;
}

export interface Decision {
  action: ReconcileAction;
  label: string;
  /** When the label alone says too little. */
  name?: string;
  candidate?: number;
  isMain?: boolean;
}

function describe(action: ReconcileAction, isLinked: boolean, hasCandidate: boolean): string {
  if (action === 'dismiss') return 'Clear this review and keep the ledger entry unchanged. New bank information can reopen the review.';
  if (action === 'link') return 'Link to this ledger entry so the payment is recorded only once.';
  if (action === 'date') return 'Use the chosen purchase date for this transaction and any linked ledger entry.';
  if (action === 'separate')
    return isLinked
      ? 'Confirm this is a different payment and keep its existing ledger entry.'
      : 'Confirm this is a different payment. You can then add it to your ledger.';
  return hasCandidate
    ? 'Match these records as one payment, using the booked amount and pending purchase date.'
    : 'Use the booked amount for the existing entry and keep the purchase date shown.';
}

export function decisionButton({ id, isLinked, reconciliation }: Question, decision: Decision): Markup {
  const { action, label, name = label, candidate, isMain } = decision;
  // Whoever speaks to the computer says what stands on the button.
  const spoken = name === label ? label : `${label}: ${name}`;
  return html`<button type="button" class="button ${isMain ? 'button-primary ' : ''}bankSyncReconcile" data-bank_import_id="${id}" data-bank_reconcile_action="${action}" data-bank_reconcile_candidate="${candidate ?? ''}" data-bank_reconcile_token="${reconciliation.reviewToken}" data-bank_review_emphasis="${isMain ? 'primary' : 'secondary'}" aria-label="${spoken}" data-tooltip-title="${name}" data-tooltip-description="${describe(action, isLinked, candidate !== undefined)}" data-tooltip-position="top">${label}</button>`;
}

export function shownDate(day: string | null | undefined): Markup {
  return day ? html`<time datetime="${day}">${displayDate(day)}</time>` : html`Unconfirmed`;
}
