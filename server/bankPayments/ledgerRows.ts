import { formatDay, type Day } from '#domain/dates';
import type { CreditAction, LedgerKind } from '#domain/ledger/entry';
import { fromPence, type Pence } from '#domain/money';
import { recordActivity } from '#server/activity/activityLog';
import { Refusal } from '#server/core/refusal';
import { deleteCreditMovement, deleteLoanPayment, deleteTransaction } from '#server/ledger/deletion';
import { findEntry } from '#server/ledger/entries';
import { insertCreditMovement, insertIncome, insertLoanPayment, insertSpending } from '#server/ledger/insertion';
import { admitLoanPayment } from '#server/ledger/loanPayments';
import { keepInOpening } from '#server/ledger/opening';
import type { StoredEntry } from '#server/ledger/storedEntry';
import { changeFundDeposit } from '#server/planning/sinkingFunds';
import { ledgerDay, type BankRecord } from './bankRecord';
import type { Household } from './household';
import type { Work } from './work';

/** What a new row says beside its day. */
export interface RowChoices {
  ledger: LedgerKind;
  pence: Pence;
  name: string;
  category: string;
  card: string;
  region: string;
  description?: string | null;
  sinkingFund?: string | null;
  action?: CreditAction;
  loanId?: number;
  overpaidPence?: Pence;
  paymentRail?: string;
}

/** The row that a record belongs to. */
export function rowOf({ store, userId }: Household, { entryId }: BankRecord): StoredEntry | undefined {
  return entryId === null ? undefined : findEntry(store, userId, entryId);
}

const insertions = { Spending: insertSpending, Income: insertIncome, CreditRepay: insertCreditMovement, LoanRepay: insertLoanPayment };

/** Stores the row of a payment by the rules that hold for typed ones, and answers its id. */
export function addRow(
  { context, userId, raise, household }: Work,
  record: BankRecord,
  choices: RowChoices,
  day = ledgerDay(record),
): number {
  const { pence, overpaidPence = 0, paymentRail = 'bank_transfer', ...said } = choices;
  const request = {
    ...said,
    date: formatDay(day),
    amount: fromPence(pence),
    overpaymentAmount: fromPence(overpaidPence),
  };
  const label = household.accounts.get(record.accountId)?.label ?? 'Bank import';
  const { rowId } = insertions[choices.ledger](context, userId, request, raise, { label, source: 'bank_sync', paymentRail });
  return rowId!;
}

/** Takes a row out of the ledger with all it has moved; the records it stood for are ignored from then on. */
export function removeRow({ context, userId, raise, touched }: Work, id: number): void {
  const row = findEntry(context.store, userId, id);
  if (!row) return;
  const records = context.store.prepare('SELECT import_id FROM bank_records WHERE entry_id = ?').pluck().all(id) as string[];
  for (const importId of records) touched.add(importId);
  if (row.ledger === 'LoanRepay') deleteLoanPayment(context, userId, { repaymentId: id }, raise);
  else if (row.ledger === 'CreditRepay') deleteCreditMovement(context, userId, { id }, raise);
  else deleteTransaction(context, userId, row.ledger, { db_id: id }, raise);
}

/** Puts a row of another kind in the place of one, on its day. */
export function exchangeRow(work: Work, record: BankRecord, row: StoredEntry, choices: RowChoices): number {
  removeRow(work, row.id);
  const id = addRow(work, record, choices, row.day);
  keepInOpening(work.context.store, work.userId, id, row.inOpening);
  return id;
}

/** Gives a row another amount, and the fund that paid it back what it doesn't cost any more. */
export function changeAmount({ context, userId, raise }: Pick<Work, 'context' | 'userId' | 'raise'>, id: number, pence: Pence): void {
  const { store } = context;
  const row = findEntry(store, userId, id);
  if (!row || row.pence === pence) return;
  if (row.spreadId !== null) throw new Refusal('This purchase is spread over months. Change its amount in the ledger.');
  if (row.ledger === 'LoanRepay')
    admitLoanPayment(context, userId, { ...row, pence, overpaidPence: Math.min(row.overpaidPence ?? 0, pence) }, row);
  if (row.sinkingFund) {
    changeFundDeposit(store, userId, row.sinkingFund, row.pence - pence);
    raise('sinkingFunds');
  }
  store.prepare('UPDATE ledger_entries SET pence = ?, overpaid_pence = min(overpaid_pence, ?) WHERE id = ?').run(pence, pence, id);
  raise('transactions', ...(row.ledger === 'LoanRepay' ? (['loans'] as const) : []));
  recordActivity(context, userId, {
    title: `Edited payment: ${row.name}`,
    summary: ['Bank activity', row.card, formatDay(row.day)].filter(Boolean).join(' - '),
    amount: pence,
    entityType: 'transaction',
    operation: 'updated',
    metadata: { before: { amount: fromPence(row.pence) }, after: { amount: fromPence(pence) } },
  });
}

/** Puts a row on the day on which its purchase was made. */
export function changeDay({ context, userId, raise }: Work, id: number, day: Day): void {
  const row = findEntry(context.store, userId, id);
  if (!row || row.day === day || row.spreadId !== null) return;
  context.store.prepare('UPDATE ledger_entries SET day = ? WHERE id = ?').run(day, id);
  keepInOpening(context.store, userId, id, row.inOpening);
  raise('transactions', ...(row.ledger === 'LoanRepay' ? (['loans'] as const) : []));
}
