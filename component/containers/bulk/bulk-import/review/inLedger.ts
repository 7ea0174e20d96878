import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import { addDays, daysBetween, parseDay } from '#domain/dates';
import { groupBy } from '#domain/groupBy';
import { DATED_WITHIN_DAYS } from '#domain/ledger/bankPayments';
import type { LedgerEntry } from '#domain/ledger/entry';
import { findOpeningDay, isUpToOpening } from '#domain/ledger/openingBalance';
import { saysLoan } from '#domain/loans';
import { toPence, type Pence } from '#domain/money';
import { pairUp } from '#domain/pairing';
import { quoteValues } from '../reading/valueKey';
import type { ReviewTransaction } from './reviewRows';

/** A card's account dates a bill some days later than the one that paid it. */
const BILL_TRAVELS_DAYS = 7;

function daysApart(one: string, other: string): number {
  const [first, second] = [parseDay(one), parseDay(other)];
  return first === null || second === null ? Infinity : Math.abs(daysBetween(first, second));
}

/** By the card's own account, as a payment that has arrived there. */
const isReceived = ({ card, accountCard }: ReviewTransaction) => accountCard === card;

/**
 * A file of several accounts tells of a card's bill twice, as paid by one and as received by the other. Answers those that
 * were received.
 */
export function findBillsToldTwice(transactions: readonly ReviewTransaction[]): ReviewTransaction[] {
  const bills = transactions.filter(({ mode, pence }) => mode === 'creditRepayment' && pence);
  const paid = bills.filter((bill) => !isReceived(bill));
  const pairs = (paid.length ? bills.filter(isReceived) : []).flatMap((one) =>
    paid
      .filter(({ pence, card }) => pence === one.pence && card === one.card)
      .map((other) => ({ one, other, distance: daysApart(one.date, other.date) })),
  );
  return pairUp(pairs.filter(({ distance }) => distance <= BILL_TRAVELS_DAYS)).map(({ one }) => one);
}

export function getInLedgerNote(found: readonly ReviewTransaction[], mayBeCapital = false): string {
  const [first] = found;
  const whose = mayBeCapital ? 'ledger or your linked brokerage' : 'ledger';
  if (!first) return '';
  if (found.length === 1) return `Transaction ${first.index} (${first.merchant}) looks like a payment that your ${whose} has already.`;
  return `${found.length} transactions, the first from ${first.merchant}, look like payments that your ${whose} has already.`;
}

/**
 * The other account's file may have brought a card's bill as a purchase from the bank behind the card. Leaving the bill out
 * here would keep the card's debt too high, so that only the purchase can go.
 */
export function getSpentBillNote(transactions: readonly ReviewTransaction[]): string {
  const bills = new Map<Pence | null, string[]>();
  for (const transaction of transactions)
    if (transaction.mode === 'creditRepayment' && isReceived(transaction))
      bills.set(transaction.pence, [...(bills.get(transaction.pence) ?? []), transaction.date]);
  const spent = FinancialState.TRANSACTION.LIST.filter(({ ledger, card = '', amount, date }) => {
    if (ledger !== 'Spending' || UserState.CARDS.CREDIT.includes(card)) return false;
    return bills.get(toPence(amount))?.some((day) => daysApart(day, date) <= BILL_TRAVELS_DAYS) === true;
  });
  if (!spent.length) return '';
  const named = quoteValues(spent.map(({ name, date }) => `${name}, ${date}`));
  return `Card bills may stand in your ledger as spending: ${named}. If that spending paid the card, delete it once this file is uploaded, or the bill counts twice. Next time, change it to Credit Repayment in the review, and later bills follow.`;
}

/**
 * A file brings no loan payments: as spending they would leave the loan as it is. `paying` has all of the file that seem to be some by
 * their sums, whether they are uploaded or not.
 */
export function getLoanNote(transactions: readonly ReviewTransaction[], paying: ReadonlySet<ReviewTransaction>): string {
  const [loan, ...others] = FinancialState.LOANS.ACTIVE;
  if (!loan) return '';
  // A mortgage's payment may hold taxes, and then its text alone tells. Beside the loan's own payments that is another lender's.
  const saysSo = ({ mode, inFile }: ReviewTransaction) => mode === 'spending' && saysLoan(inFile.originalMerchant);
  const mayPay = paying.size > 0 ? (transaction: ReviewTransaction) => paying.has(transaction) : saysSo;
  // What was paid up to the opening balance is counted in it, and in what the loan owes.
  const opening = findOpeningDay(FinancialState.TRANSACTION.LIST);
  const paid = transactions.find((transaction) => mayPay(transaction) && !isUpToOpening(transaction.date, opening));
  if (!paid) return '';
  const which = others.length ? 'one of your loans' : `your loan ${loan.name}`;
  return `Transaction ${paid.index} (${paid.merchant}) may pay ${which}. Then leave it out here, and add it as a Loan Repayment.`;
}

/** A file with the wrong card, or one that came in with it before: what the ledger has with another card would stand there twice. */
export function getOtherCardNote(
  transactions: readonly ReviewTransaction[],
  ledger: readonly LedgerEntry[] = FinancialState.TRANSACTION.LIST,
): string {
  const spent = transactions.filter(({ mode }) => mode === 'spending');
  const sums = new Set(spent.map(({ pence }) => pence));
  const bought = groupBy(
    ledger.filter((entry) => entry.ledger === 'Spending' && sums.has(toPence(entry.amount))),
    ({ date, amount }) => `${parseDay(date)} ${toPence(amount)}`,
  );
  const alike = spent.flatMap(({ merchant, date, pence, card }) => {
    const day = parseDay(date)!;
    const days = Array.from({ length: DATED_WITHIN_DAYS + 1 }, (_, before) => addDays(day, -before));
    const rows = days.flatMap((each) => bought.get(`${each} ${pence}`) ?? []);
    if (rows.length === 0 || rows.some((entry) => entry.card === card)) return [];
    const isSame = rows.some((entry) => entry.date === date && entry.name.toLowerCase() === merchant.toLowerCase());
    return { other: rows[0].card, day, pence, isSame };
  });
  // The ledger has nothing yet of the days after the last file.
  const areMost = (some: typeof alike) => {
    const days = some.map(({ day }) => day);
    const [first, last] = [Math.min(...days), Math.max(...days)];
    return some.length * 2 >= spent.filter(({ date }) => parseDay(date)! >= first && parseDay(date)! <= last).length;
  };
  // What was typed has other names. Equal fares are paid with two cards as well, but hardly five different sums.
  const isChance = new Set(alike.map(({ pence }) => pence)).size < 5;
  const others = [isChance ? [] : alike, alike.filter(({ isSame }) => isSame)].find((some) => some.length > 1 && areMost(some));
  if (!others) return '';
  const [{ other }] = others;
  const stand = `${others.length} of these payments stand in your ledger already, as paid with ${other}. Uploaded, they count twice.`;
  const wayOut = `If this file is from ${other}, go back to the first page and choose that card.`;
  return `${stand} ${wayOut} If ${other} is wrong, change the card in your ledger instead, for its repayments too (Ledger, Bulk, Edit).`;
}
