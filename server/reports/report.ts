import { dateText, monthNames, yearOfMonth } from '#domain/dates';
import type { MonthlyReport } from '#domain/monthlyReport';
import { moneyText, type Pence } from '#domain/money';
import { isComparable, monthFacts, overspent, type MonthFacts, type ReportData } from './facts';
import { overallScore, scoreRows } from './scoring';
import { reportSections } from './sections';
import { shareText } from './words';

/** A month looked back on. It is worked out anew each time, and so follows whatever is put right later. */
export function monthlyReport(data: ReportData, month: number, seenAt: string | null): MonthlyReport {
  const money = (pence: Pence) => moneyText(pence, data.currency);
  const facts = monthFacts(data, month);
  const before = isComparable(data, month - 1) ? monthFacts(data, month - 1) : null;
  const rows = scoreRows(facts, money);
  const period = periodOf(month);
  return {
    feature: 'monthly-report',
    generatedAt: completedAt(month),
    seenAt,
    period: { ...period, shortLabel: period.label.slice(0, 3), seenAt },
    summary: { headline: headlineOf(facts), opening: openingOf(facts, money), score: overallScore(rows, facts), scoreRows: rows },
    sections: reportSections({ facts, before, month, money }),
  };
}

export function periodOf(month: number): { year: number; month: number; label: string } {
  return { year: yearOfMonth(month), month: (month % 12) + 1, label: monthNames[month % 12] };
}

/** The first moment after the month. */
export function completedAt(month: number): string {
  return new Date(yearOfMonth(month), (month % 12) + 1, 1).toISOString();
}

function headlineOf({ beginsOn, moneyIn, ownSpending, funded, left, leansOnCards }: MonthFacts): string {
  if (beginsOn) return 'The beginning of your ledger';
  if (moneyIn === 0 && ownSpending === 0) return funded > 0 ? 'A month that sinking funds paid for' : 'A quiet month';
  if (left > 0) return leansOnCards ? 'A good month that leaned on the cards' : 'A month that left money over';
  return left === 0 ? 'An even month' : 'A month that cost more than it brought';
}

function openingOf(facts: MonthFacts, money: (pence: Pence) => string): string {
  const { beginsOn, waiting, moneyIn, funded, left, cardDebt } = facts;
  const [worst] = overspent(facts);
  const sentences = [
    waiting > 0 && `${waiting} payment${waiting === 1 ? '' : 's'} that your linked banks still ask about may be missing here.`,
    beginsOn && `Your ledger begins on ${dateText(beginsOn)}.`,
    funded > 0 && `Sinking funds paid ${money(funded)}.`,
    !beginsOn && left > 0 && `You kept ${shareText(left, moneyIn)} of what came in.`,
    !beginsOn &&
      left < 0 &&
      (funded > 0 ? `The rest of the spending was ${money(-left)} more than came in.` : `${money(-left)} more was spent than came in.`),
    worst && `${worst.name} went over its budget.`,
    cardDebt > 0 && `${money(cardDebt)} was added to your card balances.`,
  ];
  return sentences.filter(Boolean).join(' ') || 'Nothing in this month stands out.';
}
