import { toPence, type Pence } from '../money';
import { isAmountOwed, isInterest, normaliseCreditAction, type LedgerEntry, type RowKind } from './entry';

/** What a row moves beside the user's cash. */
export type Account =
  | 'cash'
  /** Paid at once, or owed where the row's card is one of the user's credit cards. */
  | 'purchase'
  /** Received at once, or taken off what is owed where the row's card is one of the user's credit cards. */
  | 'receipt'
  /** Money between the user and a credit card: it counts only while the card is on the user's list. */
  | 'borrowed'
  | 'reserve';

interface KindRule {
  /** Where headings, graphs and reports count it. */
  side: 'income' | 'spending' | 'none';
  account: Account;
  /** Whether its amount adds to the user's cash or takes from it. */
  sign: (row: Pick<LedgerEntry, 'action' | 'category' | 'ledger' | 'name'>) => 1 | 0 | -1;
}

/** How each kind of row counts: everything that adds up rows asks here. */
export const kindRules: Record<RowKind, KindRule> = {
  Spending: { side: 'spending', account: 'purchase', sign: () => -1 },
  Income: { side: 'income', account: 'receipt', sign: () => 1 },
  // Paying a card's bill is no spending of its own.
  CreditRepay: { side: 'none', account: 'borrowed', sign: signOfMovement },
  LoanRepay: { side: 'spending', account: 'cash', sign: () => -1 },
  // Interest is new money; everything else in the reserve came out of cash.
  RestEasy: { side: 'none', account: 'reserve', sign: (row) => (isInterest(row) ? 0 : -1) },
};

function signOfMovement(row: Pick<LedgerEntry, 'action' | 'category' | 'ledger'>): 1 | 0 | -1 {
  if (isAmountOwed(row)) return 0;
  return normaliseCreditAction(row.action) === 'cash_advance' ? 1 : -1;
}

/** What the row adds to the user's cash, unless its card owes it. */
export function cashOf(row: LedgerEntry): Pence {
  return toPence(row.amount) * kindRules[row.ledger].sign(row);
}

/** A purchase is owed in place of the cash, money back onto the card lowers that, an advance brings cash and debt alike. */
const debtSigns: Record<Account, 1 | 0 | -1> = { cash: 0, purchase: -1, receipt: -1, borrowed: 1, reserve: 0 };

/** What the row adds to the debt of its card, if that is a credit card. */
export function debtOf(row: LedgerEntry): Pence {
  return cashOf(row) * debtSigns[kindRules[row.ledger].account];
}

/** A purchase is paid or owed whole from its first day, however many months it is spread over. */
function wholeOf(row: LedgerEntry): LedgerEntry {
  return row.dpa ? { ...row, amount: row.dpa.specific === 1 ? row.dpa.total : 0 } : row;
}

export const newCashOf = (row: LedgerEntry): Pence => cashOf(wholeOf(row));
export const newDebtOf = (row: LedgerEntry): Pence => debtOf(wholeOf(row));

/** Whether the row moves the user's cash, or only what is owed on its card. A card taken off the list counts as paid. */
export function movesCash({ ledger, inOpening }: Pick<LedgerEntry, 'ledger' | 'inOpening'>, isOnCreditCard: boolean): boolean {
  if (inOpening === 'holds') return false;
  const { account } = kindRules[ledger];
  if (account === 'purchase' || account === 'receipt') return !isOnCreditCard;
  return account !== 'borrowed' || isOnCreditCard;
}
