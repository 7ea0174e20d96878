import { monthNames } from '#domain/dates';
import type { MonthlyReport } from '#domain/monthlyReport';
import { moneyText, type Pence } from '#domain/money';
import { monthFacts, overspent, type MonthFacts, type ReportData } from './facts';
import { overallScore, scoreRows } from './scoring';
import { percentOf, reportSections } from './sections';

/** A month looked back on. It is worked out anew each time, and so follows whatever is put right later. */
export function monthlyReport(data: ReportData, month: number, seenAt: string | null): MonthlyReport {
  const money = (pence: Pence) => moneyText(pence, data.currency);
  const [facts, before] = [monthFacts(data, month), monthFacts(data, month - 1)];
  const rows = scoreRows(facts, money);
  const period = periodOf(month);
  return {
    feature: 'monthly-report',
    generatedAt: completedAt(month),
    seenAt,
    period: { ...period, shortLabel: period.label.slice(0, 3), seenAt },
    summary: { headline: headlineOf(facts), opening: openingOf(facts, money), score: overallScore(rows), scoreRows: rows },
    sections: reportSections({ facts, before, month, money }),
  };
}

export function periodOf(month: number): { year: number; month: number; label: string } {
  return { year: Math.floor(month / 12), month: (month % 12) + 1, label: monthNames[month % 12] };
}

/** The first moment after the month. */
export function completedAt(month: number): string {
  return new Date(Math.floor(month / 12), (month % 12) + 1, 1).toISOString();
}

function headlineOf({ moneyIn, moneyOut, cardDebt }: MonthFacts): string {
  if (moneyIn === 0 && moneyOut === 0) return 'A quiet month';
  if (moneyIn > moneyOut) return cardDebt > 0 ? 'A good month that leaned on the cards' : 'A month that left money over';
  return moneyIn === moneyOut ? 'An even month' : 'A month that cost more than it brought';
}

function openingOf(facts: MonthFacts, money: (pence: Pence) => string): string {
  const { moneyIn, moneyOut, cardDebt } = facts;
  const [worst] = overspent(facts);
  const sentences = [
    moneyIn > moneyOut
      ? `You kept ${percentOf(moneyIn - moneyOut, moneyIn)}% of what came in.`
      : moneyOut > moneyIn && `${money(moneyOut - moneyIn)} more went out than came in.`,
    worst && `${worst.name} went over its budget.`,
    cardDebt > 0 && `${money(cardDebt)} was added to your card balances.`,
  ];
  return sentences.filter(Boolean).join(' ') || 'Nothing in this month stands out.';
}
