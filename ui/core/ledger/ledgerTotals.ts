import { kindRules } from '#domain/ledger/kinds';
import type { LedgerTotals } from '#domain/ledger/replies';
import { scopeMatcher } from '#domain/ledger/scope';
import { ledgerTotals as addUp } from '#domain/ledger/totals';
import { FinancialState } from '../state/financialState';
import { UserState } from '../state/userState';
import { getToolbarDateFilters } from './toolbarFilters';

let isKnown = false;

/** Until then they are all zero. */
export const areTotalsKnown = (): boolean => isKnown;

/** The totals of the chosen months and years, whatever search and filter leave out. */
export function applyLedgerTotals(totals: LedgerTotals): void {
  isKnown = true;
  FinancialState.TOTALS.FIXED = totals.fixed;
  FinancialState.TOTALS.SPENT = totals.spent;
  FinancialState.SPENDING.TOTAL = totals.all;
  FinancialState.CREDIT.TOTAL = totals.credit;
  FinancialState.CREDIT.REPAID = totals.repaid;
  FinancialState.INCOME.TOTAL = totals.income;
  FinancialState.INCOME.BASELINE = totals.baseline;
}

/** Adds up what the page holds, as the server would: nothing has to be taken back when a change is refused. */
export function recountLedgerTotals(): void {
  const { selectedMonths, selectedYears } = getToolbarDateFilters();
  const inScope = scopeMatcher(selectedMonths, selectedYears);
  const rows = FinancialState.TRANSACTION.LIST.filter(({ date }) => inScope(date));
  FinancialState.CREDIT.ENTRY = rows.filter(({ ledger }) => kindRules[ledger].account === 'borrowed');
  applyLedgerTotals(addUp(rows, UserState.CARDS, UserState.CATEGORIES.SPENDING_BUCKETS));
}
