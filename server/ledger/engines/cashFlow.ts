import { yearOf, yearOfMonth, type Day } from '#domain/dates';
import type { MonthMoney } from '#domain/ledger/cashFlowMonths';
import { isBaselineIncome, type LedgerEntry } from '#domain/ledger/entry';
import { kindRules } from '#domain/ledger/kinds';
import { ALL_YEARS } from '#domain/ledger/query';
import type { CashFlowQueryState, CashFlowTotals } from '#domain/ledger/replies';
import { monthIndexOf } from '#domain/ledger/scope';
import { fromPence, toPence, type Pence } from '#domain/money';

/** Money in and out of one month, in pence. */
export type MonthFlow = MonthMoney;

/**
 * The months from January of the first to December of the last chosen year,
 * without gaps. A purchase paid off over months counts whole when it was made,
 * or by its instalments when `byInstalment` is set.
 */
export function monthlyFlow(rows: readonly LedgerEntry[], years: readonly number[], today: Day, byInstalment: boolean): MonthFlow[] {
  const flows = new Map<number, MonthFlow>();
  for (const row of rows) {
    const pence = flowOf(row, byInstalment);
    if (pence === 0) continue;
    const month = monthIndexOf(row.date);
    let flow = flows.get(month);
    if (!flow) flows.set(month, (flow = { month, income: 0, spending: 0 }));
    const { side } = kindRules[row.ledger];
    if (side !== 'none') flow[side] += pence;
  }
  const [firstYear, lastYear] = yearSpan(years, [...flows.keys()], today);
  const [first, last] = [firstYear * 12, lastYear * 12 + 11];
  return Array.from(
    { length: last - first + 1 },
    (_, index) => flows.get(first + index) ?? { month: first + index, income: 0, spending: 0 },
  );
}

/** First and last of the chosen years; all years reach from the first month with rows to today, or to what is still to come. */
function yearSpan(years: readonly number[], months: readonly number[], today: Day): [number, number] {
  const span = years.includes(ALL_YEARS) ? [yearOf(today), ...months.map(yearOfMonth)] : years;
  return [span.reduce((least, year) => Math.min(least, year)), span.reduce((most, year) => Math.max(most, year))];
}

/** What the user began with did not flow in. */
export function flowOf(row: LedgerEntry, byInstalment: boolean): Pence {
  if (kindRules[row.ledger].side === 'none' || isBaselineIncome(row)) return 0;
  if (!row.dpa || byInstalment) return toPence(row.amount);
  return row.dpa.specific === 1 ? toPence(row.dpa.total) : 0;
}

export function cashFlowTotals(flow: readonly MonthFlow[], years: readonly number[], firstWhole: number): CashFlowTotals {
  const shownYears = new Set(flow.map(({ month }) => yearOfMonth(month)));
  return {
    totalPerMonth_i: flow.map((month) => fromPence(month.income)),
    totalPerMonth_s: flow.map((month) => fromPence(month.spending)),
    startYear: Math.floor(flow[0].month / 12),
    yearsLeftOut: years.includes(ALL_YEARS) ? [] : [...shownYears].filter((year) => !years.includes(year)),
    firstWholeMonth: Number.isFinite(firstWhole) ? firstWhole : null,
    entries: [],
  };
}

const INCOME_LINES = [1, 2];
const SPENDING_LINES = [0, 3];
const NET_LINE = 4;

/** A search or filter may leave one side empty: its lines and the net would only mislead. */
export function cashFlowQueryState(flow: readonly MonthFlow[], queryActive: boolean): CashFlowQueryState {
  const hasIncome = flow.some((month) => month.income > 0);
  const hasSpending = flow.some((month) => month.spending > 0);
  const hidden = new Set<number>();
  if (queryActive && !hasIncome) [...INCOME_LINES, NET_LINE].forEach((line) => hidden.add(line));
  if (queryActive && !hasSpending) [...SPENDING_LINES, NET_LINE].forEach((line) => hidden.add(line));
  const indexes = [...hidden].sort();
  return { queryActive, hasIncome, hasSpending, hiddenDatasetIndexes: indexes, hiddenLegendIndexes: indexes, disabledLegendIndexes: [] };
}
