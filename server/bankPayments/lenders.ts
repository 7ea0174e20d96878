import { saysLoan } from '#domain/loans';
import { statementOf } from '#server/core/database';
import type { Loan } from '#server/planning/loans/agreement';
import { ledgerDay, type BankRecord } from './bankRecord';
import type { Household } from './household';
import type { RememberedChoices } from './payeeRules';

/** A lender may have lent twice: its payments then bear one name, and the amount tells which loan they are for. */
export function chooseLoan(
  household: Household,
  record: BankRecord,
  known: RememberedChoices,
  /** Of the same payee, from this account. */
  payments: readonly RememberedChoices[],
): { choices: RememberedChoices; isSure: boolean } {
  const day = ledgerDay(record);
  const due = household.loans.filter((loan) => isDue(household, loan, record));
  const unpaid = due.length > 1 ? due.filter((loan) => !household.isLoanPaid(loan, day)) : due;
  if ((unpaid.length > 0 ? unpaid : due).some(({ id }) => id === known.loanId)) return { choices: known, isSure: true };
  const repaidBefore = payments.flatMap(({ loanId }) => loanId ?? []);
  const [other] = unpaid;
  if (!other) return { choices: known, isSure: repaidBefore.every((id) => id === known.loanId) };
  const choices = { ...known, loanId: other.id, merchant: other.name };
  return { choices, isSure: unpaid.length === 1 && repaidBefore.includes(other.id) };
}

/** Whether a payment is just what a loan's agreement asks for. */
export function isDue(household: Household, loan: Loan, record: BankRecord): boolean {
  return household.loanDue(loan, ledgerDay(record)) === -record.amount;
}

/** Lenders count in their own way: the instalment is about what the agreement works out to. */
const ABOUT = 0.05;
/** They round, and quote what a year costs instead of its rate. So close, a payment needs no word of a loan to be asked about. */
const NEARLY = 0.01;

/** The loan whose instalment of that month is open, and was paid with this. What calls itself a loan's may differ more. */
export function findOpenLoan(household: Household, record: BankRecord, text: string): Loan | undefined {
  const day = ledgerDay(record);
  const margin = -record.amount * (saysLoan(text) ? ABOUT : NEARLY);
  const offBy = (loan: Loan) => Math.abs(household.loanDue(loan, day) + record.amount);
  const open = household.loans.filter((loan) => offBy(loan) <= margin && !household.isLoanPaid(loan, day));
  return open.toSorted((one, other) => offBy(one) - offBy(other))[0];
}

/** Whether the user, asked since the loan was entered, has called such a payment something else. */
export function hasRefusedLoan({ store, userId, loans }: Household, record: BankRecord, loanId?: number): boolean {
  const { accountId, payeeKey, amount } = record;
  const since = loans.find(({ id }) => id === loanId)?.enteredDay ?? 0;
  const refused = statementOf(
    store,
    `SELECT 1 FROM bank_records INDEXED BY bank_records_linked JOIN ledger_entries ON ledger_entries.id = entry_id
            JOIN ledger_imports USING (entry_id)
     WHERE bank_records.user_id = ? AND account_id = ? AND payee_key = ? AND booked_on > ? AND entry_id IS NOT NULL
       AND loan_id IS NULL AND import_source = 'manual' AND abs(amount - ?) <= ? LIMIT 1`,
  ).get(userId, accountId, payeeKey, since, amount, -amount * ABOUT);
  return refused !== undefined;
}
