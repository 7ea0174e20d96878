import { normaliseSpendingBuckets } from '#domain/config';
import { signOfRegion } from '#domain/currencies';
import { readConfig } from '#server/config/config';
import type { ServerContext } from '#server/core/context';
import { readCards } from '#server/ledger/cards';
import { readReserve } from '#server/ledger/reserve';
import { readBudgetData } from '#server/planning/budgets';
import { fundMovements } from '#server/planning/sinkingFunds';
import type { ReportData } from './facts';

/** Days are numbers such as 20270131. */
const WAITING = `
  SELECT booked_on / 10000 * 12 + booked_on / 100 % 100 - 1 AS month, count(*) FROM bank_records
  WHERE user_id = ? AND import_state IN ('new', 'needs_review', 'held') AND entry_id IS NULL
    AND status = 'booked' AND gone_at IS NULL GROUP BY month`;

export function readReportData(context: ServerContext, userId: number): ReportData {
  const { store } = context;
  const { region, spendingBuckets } = readConfig(store, userId);
  return {
    budgets: readBudgetData(context, userId),
    cards: readCards(store, userId),
    buckets: normaliseSpendingBuckets(spendingBuckets),
    reserve: readReserve(store, userId),
    funds: fundMovements(store, userId),
    waiting: new Map(store.prepare(WAITING).raw().all(userId) as [month: number, count: number][]),
    currency: signOfRegion(region),
  };
}
