import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import { parseDay } from '#domain/dates';
import { isRefund, type LedgerEntry } from '#domain/ledger/entry';
import { normaliseName } from '#domain/merchants';

/**
 * The credit card that money comes back onto: a refund goes to where the last purchase of that shop was paid from that came to just
 * as much, or else to more. Empty for the main account.
 */
export function findRefundedCard(income: Pick<LedgerEntry, 'name' | 'category' | 'amount' | 'date'>): string {
  if (!isRefund(income)) return '';
  const [shop, day] = [normaliseName(income.name), parseDay(income.date)!];
  const paid = ({ dpa, amount }: LedgerEntry) => dpa?.total ?? amount;
  const large = FinancialState.TRANSACTION.LIST.filter(
    (row) => row.ledger === 'Spending' && paid(row) >= income.amount && normaliseName(row.name) === shop && parseDay(row.date)! <= day,
  );
  const equal = large.filter((row) => paid(row) === income.amount);
  const purchases = equal.length > 0 ? equal : large;
  // The ledger begins with its newest day, and each day with what came first.
  const card = purchases.findLast(({ date }) => date === purchases[0].date)?.card ?? '';
  return UserState.CARDS.CREDIT.includes(card) ? card : '';
}
