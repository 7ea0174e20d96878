import type { BudgetPlan } from '#domain/budgets';
import { bucketCategories, type CardLists, type UserConfig } from '#domain/config';
import { addDays, addMonths, firstDayOfMonth, formatIsoDay, lastDayOfPreviousMonth, parseDay, yearOf, type Day } from '#domain/dates';
import { BASELINE, type LedgerEntry } from '#domain/ledger/entry';
import { normaliseName } from '#domain/merchants';
import { toPence, type Pence } from '#domain/money';
import { portfolioWorth, type BrokerageAccount } from '#server/brokerage/portfolio';
import { firstConfig } from '#server/config/config';
import { bindBook } from '#server/ledger/book';
import type { ReserveMovement } from '#server/ledger/engines/reserve';
import type { SubscriptionChoice } from '#server/ledger/engines/subscriptions';
import { financialSummary, type Wealth } from '#server/ledger/engines/summary';
import { instalmentsOf, spreadOf, toLedgerEntry, toStoredEntry } from '#server/ledger/storedEntry';
import type { Loan } from '#server/planning/loans/agreement';
import { demoBuckets, demoBudgets, demoCards, demoFunds, demoIncomeCategories, HOME, purchases, windfalls } from './household';
import { cardRepayments, eventMovements, everydayMovements, manyMovements, standingMovements, type Movement, type Span } from './movements';
import { brokerageMovements, demoAccount, demoLoans, loanPayments, reserveMovements } from './savings';

const DEMO_MONTHS = 26;

/** What stays free to spend after everything that happened. */
const DISPOSABLE: Pence = 648_219;
const FIRST_RESERVE: Pence = 438_000;

/** A household's money as a value: it can be put into a store or asked directly. */
interface DemoData {
  today: Day;
  config: UserConfig;
  cards: CardLists;
  budgets: BudgetPlan;
  funds: readonly { name: string; target: Pence; deposit: Pence; colour: string }[];
  /** Oldest first. Loan payments name their loan by its id in `loans`. */
  movements: readonly Movement[];
  reserve: readonly Omit<ReserveMovement, 'id'>[];
  loans: readonly Loan[];
  account: BrokerageAccount;
  /** What the investments had gained by the end of each month. */
  gains: readonly { day: Day; pence: Pence }[];
  subscriptionChoices: readonly SubscriptionChoice[];
}

export interface DemoOptions {
  seed?: string;
  /** A ledger of so many rows in place of an ordinary household's. */
  rows?: number;
}

/** The same day and options always give the same money. */
export function demoData(today: Day, { seed = 'lumeto', rows }: DemoOptions = {}): DemoData {
  const span: Span = { from: addMonths(firstDayOfMonth(today), 1 - DEMO_MONTHS), to: today, seed };
  const loans = demoLoans(span);
  const regular = [
    ...standingMovements(span),
    ...eventMovements(purchases, 'Spending', span),
    ...eventMovements(windfalls, 'Income', span),
    ...brokerageMovements(span),
    ...loanPayments(loans, span),
  ];
  const regularRows = regular.reduce((count, { instalments = 1 }) => count + instalments, 0);
  const spending = [...regular, ...(rows === undefined ? everydayMovements(span) : manyMovements(span, rows - regularRows))];
  const movements = [...spending, ...cardRepayments(spending, span)].sort((first, second) => first.day - second.day);

  const data: DemoData = {
    today,
    config: demoConfig,
    cards: demoCards,
    budgets: demoPlan(span),
    funds: demoFunds.map((fund) => ({ ...fund, target: toPence(fund.target), deposit: toPence(fund.deposit) })),
    movements: movements.map((movement, index) => stampImported(movement, index, today)),
    reserve: reserveMovements(span, FIRST_RESERVE),
    loans,
    account: demoAccount,
    gains: monthlyGains(span),
    subscriptionChoices: [choice('Audible', addMonths(today, -3)), choice('Disney+', addMonths(lastDayOfPreviousMonth(today), -1))],
  };
  return { ...data, movements: [openingBalance(data), ...data.movements] };
}

/** All rows as the store would hold them, newest first. */
export function demoLedger({ movements }: Pick<DemoData, 'movements'>): LedgerEntry[] {
  let id = 1;
  const rows = movements.flatMap((movement) => {
    const { instalments, bankImport } = movement;
    if (!instalments) return [toLedgerEntry({ id: id++, ...toStoredEntry(movement) }, undefined, bankImport)];
    const spread = spreadOf(movement, instalments, id);
    return instalmentsOf(movement, instalments).map((part, index) =>
      toLedgerEntry({ id: id++, ...toStoredEntry(part), spreadId: spread.id, spreadPart: index + 1 }, spread),
    );
  });
  const dayOf = new Map(rows.map((row) => [row, parseDay(row.date)!]));
  return rows.sort((first, second) => dayOf.get(second)! - dayOf.get(first)! || first.id! - second.id!);
}

export function demoWealth(data: DemoData): Wealth {
  const lastMonth = lastDayOfPreviousMonth(data.today);
  return {
    book: bindBook(demoLedger(data)),
    cards: data.cards,
    formerCredit: [],
    reserve: data.reserve.map((movement, index) => ({ id: index + 1, ...movement })),
    fundsHeld: data.funds.reduce((held, fund) => held + fund.deposit, 0),
    loans: data.loans.map((loan) => ({ loan, payments: data.movements.filter((movement) => movement.loanId === loan.id) })),
    portfolio: portfolioWorth([data.account]),
    lastMonthsGain: data.gains.findLast(({ day }) => day <= lastMonth)?.pence ?? null,
    today: data.today,
  };
}

const demoConfig: UserConfig = {
  ...firstConfig(HOME),
  spendingBuckets: demoBuckets,
  catIncome: demoIncomeCategories,
  catSpending: bucketCategories(demoBuckets),
};

function demoPlan({ from, to }: Span): BudgetPlan {
  const years = Array.from({ length: yearOf(to) - yearOf(from) + 1 }, (_, index) => yearOf(from) + index);
  const budgets = Object.fromEntries(
    demoBudgets.map(({ name, amount, categories }) => [name, { amount, categories: [...categories], onPreview: true }]),
  );
  return Object.fromEntries(years.map((year) => [String(year), budgets]));
}

/** Whatever the years cost, the household ends with the same money to spend. */
function openingBalance(data: DemoData): Movement {
  const withoutIt = toPence(financialSummary(demoWealth(data)).disposable);
  return {
    ledger: 'Income',
    day: data.movements[0].day,
    pence: Math.max(50_000, DISPOSABLE - withoutIt),
    name: BASELINE,
    category: BASELINE,
  };
}

function stampImported(movement: Movement, index: number, today: Day): Movement {
  if (movement.card !== 'Monzo' || movement.day < addDays(today, -30)) return movement;
  const importedAt = `${formatIsoDay(movement.day)}T18:30:00.000Z`;
  return {
    ...movement,
    bankImport: {
      bankImportId: `${movement.day}-0000-4000-8000-${String(index).padStart(12, '0')}`,
      accountLabel: 'Monzo',
      importSource: 'automatic',
      importedAt,
      userSeenAt: movement.day < addDays(today, -1) ? importedAt : null,
    },
  };
}

function monthlyGains({ from, to }: Span): { day: Day; pence: Pence }[] {
  const { value, applied } = portfolioWorth([demoAccount]);
  return Array.from({ length: DEMO_MONTHS }, (_, index) => {
    const [day, wave] = [lastDayOfPreviousMonth(addMonths(from, index + 1)), Math.sin(index * 1.7) * 0.12];
    return {
      day: Math.min(day, to),
      pence: Math.round((value - applied) * ((index + 1) / DEMO_MONTHS + wave * (1 - index / DEMO_MONTHS))),
    };
  });
}

function choice(merchant: string, day: Day): SubscriptionChoice {
  return { merchant: normaliseName(merchant), region: HOME, choice: 'cancel', day };
}
