import type { BudgetPlan, YearBudgets } from '#domain/budgets';
import { isRecord } from '#domain/json';
import { isSame, mergeChange } from '#domain/merge';
import { fromPence, toPence } from '#domain/money';
import type { Field } from '#server/core/context';
import type { Store } from '#server/core/database';
import { readDocument, writeDocument } from '#server/core/documents';
import { isTextList, textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';

const PERIODS_KEY = '__display_periods';
const PERIODS = ['daily', 'weekly', 'monthly'];

export const budgets: Field = {
  name: 'budgets',
  migrations: [],
  routes(routes, { store }) {
    routes.read('GET /api/budgets', ({ user }) => ({ budgets: readBudgets(store, user.id) }));

    routes.write('POST /insert/budget', ({ user, body }, raise) => {
      writeBudgets(store, user.id, body.budgets, body.before);
      raise('budgets');
    });

    routes.write('POST /insert/budget/edit', ({ user, body }, raise) => {
      const plan = editBudget(readBudgets(store, user.id), body);
      writeDocument(store, user.id, 'budgets', plan);
      raise('budgets');
      return { budgets: plan };
    });
  },
};

function readBudgets(store: Store, userId: number): BudgetPlan {
  return (readDocument(store, userId, 'budgets') as BudgetPlan | undefined) ?? {};
}

/** Replaces the plan, or changes in it what differs from `known`. */
export function writeBudgets(store: Store, userId: number, plan: unknown, known?: unknown): void {
  const sent = parsePlan(plan);
  writeDocument(store, userId, 'budgets', known === undefined ? sent : mergePlan(parsePlan(known), sent, readBudgets(store, userId)));
}

/** A year that is new to a plan began as a copy of the one before it: only what differs from that was changed. */
function mergePlan(known: BudgetPlan, sent: BudgetPlan, present: BudgetPlan): BudgetPlan {
  const withYears = (plan: BudgetPlan, years: string[]): BudgetPlan => ({
    ...Object.fromEntries(years.map((year) => [year, budgetsOf(plan, Number(year))])),
    ...plan,
  });
  const years = Object.keys(sent).filter(isYear);
  const before = withYears(known, years);
  const changedYears = years.filter((year) => !isSame(before[year], sent[year]));
  return mergeChange(before, sent, withYears(present, changedYears)) as BudgetPlan;
}

/** A year nobody planned yet carries on with the budgets of the latest year before it. */
function budgetsOf(plan: BudgetPlan, year: number): YearBudgets {
  const latest = Object.keys(plan)
    .filter((key) => isYear(key) && Number(key) <= year)
    .sort()
    .at(-1);
  return latest === undefined ? {} : (plan[latest] as YearBudgets);
}

function parsePlan(value: unknown): BudgetPlan {
  if (!isRecord(value)) throw new Refusal('The budgets could not be read.');
  return Object.fromEntries(
    Object.entries(value).map(([key, entry]) => {
      if (!isRecord(entry) || (key !== PERIODS_KEY && !isYear(key))) throw new Refusal('The budgets could not be read.');
      return [key, key === PERIODS_KEY ? parsePeriods(entry) : parseYear(entry)];
    }),
  );
}

function parseYear(value: Record<string, unknown>): YearBudgets {
  return Object.fromEntries(
    Object.entries(value).map(([name, budget]) => {
      if (!isRecord(budget) || !isTextList(budget.categories)) throw new Refusal(`The budget ${name} could not be read.`);
      return [name, { amount: parseAmount(budget.amount), categories: budget.categories, onPreview: budget.onPreview === true }];
    }),
  );
}

function parsePeriods(value: Record<string, unknown>): Record<string, string> {
  return Object.fromEntries(Object.entries(value).filter(([, period]) => PERIODS.includes(textOf(period)))) as Record<string, string>;
}

function editBudget(plan: BudgetPlan, body: Record<string, unknown>): BudgetPlan {
  const year = String(body.year);
  const originalName = textOf(body.originalName);
  const name = textOf(body.name).trim();
  const current = isYear(year) ? budgetsOf(plan, Number(year)) : {};
  if (!Object.hasOwn(current, originalName)) throw new Refusal('This budget no longer exists.');
  if (!/^[A-Za-z]+( [A-Za-z]+)*$/.test(name)) throw new Refusal('Use letters and single spaces in the name of a budget.');
  if (Object.keys(current).some((other) => other !== originalName && other.toLowerCase() === name.toLowerCase()))
    throw new Refusal('A budget with this name already exists in this year.');
  const amount = parseAmount(body.amount);
  const periods = plan[PERIODS_KEY];
  const edited = Object.entries(current).map(([key, budget]) => (key === originalName ? [name, { ...budget, amount }] : [key, budget]));
  return {
    ...plan,
    [year]: Object.fromEntries(edited),
    ...(periods && {
      [PERIODS_KEY]: Object.fromEntries(Object.entries(periods).map(([key, period]) => [key === originalName ? name : key, period])),
    }),
  };
}

function parseAmount(value: unknown): number {
  const pence = typeof value === 'number' ? toPence(value) : 0;
  if (!(pence > 0 && Number.isSafeInteger(pence))) throw new Refusal('Enter a budget amount greater than zero.');
  return fromPence(pence);
}

function isYear(key: string): boolean {
  return /^[1-9]\d{3}$/.test(key);
}
