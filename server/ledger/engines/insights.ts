import { monthIndexOfDay, monthNames, yearOfMonth, type Day } from '#domain/dates';
import { activeMonths, extremeMonths, fairMonths, wholeMonths } from '#domain/ledger/cashFlowMonths';
import type { CashFlowInsight } from '#domain/ledger/replies';
import { moneyText, sumOf, type Pence } from '#domain/money';
import type { MonthFlow } from './cashFlow';

const netOf = (month: MonthFlow): Pence => month.income - month.spending;
const toneOf = (pence: Pence): CashFlowInsight['tone'] => (pence > 0 ? 'positive' : pence < 0 ? 'negative' : 'neutral');

/** The five cards over the cash-flow chart. */
export function cashFlowInsights(
  flow: readonly MonthFlow[],
  { today, currency, firstWhole, isNarrowed }: { today: Day; currency: string; firstWhole: number; isNarrowed: boolean },
): CashFlowInsight[] {
  const thisMonth = monthIndexOfDay(today);
  const active = activeMonths(flow, thisMonth);
  const { best, worst } = extremeMonths(active, thisMonth, firstWhole);
  const whole = wholeMonths(active, thisMonth, firstWhole);
  const fair = fairMonths(active, thisMonth, firstWhole);
  return [
    netPosition(active, fair, currency),
    coverage(active, fair, isNarrowed || whole.length === 0),
    direction(whole, currency),
    monthCard('Strongest Month', best, { active, whole }, currency),
    monthCard('Pressure Point', worst, { active, whole }, currency),
  ];
}

function netPosition(active: readonly MonthFlow[], fair: readonly MonthFlow[], currency: string): CashFlowInsight {
  const net = sumOf(active.map(netOf));
  const hint = `Across ${active.length} active ${active.length === 1 ? 'month' : 'months'}`;
  return { ...lineCard('Net Position', [4]), value: moneyText(net, currency), hint, tone: fairTone(net, fair) };
}

/** A search for a shop finds no income, and nor does a year before its first payday: that says nothing of what covers the spending. */
function coverage(active: readonly MonthFlow[], fair: readonly MonthFlow[], mayLackIncome: boolean): CashFlowInsight {
  const [income, spending] = [sumOf(active.map((month) => month.income)), sumOf(active.map((month) => month.spending))];
  const card = { ...lineCard('Coverage', [0, 1]), hint: 'Income versus spending' };
  if (spending === 0 || (income === 0 && mayLackIncome)) return { ...card, value: 'No data' };
  return { ...card, value: `${Math.round((income / spending) * 100)}%`, tone: fairTone(income - spending, fair) };
}

/** Neither good nor bad where only a month before its payday, or one that the ledger knows in part, makes it so. */
function fairTone(net: Pence, fair: readonly MonthFlow[]): CashFlowInsight['tone'] {
  return toneOf(net) === toneOf(sumOf(fair.map(netOf))) ? toneOf(net) : 'neutral';
}

function direction(whole: readonly MonthFlow[], currency: string): CashFlowInsight {
  const card = lineCard('3m Direction', [2, 3]);
  if (whole.length < 6) return { ...card, value: moneyText(0, currency), hint: 'Need 6 whole months for comparison' };
  const nets = whole.map(netOf);
  const change = Math.round((sumOf(nets.slice(-3)) - sumOf(nets.slice(-6, -3))) / 3);
  return { ...card, value: moneyText(change, currency), hint: 'Against the 3 months before', tone: toneOf(change) };
}

function monthCard(
  label: string,
  month: MonthFlow | undefined,
  { active, whole }: Record<'active' | 'whole', readonly MonthFlow[]>,
  currency: string,
): CashFlowInsight {
  const card = { ...lineCard(label, []), action: null };
  if (!month && active.length === 0) return { ...card, value: moneyText(0, currency), hint: 'No active months' };
  if (!month) return { ...card, value: 'No data', hint: whole.length > 1 ? 'All months were alike' : 'Need 2 whole months for comparison' };
  const [number, year] = [(month.month % 12) + 1, yearOfMonth(month.month)];
  return {
    ...card,
    value: moneyText(netOf(month), currency),
    hint: `${monthNames[number - 1]} ${year}`,
    tone: toneOf(netOf(month)),
    action: 'month',
    month: number,
    year,
  };
}

/** A card that brings out lines of the chart. */
function lineCard(label: string, datasets: number[]): CashFlowInsight {
  return { label, value: '', hint: '', tone: 'neutral', action: 'datasets', datasets, month: null, year: null };
}
