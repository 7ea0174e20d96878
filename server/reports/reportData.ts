import { normaliseSpendingBuckets } from '#domain/config';
import { signOfRegion } from '#domain/currencies';
import { readConfig } from '#server/config/config';
import type { ServerContext } from '#server/core/context';
import { readCards } from '#server/ledger/cards';
import { readReserve } from '#server/ledger/reserve';
import { readBudgetData } from '#server/planning/budgets';
import { fundMovements } from '#server/planning/sinkingFunds';
import type { ReportData } from './facts';

export function readReportData(context: ServerContext, userId: number): ReportData {
  const { store } = context;
  const { region, spendingBuckets } = readConfig(store, userId);
  return {
    budgets: readBudgetData(context, userId),
    cards: readCards(store, userId),
    buckets: normaliseSpendingBuckets(spendingBuckets),
    reserve: readReserve(store, userId),
    funds: fundMovements(store, userId),
    currency: signOfRegion(region),
  };
}
