import { html, type Markup } from '#core/markup';
import type { BankReviewRow } from '#domain/bankRecords';
import { creditCardIcon, merchantIcons } from '../../rows/icons';
import type { ReviewValues } from '../records/reviewChoices';
import { displayDate, recordAmount, reviewState, signedAmount } from '../records/recordWords';

export const ledgerNames = {
  Spending: 'Spending',
  Income: 'Income',
  CreditRepay: 'Credit Repayment',
  LoanRepay: 'Loan Repayment',
} as const;

/** What the row says of the ledger row that the record will become. */
export function recordTitle({ ledger, name, category, card }: ReviewValues): { name: string; caption: string } {
  if (ledger === 'CreditRepay') return { name: card || 'Credit card', caption: ledgerNames.CreditRepay };
  if (ledger === 'LoanRepay') return { name, caption: ledgerNames.LoanRepay };
  if (ledger === 'Income') return { name, caption: category || ledgerNames.Income };
  return { name, caption: [category, card].filter(Boolean).join(' · ') };
}

export function recordIcon(row: BankReviewRow, values: ReviewValues): Markup {
  const { bankImportId, classification } = row.lumetoBankTransaction;
  if (values.ledger === 'CreditRepay') return creditCardIcon(values.card || 'Credit card');
  const hash = values.name === classification.merchant ? classification.merchantIconHash : '';
  return merchantIcons(values.name, bankImportId, values.region || classification.region, hash);
}

/** As its record has it; what the user has chosen since is written over it in the page. */
export function reviewRow(row: BankReviewRow, values: ReviewValues): Markup {
  const { bankImportId: id } = row.lumetoBankTransaction;
  const { label, tone, description } = reviewState(row.lumetoBankTransaction);
  const { name, caption } = recordTitle(values);
  return html`<div class="rowContainer bankReviewRow" data-bank_review_row="${id}" data-bank_review_state="${tone}">
<div class="mainTransactionRow bankReviewSummary" data-bank_review_dropdown="${id}" role="button" tabindex="0" aria-expanded="false">
<div class="merchantsContainer"><span class="idList" aria-hidden="true"></span><span class="bankReviewMerchantIcon" aria-hidden="true" data-bank_review_icon="${id}">${recordIcon(row, values)}</span><div class="rowTexts"><span class="editName">${name}</span><span class="rowCaption">${caption}</span></div></div>
<div class="transactionAmount"><div class="editAmount"><span class="bankReviewBadge" data-tooltip-title="${label}" data-tooltip-eyebrow="Bank activity status" data-tooltip-description="${description}" data-tooltip-position="top">${label}</span><span class="amount${recordAmount(row) >= 0 ? ' positive' : ''}" data-bank_review_amount="${id}">${signedAmount(row)}</span></div><i class="icon-down bankReviewChevron" aria-hidden="true"></i></div>
</div>
<div class="bankReviewDropdown"></div>
</div>`;
}

export function dateRow(day: string): Markup {
  return html`<div class="totalDayAmount bankReviewDateRow"><div class="merchantsContainer">${displayDate(day)}</div></div>`;
}

export function emptyReview(title: string, text: string, canRetry = false): Markup {
  return html`<div class="bankReviewEmpty" data-docs="${canRetry ? 'linkedBankFetch' : 'linkedBankEmptyState'}" role="status"><span class="bankReviewEmptyIcon" aria-hidden="true"><i class="icon-refresh-cw"></i></span><h3>${title}</h3><p>${text}</p>${canRetry ? html`<button type="button" class="control bankReviewRetry">Retry</button>` : ''}</div>`;
}
