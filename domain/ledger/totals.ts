import type { CardLists, SpendingBuckets } from '../config';
import { fromPence, toPence } from '../money';
import { isOpeningBalance, type LedgerEntry } from './entry';
import type { LedgerTotals } from './replies';

/** What the rows of some months and years add up to. The page counts again after every change of its own. */
export function ledgerTotals(rows: readonly LedgerEntry[], cards: CardLists, buckets: SpendingBuckets): LedgerTotals {
  const [fixedCategories, creditCards] = [new Set(buckets.fixed), new Set(cards.CREDIT)];
  const pence = { fixed: 0, spent: 0, credit: 0, repaid: 0, income: 0, baseline: 0 };
  for (const row of rows) {
    const amount = toPence(row.amount);
    if (row.ledger === 'Spending') {
      pence[fixedCategories.has(row.category) ? 'fixed' : 'spent'] += amount;
      if (creditCards.has(row.card ?? '')) pence.credit += amount;
    } else if (row.ledger === 'Income') {
      pence.income += amount;
      if (isOpeningBalance(row)) pence.baseline += amount;
    } else if (row.ledger === 'CreditRepay' && row.action === 'repayment') pence.repaid += amount;
  }
  return {
    fixed: fromPence(pence.fixed),
    spent: fromPence(pence.spent),
    all: fromPence(pence.fixed + pence.spent),
    credit: fromPence(pence.credit),
    repaid: fromPence(pence.repaid),
    income: fromPence(pence.income),
    baseline: fromPence(pence.baseline),
  };
}
