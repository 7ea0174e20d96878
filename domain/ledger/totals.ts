import type { CardLists, SpendingBuckets } from '../config';
import { fromPence, toPence } from '../money';
import { isBaselineIncome, type LedgerEntry } from './entry';
import { kindRules } from './kinds';
import type { LedgerTotals } from './replies';

/** What the rows of some months and years add up to. The page counts again after every change of its own. */
export function ledgerTotals(rows: readonly LedgerEntry[], cards: CardLists, buckets: SpendingBuckets): LedgerTotals {
  const [fixedCategories, creditCards] = [new Set(buckets.fixed), new Set(cards.CREDIT)];
  const pence = { fixed: 0, spent: 0, credit: 0, repaid: 0, income: 0, baseline: 0 };
  for (const row of rows) {
    const { side, account, sign } = kindRules[row.ledger];
    const amount = toPence(row.amount);
    if (side === 'income') {
      pence.income += amount;
      if (isBaselineIncome(row)) pence.baseline += amount;
    } else if (account === 'purchase') {
      pence[fixedCategories.has(row.category) ? 'fixed' : 'spent'] += amount;
      if (creditCards.has(row.card ?? '')) pence.credit += amount;
    } else if (account === 'borrowed' && sign(row) < 0) pence.repaid += amount;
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
