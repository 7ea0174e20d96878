import { formatMoney } from '#core/amounts';
import { capitalise, html, type Markup } from '#core/markup';
import type { BankReviewRow } from '#domain/bankRecords';
import type { LoanRecord } from '#domain/loans';
import { fromPence, toPence } from '#domain/money';
import type { ReviewLoans } from '../records/loans';
import type { ReviewValues } from '../records/reviewChoices';
import { recordAmount, signedAmount } from '../records/recordWords';
import { fieldLine, selectField } from './controls';

export function loanLabel({ id, name, startDate, isArchived }: LoanRecord): string {
  return [name.trim() || 'Loan', /\d{4}/.exec(startDate)?.[0], isArchived && 'Finished', `#${id}`].filter(Boolean).join(' · ');
}

/** Null for an overpayment that is more than was paid. */
export function regularPart(row: BankReviewRow, overpayment: number): number | null {
  const rest = toPence(Math.abs(recordAmount(row))) - toPence(overpayment);
  return rest < 0 ? null : fromPence(rest);
}

export function regularPartText(row: BankReviewRow, overpayment: number | null): string {
  const regular = overpayment === null ? null : regularPart(row, overpayment);
  return regular === null ? '—' : formatMoney(regular);
}

/** Which loan was paid, and how much of it beyond what was due. */
export function loanFields(row: BankReviewRow, values: ReviewValues, loans: ReviewLoans): Markup {
  const { bankImportId: id } = row.lumetoBankTransaction;
  const { loanId, paymentRail, expectedScheduledAmount = 0, expectedTotalAmount = 0 } = loans.proposal(row);
  const options = loans.offered(row).map((loan) => ({ value: String(loan.id), label: loanLabel(loan) }));
  const rail = (paymentRail || 'unknown').split('_').map(capitalise).join(' ');
  const isExpected = String(loanId) === values.loan && (expectedScheduledAmount > 0 || expectedTotalAmount > 0);
  const total = expectedTotalAmount > 0 ? ` · ${formatMoney(expectedTotalAmount)} total` : '';
  const fact = (text: string) => html`<span class="bankReviewFact">${text}</span>`;
  const noLoans = options.length === 0 ? 'Add the loan first, under Loans' : '';
  return html`${selectField(id, 'loan', 'Loan', options, values.loan, noLoans)}
${fieldLine('Bank transaction', fact(signedAmount(row).slice(2)))}
${fieldLine('Overpayment', html`<input class="input bankReviewMoney" type="text" autocomplete="off" aria-label="Loan overpayment" data-bank_review_overpayment="${id}" value="${values.overpayment}">`)}
${fieldLine('Regular repayment', html`<span class="bankReviewFact" data-bank_review_scheduled="${id}">${regularPartText(row, Number(values.overpayment))}</span>`)}
${fieldLine('Payment method', fact(rail))}
${isExpected ? html`<p class="bankReviewLoanExpectation caption">Expected regular repayment ${formatMoney(expectedScheduledAmount || expectedTotalAmount)}${total}</p>` : ''}`;
}
