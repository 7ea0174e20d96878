import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import { daysBetween, parseDay, type Day } from '#domain/dates';
import type { RefundOfPurchase } from '#domain/bulkImport';
import type { LedgerEntry } from '#domain/ledger/entry';
import { fromPence, toPence, type Pence } from '#domain/money';
import { quoteValues } from '../reading/valueKey';
import type { LedgerMode } from '../session/attributes';
import type { ReviewTransaction } from './reviewRows';

/** Banks book some days after a purchase, and people note some payments ahead. */
const BOOKED_AFTER_DAYS = 7;
const NOTED_AHEAD_DAYS = 3;

/** An entry of the ledger as a bank's file would tell of it. */
interface Candidate {
  day: Day;
  /** Each stands for one payment. */
  entry: string;
  /** The purchase whose instalment it is: a file has either those or the whole sum. */
  partOf?: string;
  /** Only the sum says so. */
  isLikely?: boolean;
}

/**
 * Payments of the file that look like entries of the ledger; each entry stands for one of them, the nearest. What other
 * files brought for days that this one doesn't reach is something else: yesterday's fare, say. Only a card's bill stands in
 * two files, and often on two days.
 */
export function findInLedger(
  transactions: readonly ReviewTransaction[],
  ledger: readonly LedgerEntry[] = FinancialState.TRANSACTION.LIST,
  fromFiles: ReadonlySet<number> = new Set(),
): ReviewTransaction[] {
  const fileDays = transactions.map(({ date }) => parseDay(date)).filter((day) => day !== null);
  const first = fileDays.reduce((one, other) => Math.min(one, other), Infinity);
  const last = fileDays.reduce((one, other) => Math.max(one, other), 0);
  const candidates = new Map<string, Candidate[]>();
  for (const [place, entry] of ledger.entries()) {
    for (const { name, ...candidate } of candidatesOf(entry, String(place))) {
      const isElsewhere = entry.ledger !== 'CreditRepay' && (candidate.day < first || candidate.day > last);
      if (fromFiles.has(entry.id ?? 0) && isElsewhere) continue;
      const known = candidates.get(name);
      if (known) known.push(candidate);
      else candidates.set(name, [candidate]);
    }
  }
  const pairs = transactions.flatMap((transaction) => {
    const booked = parseDay(transaction.date);
    if (booked === null) return [];
    // A card's account dates a bill later than the one that paid, and its file may have come in first.
    const ahead = transaction.mode === 'creditRepayment' ? BOOKED_AFTER_DAYS : NOTED_AHEAD_DAYS;
    return namesOf(transaction).flatMap((name) =>
      (candidates.get(name) ?? []).flatMap((candidate) => {
        const late = daysBetween(candidate.day, booked);
        return late <= BOOKED_AFTER_DAYS && late >= -ahead ? [{ transaction, candidate, distance: Math.abs(late) }] : [];
      }),
    );
  });
  const taken = new Set<string>();
  const found = new Set<ReviewTransaction>();
  const order = (pair: (typeof pairs)[number]) => (pair.candidate.partOf || pair.candidate.isLikely ? 100 : 0) + pair.distance;
  for (const { transaction, candidate } of pairs.sort((one, other) => order(one) - order(other))) {
    const { entry, partOf = '' } = candidate;
    if (taken.has(entry) || taken.has(partOf) || found.has(transaction)) continue;
    taken.add(entry);
    found.add(transaction);
  }
  return transactions.filter((transaction) => found.has(transaction));
}

/** The ledger as banks' files have it: a purchase costs what it did, and what came back is a payment of its own. */
export function withRefunds(ledger: readonly LedgerEntry[], refunds: readonly RefundOfPurchase[] = []): readonly LedgerEntry[] {
  if (!refunds.length) return ledger;
  const byEntry = new Map<number, RefundOfPurchase[]>();
  for (const refund of refunds) byEntry.set(refund.entryId, [...(byEntry.get(refund.entryId) ?? []), refund]);
  return ledger.flatMap((entry) => {
    const back = byEntry.get(entry.id ?? 0) ?? [];
    const cost = back.reduce((sum, { amount }) => sum + toPence(amount), toPence(entry.amount));
    const received = back.map(({ date, amount }) => ({ ...entry, id: undefined, ledger: 'Income' as const, date, amount }));
    return back.length ? [{ ...entry, amount: fromPence(cost) }, ...received] : [entry];
  });
}

/** By the card's own account, as a payment that has arrived there. */
const isReceived = ({ card, accountCard }: ReviewTransaction) => accountCard === card;

/**
 * A file of several accounts tells of a card's bill twice, as paid by one and as received by the other. Answers those that
 * were received.
 */
export function findBillsToldTwice(transactions: readonly ReviewTransaction[]): ReviewTransaction[] {
  const bills = transactions.filter(({ mode, pence }) => mode === 'creditRepayment' && pence);
  const paid = bills
    .filter((bill) => !isReceived(bill))
    .map(({ date, pence, card }) => ({ ledger: 'CreditRepay' as const, date, amount: fromPence(pence!), card, name: card, category: '' }));
  return paid.length ? findInLedger(bills.filter(isReceived), paid) : [];
}

export function getInLedgerNote(found: readonly ReviewTransaction[]): string {
  const [first] = found;
  if (!first) return '';
  if (found.length === 1) return `Transaction ${first.index} (${first.merchant}) looks like a payment that your ledger has already.`;
  return `${found.length} transactions, the first from ${first.merchant}, look like payments that your ledger has already.`;
}

/**
 * The other account's file may have brought a card's bill as a purchase from the bank behind the card. Leaving the bill out
 * here would keep the card's debt too high, so that only the purchase can go.
 */
export function getSpentBillNote(transactions: readonly ReviewTransaction[]): string {
  const bills = transactions.filter((transaction) => transaction.mode === 'creditRepayment' && isReceived(transaction));
  const sums = new Set(bills.map(({ pence }) => pence));
  const spent = FinancialState.TRANSACTION.LIST.filter((entry) => {
    const isPaidAtOnce = entry.ledger === 'Spending' && !UserState.CARDS.CREDIT.includes(entry.card ?? '');
    if (!isPaidAtOnce || !sums.has(toPence(entry.amount))) return false;
    return bills.some((bill) => findInLedger([bill], [{ ...entry, ledger: 'CreditRepay', card: bill.card }]).length > 0);
  });
  if (!spent.length) return '';
  const named = quoteValues(spent.map(({ name, date }) => `${name}, ${date}`));
  return `Card bills may stand in your ledger as spending: ${named}. If that spending paid the card, delete it once this file is uploaded, or the bill counts twice.`;
}

/** A file that comes in once more under another card: all of it would stand in the ledger twice. */
export function getOtherCardNote(
  transactions: readonly ReviewTransaction[],
  ledger: readonly LedgerEntry[] = FinancialState.TRANSACTION.LIST,
): string {
  const purchase = (name: string, date: string, pence: Pence | null) => `${parseDay(date)} ${pence} ${name.toLowerCase()}`;
  const spent = transactions.filter(({ mode }) => mode === 'spending');
  const cards = new Map(spent.map(({ merchant, date, pence }) => [purchase(merchant, date, pence), new Set<string>()]));
  for (const entry of ledger)
    if (entry.ledger === 'Spending') cards.get(purchase(entry.name, entry.date, toPence(entry.amount)))?.add(entry.card ?? '');
  const others = spent.flatMap(({ merchant, date, pence, card }) => {
    const [other, ...more] = cards.get(purchase(merchant, date, pence))!;
    return other === undefined || other === card || more.includes(card) ? [] : [other];
  });
  if (others.length < 2 || others.length * 2 < spent.length) return '';
  return `${others.length} of these payments stand in your ledger already, as paid with ${others[0]}. Check the card before you upload them.`;
}

const nameOf = (mode: LedgerMode | 'loan' | 'bill', pence: Pence, card = '') => `${mode} ${pence} ${card}`;

/** What a bank's file may say of an entry: a purchase in instalments is booked whole, or month by month. */
function candidatesOf({ ledger, date, amount, card, dpa, action }: LedgerEntry, place: string): (Candidate & { name: string })[] {
  const day = parseDay(date);
  if (day === null) return [];
  const pence = toPence(amount);
  const one = (name: string) => [{ name, day, entry: place }];
  if (ledger === 'Income') return one(nameOf('income', pence));
  if (ledger === 'LoanRepay') return one(nameOf('loan', pence));
  if (ledger === 'CreditRepay') {
    if (action === 'cash_advance') return [];
    return [...one(nameOf('creditRepayment', pence, card)), { name: nameOf('bill', pence), day, entry: place, isLikely: true }];
  }
  if (ledger !== 'Spending') return [];
  if (!dpa) return one(nameOf('spending', pence, card));
  const whole = `whole ${dpa.parentId}`;
  // Banks round the first or the last instalment.
  const parts = [pence - 1, pence, pence + 1].map((each) => ({ name: nameOf('spending', each, card), day, entry: place, partOf: whole }));
  const start = parseDay(dpa.start);
  return dpa.specific === 1 && start !== null
    ? [{ name: nameOf('spending', toPence(dpa.total), card), day: start, entry: whole }, ...parts]
    : parts;
}

function namesOf({ mode, pence, card }: ReviewTransaction): string[] {
  if (!pence) return [];
  const own = nameOf(mode, pence, mode === 'income' ? '' : card);
  if (mode !== 'spending') return [own];
  // The bank behind a card may have another name, and then the file seems to tell of a purchase.
  const isPaidAtOnce = !UserState.CARDS.CREDIT.includes(card);
  return [own, nameOf('loan', pence), ...(isPaidAtOnce ? [nameOf('bill', pence)] : [])];
}
