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
 * Payments of the file that look like entries of the ledger; each entry stands for one of them, the nearest. Those
 * `fromFiles` have the bank's own day: the same fare some days later is another one.
 */
export function findInLedger(
  transactions: readonly ReviewTransaction[],
  ledger: readonly LedgerEntry[] = FinancialState.TRANSACTION.LIST,
  fromFiles: ReadonlySet<number> = new Set(),
): ReviewTransaction[] {
  const entries = new Map<string, { day: Day; isExact: boolean }[]>();
  for (const entry of ledger) {
    const payment = paymentOf(entry);
    const day = parseDay(entry.dpa?.start ?? entry.date);
    if (!payment || day === null) continue;
    const found = { day, isExact: fromFiles.has(entry.id ?? 0) };
    const days = entries.get(payment);
    if (days) days.push(found);
    else entries.set(payment, [found]);
  }
  const pairs = transactions.flatMap((transaction) => {
    const booked = parseDay(transaction.date);
    const days = namesOf(transaction).flatMap(
      (name) => entries.get(name)?.map((found, index) => ({ ...found, entry: `${name} ${index}` })) ?? [],
    );
    if (booked === null) return [];
    return days.flatMap(({ day, isExact, entry }) => {
      const late = daysBetween(day, booked);
      const isNear = isExact ? late === 0 : late <= BOOKED_AFTER_DAYS && late >= -NOTED_AHEAD_DAYS;
      return isNear ? [{ transaction, entry, distance: Math.abs(late) }] : [];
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
