import { dateText, monthNames } from '#domain/dates';
import { groupBy } from '#domain/groupBy';
import { kindRules } from '#domain/ledger/kinds';
import { normaliseName } from '#domain/merchants';
import type { ReportFigure, ReportMetric, ReportPoint, ReportSection, ReportTone } from '#domain/monthlyReport';
import { fromPence, toPence, type Pence } from '#domain/money';
import { hasCardMovements, overspent, type MonthFacts } from './facts';
import { nextSteps } from './nextSteps';
import { cardChange, listNames, shareText } from './words';

export interface Story {
  facts: MonthFacts;
  /** The month before, if the ledger knows it whole. */
  before: MonthFacts | null;
  /** The index of the month. */
  month: number;
  money: (pence: Pence) => string;
}

type Section = Omit<ReportSection, 'id' | 'eyebrow' | 'points'> & { points?: ReportPoint[] };

/** In the order in which they are told; one without anything to tell is left out. */
export function reportSections(story: Story): ReportSection[] {
  const told: [id: string, eyebrow: string, section: Section | null][] = [
    ['cashflow', 'Cash flow', cashFlow(story)],
    ['spending', 'Spending', spending(story)],
    ['budget', 'Budgets', budgets(story)],
    ['debt-reserve', 'Debt & reserve', debtAndReserve(story)],
    ['activity', 'Activity', activity(story)],
    ['next-focus', 'Next focus', nextFocus(story)],
  ];
  return told.flatMap(([id, eyebrow, section]) => (section ? { id, eyebrow, points: [], ...section } : []));
}

const figure = (label: string, value: number, tone: ReportTone, format: ReportFigure['format']): ReportFigure => ({
  label,
  value,
  tone,
  format,
});

function amount(label: string, pence: Pence, context: string, tone: ReportTone = 'neutral'): ReportMetric {
  return { ...figure(label, fromPence(pence), tone, 'currency'), context };
}

function point(label: string, text: string, pence: Pence, tone: ReportTone = 'neutral'): ReportPoint {
  return { ...figure(label, fromPence(pence), tone, 'currency'), text };
}

function cashFlow({ facts, money }: Story): Section | null {
  const { beginsOn, moneyIn, moneyOut, funded, left, income, loanPayments, onCreditCards } = facts;
  if (moneyIn === 0 && moneyOut === 0) return null;
  const result = moneyIn - moneyOut;
  const kept = `kept ${shareText(left, moneyIn)} of money in`;
  const verdict = result > 0 ? 'More came in than was spent' : result < 0 ? 'More was spent than came in' : 'As much came in as was spent';
  const spentOn = [moneyOut > loanPayments && 'purchases', loanPayments > 0 && 'loan payments'].filter((what) => what !== false);
  const metrics = [
    amount('Money in', moneyIn, listNames(income.keys()) || 'nothing came in'),
    amount('Spending recorded', moneyOut, listNames(spentOn) || 'nothing was spent'),
    funded > 0 && amount('Paid by sinking funds', funded, 'part of the spending, put aside before'),
    !beginsOn &&
      amount(
        'Money in minus spending',
        result,
        funded > 0 ? `${money(left)} without what sinking funds paid` : result > 0 ? kept : '',
        result >= 0 ? 'good' : left >= 0 ? 'quiet' : 'bad',
      ),
    amount('Paid from cash', moneyOut - onCreditCards, 'spending that no credit card paid'),
  ];
  return {
    title: beginsOn ? `Your ledger begins on ${dateText(beginsOn)}` : verdict,
    body: whatWasLeft(facts, money),
    tone: beginsOn ? 'neutral' : left >= 0 ? 'good' : 'bad',
    metrics: metrics.filter((metric) => metric !== false),
  };
}

function whatWasLeft({ beginsOn, moneyIn, funded, left }: MonthFacts, money: Story['money']): string {
  if (beginsOn) return 'Your ledger knows only a part of this month.';
  const result =
    left > 0
      ? `You kept ${shareText(left, moneyIn)} of money in.`
      : left < 0
        ? `The month cost ${money(-left)} more than it brought.`
        : 'Nothing was left over.';
  return funded > 0 ? `${result} What sinking funds paid is left out.` : result;
}

function spending({ facts, before, month, money }: Story): Section | null {
  const { moneyOut, buckets, loanPayments } = facts;
  if (moneyOut === 0) return null;
  const lastMonth = monthNames[(month + 11) % 12];
  const compare = (now: Pence, then: Pence) =>
    now === then ? `as much as in ${lastMonth}` : `${now > then ? 'up' : 'down'} ${money(Math.abs(now - then))} on ${lastMonth}`;
  const [[first, most]] = facts.spending;
  const share = (part: Pence) => `makes ${shareText(part, moneyOut)} of spending`;
  return {
    title: `${first} took ${shareText(most, moneyOut)}`,
    body: before ? `Spending was ${compare(moneyOut, before.moneyOut)}.` : `You spent ${money(moneyOut)}.`,
    tone: 'neutral',
    metrics: [
      amount('Fixed', buckets.fixed, loanPayments > 0 ? `${share(buckets.fixed)}, with loan payments` : share(buckets.fixed)),
      amount('Flexible', buckets.flexible, share(buckets.flexible)),
      amount('Irregular', buckets.irregular, share(buckets.irregular)),
    ],
    points: [...facts.spending].slice(0, 3).map(([category, pence]) => {
      const then = before?.spending.get(category) ?? 0;
      return point(category, !before ? share(pence) : then === 0 ? `nothing in ${lastMonth}` : compare(pence, then), pence);
    }),
  };
}

function budgets({ facts, money }: Story): Section | null {
  const { stats, set, spent } = facts.budgets;
  if (set === 0) return null;
  const over = overspent(facts);
  const [held, left] = facts.beginsOn
    ? [`Every budget held from ${dateText(facts.beginsOn)} on`, `You spent ${money(spent)} of ${money(set)}, as far as your ledger knows.`]
    : ['Every budget held', `In the end ${money(set - spent)} was left.`];
  const count = stats.length === 1 ? '1 budget' : `${stats.length} budgets`;
  return {
    title: over.length > 0 ? `${over[0].name} finished ${money(over[0].excess)} over` : held,
    body: over.length > 0 ? `Over plan: ${over.length} of ${count}.` : left,
    tone: over.length > 0 ? 'watch' : 'good',
    metrics: [
      amount('Budget set', set, `across ${count}`),
      amount('Spent in budgets', spent, `took ${shareText(spent, set)} of what was set`),
      amount('Left in budgets', set - spent, `of ${money(set)} across ${count}`, spent <= set ? 'neutral' : 'bad'),
    ],
    points: over.slice(0, 3).map(({ name, excess, total }) => point(name, `over its ${money(total)}`, excess, 'watch')),
  };
}

function debtAndReserve({ facts, money }: Story): Section | null {
  const { loanPayments, reserved, cardDebt, hasBillsAlone, leansOnCards } = facts;
  const hasCards = hasCardMovements(facts);
  if (!hasCards && loanPayments === 0 && reserved === 0) return null;
  const known =
    cardDebt > 0 ? 'more was added than came off' : cardDebt < 0 ? 'more came off than was added' : 'the balances are as they were';
  const change = hasBillsAlone ? 'without purchases that your ledger lacks' : known;
  const tone = leansOnCards ? 'watch' : 'good';
  return {
    title: whatChanged(facts, money),
    body:
      reserved === 0
        ? 'Nothing was put aside in Rava Devi.'
        : `${reserved > 0 ? 'Put aside in' : 'Taken out of'} Rava Devi: ${money(Math.abs(reserved))}.`,
    tone,
    metrics: debtMetrics(facts),
    points: hasCards ? [point('Credit card balance change', change, cardDebt, cardDebt > 0 && tone === 'good' ? 'neutral' : tone)] : [],
  };
}

/** The first of what cards, reserve and loans have to tell. */
function whatChanged(facts: MonthFacts, money: Story['money']): string {
  const { cardDebt, reserved, loanPayments } = facts;
  if (cardDebt !== 0) return cardChange(facts, money);
  if (reserved !== 0) return `${money(Math.abs(reserved))} ${reserved > 0 ? 'went into' : 'came out of'} Rava Devi`;
  return hasCardMovements(facts) ? cardChange(facts, money) : `${money(loanPayments)} went to your loans`;
}

function debtMetrics(facts: MonthFacts): ReportMetric[] {
  const { cards, onCreditCards, loanPayments, reserved, moneyOut } = facts;
  const hasCards = hasCardMovements(facts);
  const isAllSpending = cards.bought === onCreditCards;
  const bought = isAllSpending ? `makes ${shareText(cards.bought, moneyOut)} of spending` : 'spread purchases count whole when bought';
  const metrics = [
    hasCards && amount('Credit card spending', cards.bought, bought),
    cards.advanced > 0 && amount('Cash advances', cards.advanced, 'taken out of your cards'),
    cards.returned > 0 && amount('Money back on cards', cards.returned, 'refunds and the like'),
    hasCards && amount('Credit card repayments', cards.repaid, 'paid back to your cards'),
    loanPayments > 0 && amount('Loan payments', loanPayments, 'counted as spending'),
    reserved !== 0 && amount('Moved to Rava Devi', reserved, reserved > 0 ? 'put aside' : 'taken out'),
  ];
  return metrics.filter((metric) => metric !== false);
}

function activity({ facts }: Story): Section | null {
  const { rows } = facts;
  if (rows.length === 0) return null;
  const [card, uses] = mostFrequent(rows.map((row) => row.card ?? ''));
  const payments = rows.filter(({ ledger }) => kindRules[ledger].side === 'spending');
  const [payee, times] = mostFrequent(payments.map(({ name }) => name));
  const largest = payments.toSorted((one, other) => other.amount - one.amount)[0];
  const entries = rows.length === 1 ? '1 entry' : `${rows.length} entries`;
  return {
    title: rows.length > 1 && uses > rows.length / 2 ? `${entries}, most of them on ${card}` : entries,
    body: times > 1 ? `Nobody was paid more often than ${payee}: ${times} times.` : 'Nobody was paid more than once.',
    tone: 'quiet',
    metrics: [
      {
        ...figure('Tracked changes', rows.length, 'neutral', 'number'),
        context: rows.length === 1 ? 'entry in your ledger' : 'entries in your ledger',
      },
    ],
    points: largest ? [point('Largest payment', `${largest.name}, ${largest.date}`, toPence(largest.amount))] : [],
  };
}

/** However they are written: somebody may type "tesco" today, and "Tesco" tomorrow. */
function mostFrequent(names: readonly string[]): [name: string | undefined, count: number] {
  const groups = [...groupBy(names.filter(Boolean), normaliseName).values()];
  const [most = []] = groups.sort((one, other) => other.length - one.length);
  return [most[0], most.length];
}

function nextFocus({ facts, money }: Story): Section {
  const [first, ...others] = nextSteps(facts, money);
  const over = overspent(facts).length;
  return {
    title: first.title,
    body: first.reason,
    tone: over > 0 ? 'watch' : 'neutral',
    metrics:
      facts.budgets.set > 0
        ? [
            {
              ...figure('Budget lines over plan', over, over > 0 ? 'watch' : 'good', 'number'),
              context: `of ${facts.budgets.stats.length}`,
            },
          ]
        : [],
    points: others.slice(0, 2).map(({ title, reason }) => ({ label: title, text: reason, value: null, format: 'number', tone: 'neutral' })),
  };
}
