import { markInvalid } from '#core/elements/invalidFields';
import { MoneyField } from '#core/elements/moneyField';
import { formatDate } from '#core/dates';
import type { BankReviewRow } from '#domain/bankRecords';
import type { BankImportRequest } from '#domain/bankReview';
import { isKeepOnlyReview } from '../markup/actionButtons';
import { NO_FUND, type ReviewChoices, type ReviewField, type ReviewValues } from '../records/reviewChoices';
import { recordAmount, recordDay } from '../records/recordWords';

const needed: Record<ReviewValues['ledger'], readonly ReviewField[]> = {
  Spending: ['name', 'category', 'card', 'region'],
  Income: ['name', 'category', 'region'],
  CreditRepay: ['card'],
  LoanRepay: ['loan'],
};

function findField(id: string, field: ReviewField): HTMLElement | null {
  return document.querySelector<HTMLElement>(`#bankSyncReviewList [data-bank_review_${field}="${CSS.escape(id)}"]`);
}

/** True when an amount is there and can be taken; otherwise the field says why not. */
function checkMoney(field: HTMLElement | null, limit = Infinity): boolean {
  if (!field) return true;
  const { amount, problem } = MoneyField.read(field);
  if (problem) MoneyField.refuse(field, problem);
  else if (amount !== null && amount > limit) MoneyField.refuse(field, 'This is more than the bank transaction.');
  return !problem && (amount ?? 0) <= limit;
}

/** Marks what is missing or wrong; false when there is anything. */
export function checkChoices(row: BankReviewRow, values: ReviewValues): boolean {
  const { bankImportId: id, asksAmount, ledgerLink } = row.lumetoBankTransaction;
  const missing = needed[values.ledger].filter((field) => !values[field].trim());
  if (asksAmount && !ledgerLink && !values.own_amount.trim()) missing.push('own_amount');
  markInvalid(missing.map((field) => findField(id, field)));
  if (missing.length > 0) return false;
  if (!checkMoney(findField(id, 'own_amount'))) return false;
  return values.ledger !== 'LoanRepay' || checkMoney(findField(id, 'overpayment'), Math.abs(recordAmount(row)));
}

export function buildImportRequest(row: BankReviewRow, choices: ReviewChoices): BankImportRequest {
  const values = choices.valuesOf(row);
  const { ledger, name, category, card, region, sinking_fund: fund } = values;
  const { asksAmount } = row.lumetoBankTransaction;
  // Of what is kept nobody has been asked whether to remember it.
  const rememberMapping = !isKeepOnlyReview(row.lumetoBankTransaction, ledger) && choices.isRemembering(row);
  const decision = { expectedMatcherToken: choices.token(row), ledger, rememberMapping, inHand: choices.inHand(row) };
  const own = asksAmount && values.own_amount;
  const money = {
    amount: own || row.transactionAmount.amount.trim().replace(/^[+-]/, ''),
    date: formatDate(recordDay(row), 'DD/MM/YYYY'),
  };
  if (ledger === 'LoanRepay')
    return { ...decision, ...(own && { amount: own }), loanId: Number(values.loan), overpaymentAmount: Number(values.overpayment) || 0 };
  if (ledger === 'CreditRepay')
    return { ...decision, ...money, name: card, card, action: values.action === 'cash_advance' ? 'cash_advance' : 'repayment' };
  if (ledger === 'Income') return { ...decision, ...money, name: name.trim(), category, region };
  return { ...decision, ...money, name: name.trim(), category, card, region, sinkingFund: fund === NO_FUND ? null : fund };
}
