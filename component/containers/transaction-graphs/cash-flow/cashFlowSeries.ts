import { Calendar } from '#core/constants';
import { activeMonths, extremeMonths, wholeMonths, type MonthMoney } from '#domain/ledger/cashFlowMonths';
import { fromPence, toPence } from '#domain/money';

/** One entry for each month, oldest first. */
export interface CashFlowSeries {
  labels: string[];
  income: number[];
  spending: number[];
  net: number[];
  cumulativeNet: number[];
  /** Of a month and the two before it; null where one of them isn't in view, or isn't whole. */
  income3m: (number | null)[];
  spending3m: (number | null)[];
  activeIndexes: number[];
  bestNetIndex: number | null;
  worstNetIndex: number | null;
  latestObservedIndex: number;
  spendingAnomalyIndexes: Set<number>;
  incomeAnomalyIndexes: Set<number>;
  effectiveStartYear: number;
  /** Months from the first in which money moved to the last that has begun or has something in store. */
  firstIndex: number;
  lastIndex: number;
  /** False before the first month, and in years that were left out. */
  isInView: (index: number) => boolean;
  /** Whether it can be compared: the ledger's first month may hold only its last few days, and the running one its first. */
  isWhole: (index: number) => boolean;
}

const MONTHS_IN_YEAR = 12;
const FEWEST_TO_COMPARE = 4;

/** Works out what the cash-flow chart tells of two lists of monthly totals, the first of a January. */
export function buildCashFlowSeries(
  incomePerMonth: readonly unknown[],
  spendingPerMonth: readonly unknown[],
  startYear?: number | null,
  yearsLeftOut: readonly number[] = [],
  firstWholeMonth: number | null = null,
): CashFlowSeries {
  const length = Math.max(incomePerMonth.length, spendingPerMonth.length, MONTHS_IN_YEAR);
  const effectiveStartYear = startYear ?? (Calendar.VIEW_YEAR || Calendar.THIS_YEAR) - Math.ceil(length / MONTHS_IN_YEAR) + 1;
  const first = effectiveStartYear * MONTHS_IN_YEAR;
  const thisMonth = Calendar.THIS_YEAR * MONTHS_IN_YEAR + Calendar.MONTH - 1;

  const months = Array.from({ length }, (_, index): MonthMoney => ({
    month: first + index,
    income: toPence(amountOf(incomePerMonth[index])),
    spending: toPence(amountOf(spendingPerMonth[index])),
  }));
  const active = activeMonths(months, thisMonth);
  const { best, worst } = extremeMonths(active, thisMonth, firstWholeMonth ?? 0);
  const whole = wholeMonths(active, thisMonth, firstWholeMonth ?? 0);
  const unusual = (amountIn: (month: MonthMoney) => number) => {
    const least = leastUnusual(whole.map(amountIn));
    return new Set(active.filter((month) => amountIn(month) >= least).map(({ month }) => month - first));
  };
  const indexOf = (month: MonthMoney | undefined) => (month ? month.month - first : null);
  const net = months.map(({ income, spending }) => income - spending);
  const holdsMoney = ({ income, spending }: MonthMoney) => income > 0 || spending > 0;
  const firstIndex = Math.max(0, months.findIndex(holdsMoney));
  const isInView = (index: number) => index >= 0 && !yearsLeftOut.includes(effectiveStartYear + Math.floor(index / MONTHS_IN_YEAR));
  const isWhole = (index: number) => isInView(index) && first + index >= (firstWholeMonth ?? 0) && first + index < thisMonth;
  let running = 0;

  return {
    labels: months.map(({ month }) => monthLabel(month, length > MONTHS_IN_YEAR)),
    income: months.map(({ income }) => fromPence(income)),
    spending: months.map(({ spending }) => fromPence(spending)),
    net: net.map(fromPence),
    cumulativeNet: net.map((pence) => fromPence((running += pence))),
    income3m: trailingAverage(
      months.map(({ income }) => income),
      isWhole,
    ),
    spending3m: trailingAverage(
      months.map(({ spending }) => spending),
      isWhole,
    ),
    activeIndexes: active.map(({ month }) => month - first),
    bestNetIndex: indexOf(best),
    worstNetIndex: indexOf(worst),
    latestObservedIndex: indexOf(active.at(-1)) ?? length - 1,
    spendingAnomalyIndexes: unusual(({ spending }) => spending),
    incomeAnomalyIndexes: unusual(({ income }) => income),
    effectiveStartYear,
    isInView,
    isWhole,
    firstIndex,
    lastIndex: Math.max(months.findLastIndex(holdsMoney), Math.min(thisMonth - first, length - 1)),
  };
}

function amountOf(value: unknown): number {
  const amount = typeof value === 'number' ? value : Number.parseFloat(String(value ?? 0));
  return Number.isFinite(amount) ? amount : 0;
}

function monthLabel(month: number, withYear: boolean): string {
  const name = Calendar.MONTH_ALPHABETICAL_SHORT[(month % MONTHS_IN_YEAR) + 1];
  return withYear ? `${name} ${String(Math.floor(month / MONTHS_IN_YEAR)).slice(-2)}` : String(name);
}

function trailingAverage(pence: readonly number[], isWhole: CashFlowSeries['isWhole']): (number | null)[] {
  return pence.map((value, index) =>
    [index - 2, index - 1, index].every(isWhole) ? fromPence((pence[index - 2] + pence[index - 1] + value) / 3) : null,
  );
}

/** From where on an amount is far above the usual: too few months, or all the same, tell nothing. */
function leastUnusual(ofMonths: readonly number[]): number {
  const amounts = ofMonths.filter((amount) => amount > 0);
  if (amounts.length < FEWEST_TO_COMPARE) return Infinity;
  const mean = average(amounts);
  const deviation = Math.sqrt(average(amounts.map((amount) => (amount - mean) ** 2)));
  return deviation === 0 ? Infinity : Math.max(mean + 1.2 * deviation, 1.35 * mean);
}

function average(values: readonly number[]): number {
  return values.reduce((sum, value) => sum + value, 0) / values.length;
}
