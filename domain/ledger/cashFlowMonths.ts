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

/**
 * The months that left most and least, of equal ones the earlier; none if all are alike. A month alone is the one or the
 * other, also while it runs, but not before anything came in: until payday the rent alone would speak against it.
 */
export function extremeMonths<Month extends MonthMoney>(
  active: readonly Month[],
  thisMonth: number,
  firstWhole: number,
): { best?: Month; worst?: Month } {
  const whole = wholeMonths(active, thisMonth, firstWhole);
  const isFairAlone = active.length === 1 && active[0].month >= firstWhole && active[0].income > 0;
  const [first, ...others] = isFairAlone ? active : whole;
  if (!first) return {};
  if (others.length === 0) return netOf(first) > 0 ? { best: first } : { worst: first };
  const best = others.reduce((most, month) => (netOf(month) > netOf(most) ? month : most), first);
  const worst = others.reduce((least, month) => (netOf(month) < netOf(least) ? month : least), first);
  return best === worst ? {} : { best, worst };
}
