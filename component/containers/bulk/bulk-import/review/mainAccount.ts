import { listCountedTwice } from '#containers/input-ledger/entries/countedTwice';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import type { LedgerEntry } from '#domain/ledger/entry';
import { cashOf, movesCash } from '#domain/ledger/kinds';
import { findOpeningDay, isUpToOpening } from '#domain/ledger/openingBalance';
import { moneyText, sumOf, toPence } from '#domain/money';
import type { Correction } from './corrections';
import { ledgers } from './filePayments';
import type { ReviewTransaction } from './reviewRows';

/** Those that would move the main account, though the opening balance may hold them already. */
function findOlder(transactions: readonly ReviewTransaction[]): ReviewTransaction[] {
  const opening = findOpeningDay(FinancialState.TRANSACTION.LIST);
  return transactions.filter((transaction) => isCash(transaction) && isUpToOpening(transaction.date, opening));
}

const isCash = ({ mode, card }: ReviewTransaction): boolean => movesCash({ ledger: ledgers[mode] }, UserState.CARDS.CREDIT.includes(card));

/** What is to be confirmed, and what the main account comes to: whoever is unsure sees which answer fits the bank's balance. */
export function describeBalance(
  transactions: readonly ReviewTransaction[],
  corrections: readonly Correction[],
  keepsBalance: boolean,
): string {
  const older = findOlder(transactions);
  if (older.length === 0) return '';
  const all = transactions.length === 1 ? 'this transaction' : 'these transactions';
  const question = `My opening balance already includes ${older.length === transactions.length ? all : `${older.length} of ${all}`}.`;
  const { SERVER_DISPOSABLE: now, SERVER_MAIN_CONFIRMATION_REQUIRED: isUnsure } = FinancialState;
  if (now === null || isUnsure) return question;
  const sum = (payments: ReviewTransaction[]) => sumOf(payments.map(({ mode, pence }) => (pence ?? 0) * (mode === 'income' ? 1 : -1)));
  const held = keepsBalance ? sum(older) + sumOf(listCountedTwice().map(cashOf)) : 0;
  const isCounted = (row: LedgerEntry) =>
    movesCash(row, UserState.CARDS.CREDIT.includes(row.card ?? '')) && !(keepsBalance && row.inOpening === 'twice');
  const corrected = corrections.filter(({ row }) => isCounted(row)).map(({ row, paid }) => cashOf({ ...row, amount: paid }) - cashOf(row));
  const afterwards = toPence(now) + sum(transactions.filter(isCash)) + sumOf(corrected) - held;
  return `${question} Main account afterwards: ${moneyText(afterwards, UserState.CURRENCY)}`;
}
