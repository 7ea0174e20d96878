import { statementOf } from '#server/core/database';
import type { Loan } from '#server/planning/loans/agreement';
import { ledgerDay, type BankRecord } from './bankRecord';
import type { Household } from './household';
import type { RememberedChoices } from './storedMappings';

/** A lender may have lent twice: its payments then bear one name, and the amount tells which loan they are for. */
export function loanRepaidBy(household: Household, record: BankRecord, { loanId }: RememberedChoices) {
  const day = ledgerDay(record);
  const due = household.loans.filter((loan) => isDue(household, loan, record));
  const open = due.length > 1 ? due.filter((loan) => !household.isLoanPaid(loan, day)) : due;
  if ((open.length > 0 ? open : due).some(({ id }) => id === loanId)) return undefined;
  const before = statementOf(
    household.store,
    `SELECT DISTINCT loan_id FROM bank_records INDEXED BY bank_records_linked JOIN ledger_entries ON ledger_entries.id = entry_id
     WHERE bank_records.user_id = ? AND account_id = ? AND payee_key = ? AND entry_id IS NOT NULL AND loan_id IS NOT NULL`,
  )
    .pluck()
    .all(household.userId, record.accountId, record.payeeKey) as number[];
  const [other] = open;
  if (!other) return { isSure: before.every((id) => id === loanId) };
  return { choices: { loanId: other.id, merchant: other.name }, isSure: open.length === 1 && before.includes(other.id) };
}

/** Whether a payment is just what a loan's agreement asks for. */
export function isDue(household: Household, loan: Loan, record: BankRecord): boolean {
  return household.loanDue(loan, ledgerDay(record)) === -record.amount;
}
