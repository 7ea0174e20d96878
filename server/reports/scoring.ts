import { dateText } from '#domain/dates';
import { clampScore, gradeOf, type MonthlyReport, type ScoreRow } from '#domain/monthlyReport';
import type { Pence } from '#domain/money';
import { hasCardMovements, type MonthFacts } from './facts';
import { cardChange } from './words';

/** An area neither good nor bad. */
const EVEN = 62;

type Money = (pence: Pence) => string;

/**
 * How each area did, and the figures that say so. An area without figures has no part in the score, and a month that the
 * ledger knows only in part has none: the rent may have been paid before.
 */
export function scoreRows(facts: MonthFacts, money: Money): ScoreRow[] {
  if (facts.beginsOn) return [];
  return [cashFlow(facts, money), spending(facts, money), budgets(facts, money), debtAndReserve(facts, money)].filter(
    (row) => row !== null,
  );
}

export function overallScore(rows: readonly ScoreRow[], { endsOn }: MonthFacts): MonthlyReport['summary']['score'] {
  if (rows.length === 0) return null;
  const value = Math.round(rows.reduce((sum, row) => sum + row.value, 0) / rows.length);
  return { value, ...gradeOf(value), ...(endsOn && { label: `So far: your ledger ends on ${dateText(endsOn)}.` }) };
}

function row(label: string, score: number, title: string, body: string): ScoreRow {
  const value = clampScore(score);
  return { value, label, title, body, tone: gradeOf(value).tone };
}

function cashFlow({ moneyIn, ownSpending, funded, left }: MonthFacts, money: Money): ScoreRow | null {
  const greater = Math.max(moneyIn, ownSpending);
  if (greater === 0) return null;
  const spent = funded > 0 ? 'the rest of the spending' : 'the spending';
  const title = left >= 0 ? `Money in covered ${spent}.` : `Money in did not cover ${spent}.`;
  const body = `${money(moneyIn)} in, ${money(ownSpending)} out.`;
  return row('Cash flow', EVEN + (76 * left) / greater, title, withFunds(body, funded, money));
}

/** What sinking funds paid was put aside before, and costs no points. */
function withFunds(body: string, funded: number, money: Money): string {
  return funded > 0 ? `Sinking funds paid ${money(funded)}. Apart from that: ${body}` : body;
}

function spending({ ownSpending, funded, open }: MonthFacts, money: Money): ScoreRow | null {
  if (ownSpending === 0) return null;
  const body = `${money(open)} of ${money(ownSpending)} was flexible or irregular.`;
  return row('Spending', 100 - (58 * open) / ownSpending, 'Fixed costs are planned, the rest is a choice.', withFunds(body, funded, money));
}

function budgets({ budgets: { set, spent } }: MonthFacts, money: Money): ScoreRow | null {
  if (set === 0) return null;
  const title = spent <= set ? 'The budgets held together.' : 'The budgets were not enough.';
  return row('Budgets', 100 - (39 * spent) / set, title, `${money(spent)} of ${money(set)} spent.`);
}

function debtAndReserve(facts: MonthFacts, money: Money): ScoreRow | null {
  const parts = [hasCardMovements(facts) && creditCards(facts, money), facts.reserved !== 0 && reserve(facts, money)].filter(
    (part) => part !== false,
  );
  if (parts.length === 0) return null;
  const score = parts.reduce((sum, { isGood }) => sum + (isGood ? 10 : -10), EVEN);
  return row('Debt & reserve', score, 'What you owe and what you put aside.', parts.map(({ body }) => body).join(' '));
}

interface Part {
  isGood: boolean;
  body: string;
}

function creditCards(facts: MonthFacts, money: Money): Part {
  return { isGood: !facts.leansOnCards, body: `${cardChange(facts, money)}.` };
}

function reserve({ reserved }: MonthFacts, money: Money): Part {
  return { isGood: reserved > 0, body: `${money(Math.abs(reserved))} ${reserved > 0 ? 'went into' : 'came out of'} the reserve.` };
}
