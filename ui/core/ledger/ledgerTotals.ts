import type { LedgerEntry } from '#domain/ledger/entry';
import { kindRules } from '#domain/ledger/kinds';
import type { LedgerTotals } from '#domain/ledger/replies';
import { scopeMatcher } from '#domain/ledger/scope';
import { ledgerTotals as addUp } from '#domain/ledger/totals';
import { FinancialState } from '../state/financialState';
import { sameList } from '../state/selections';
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

/** What was last added up, from all that it follows from. */
let last: { from: unknown[]; borrowed: LedgerEntry[]; totals: LedgerTotals } | null = null;

/** Adds up what the page holds, as the server would: nothing has to be taken back when a change is refused. */
export function recountLedgerTotals(): void {
  const { selectedMonths, selectedYears } = getToolbarDateFilters();
  const { CARDS, CATEGORIES } = UserState;
  const { LIST } = FinancialState.TRANSACTION;
  const from = [LIST, CARDS.CREDIT, CATEGORIES.SPENDING_BUCKETS, selectedMonths.join(), selectedYears.join()];
  // A search changes none of it.
  if (!last || !sameList(from, last.from)) {
    const inScope = scopeMatcher(selectedMonths, selectedYears);
    const rows = LIST.filter(({ date }) => inScope(date));
    const borrowed = rows.filter(({ ledger }) => kindRules[ledger].account === 'borrowed');
    last = { from, borrowed, totals: addUp(rows, CARDS, CATEGORIES.SPENDING_BUCKETS) };
  }
  FinancialState.CREDIT.ENTRY = last.borrowed;
  applyLedgerTotals(last.totals);
}
