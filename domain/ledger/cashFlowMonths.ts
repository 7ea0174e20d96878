/** Money in and out of one month, which counts on from year to year (year × 12 + month − 1). */
export interface MonthMoney {
  month: number;
  income: number;
  spending: number;
}

const netOf = ({ income, spending }: MonthMoney): number => income - spending;

/** The months in which money has moved: instalments still to come are no activity yet. */
export function activeMonths<Month extends MonthMoney>(months: readonly Month[], thisMonth: number): Month[] {
  return months.filter(({ month, income, spending }) => month <= thisMonth && (income > 0 || spending > 0));
}

/** Those that are over, from the ledger's first whole one on: a month before its payday can't be compared with them. */
export function wholeMonths<Month extends MonthMoney>(active: readonly Month[], thisMonth: number, firstWhole: number): Month[] {
  return active.filter(({ month }) => month >= firstWhole && month < thisMonth);
}

/** Those that can be judged: a month before its payday has paid the rent and nothing else. */
export function fairMonths<Month extends MonthMoney>(active: readonly Month[], thisMonth: number, firstWhole: number): Month[] {
  return active.filter(({ month, income }) => month >= firstWhole && (month < thisMonth || income > 0));
}

/**
 * The months that left most and least, of equal ones the earlier; none if all are alike. A month alone is the one or the
 * other, and may still run.
 */
export function extremeMonths<Month extends MonthMoney>(
  active: readonly Month[],
  thisMonth: number,
  firstWhole: number,
): { best?: Month; worst?: Month } {
  const compared = active.length === 1 ? fairMonths(active, thisMonth, firstWhole) : wholeMonths(active, thisMonth, firstWhole);
  const [first, ...others] = compared;
  if (!first) return {};
  if (others.length === 0) return netOf(first) > 0 ? { best: first } : { worst: first };
  const best = others.reduce((most, month) => (netOf(month) > netOf(most) ? month : most), first);
  const worst = others.reduce((least, month) => (netOf(month) < netOf(least) ? month : least), first);
  return best === worst ? {} : { best, worst };
}
