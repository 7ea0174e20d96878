import { FinancialState } from '#core/state/financialState';
import { daysBetween, parseDay, type Day } from '#domain/dates';
import type { LedgerEntry } from '#domain/ledger/entry';
import { toPence, type Pence } from '#domain/money';
import type { LedgerMode } from '../session/attributes';
import type { ReviewTransaction } from './reviewRows';

/** Banks book some days after a purchase, and people note some payments ahead. */
const BOOKED_AFTER_DAYS = 7;
const NOTED_AHEAD_DAYS = 3;

/**
 * Payments of the file that look like entries of the ledger; each entry stands for one of them, the nearest. What other
 * files brought for days that this one doesn't reach is something else: yesterday's fare, say.
 */
export function findInLedger(
  transactions: readonly ReviewTransaction[],
  ledger: readonly LedgerEntry[] = FinancialState.TRANSACTION.LIST,
  fromFiles: ReadonlySet<number> = new Set(),
): ReviewTransaction[] {
  const entries = new Map<string, Day[]>();
  const fileDays = transactions.map(({ date }) => parseDay(date)).filter((day) => day !== null);
  const first = fileDays.reduce((one, other) => Math.min(one, other), Infinity);
  const last = fileDays.reduce((one, other) => Math.max(one, other), 0);
  for (const entry of ledger) {
    const payment = paymentOf(entry);
    const day = parseDay(entry.dpa?.start ?? entry.date);
    if (!payment || day === null) continue;
    if (fromFiles.has(entry.id ?? 0) && (day < first || day > last)) continue;
    const days = entries.get(payment);
    if (days) days.push(day);
    else entries.set(payment, [day]);
  }
  const pairs = transactions.flatMap((transaction) => {
    const booked = parseDay(transaction.date);
    const days = namesOf(transaction).flatMap((name) => entries.get(name)?.map((day, index) => ({ day, entry: `${name} ${index}` })) ?? []);
    if (booked === null) return [];
    return days.flatMap(({ day, entry }) => {
      const late = daysBetween(day, booked);
      return late <= BOOKED_AFTER_DAYS && late >= -NOTED_AHEAD_DAYS ? [{ transaction, entry, distance: Math.abs(late) }] : [];
    });
  });
  const taken = new Set<string>();
  const found = new Set<ReviewTransaction>();
  for (const { transaction, entry } of pairs.sort((one, other) => one.distance - other.distance)) {
    if (taken.has(entry) || found.has(transaction)) continue;
    taken.add(entry);
    found.add(transaction);
  }
  return transactions.filter((transaction) => found.has(transaction));
}

export function getInLedgerNote(found: readonly ReviewTransaction[]): string {
  const [first] = found;
  if (!first) return '';
  if (found.length === 1) return `Transaction ${first.index} (${first.merchant}) looks like a payment that your ledger has already.`;
  return `${found.length} transactions, the first from ${first.merchant}, look like payments that your ledger has already.`;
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

const nameOf = (mode: LedgerMode | 'loan', pence: Pence, card = '') => `${mode} ${pence} ${card}`;

/** What the bank's file would say of an entry. */
function paymentOf({ ledger, amount, card, dpa, action }: LedgerEntry): string | null {
  const pence = toPence(dpa?.total ?? amount);
  if (ledger === 'Income') return nameOf('income', pence);
  if (ledger === 'LoanRepay') return nameOf('loan', pence);
  if (ledger === 'Spending') return !dpa || dpa.specific === 1 ? nameOf('spending', pence, card) : null;
  return ledger === 'CreditRepay' && action !== 'cash_advance' ? nameOf('creditRepayment', pence, card) : null;
}

function namesOf({ mode, pence, card }: ReviewTransaction): string[] {
  if (!pence) return [];
  const own = nameOf(mode, pence, mode === 'income' ? '' : card);
  return mode === 'spending' ? [own, nameOf('loan', pence)] : [own];
}
