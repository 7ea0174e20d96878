import {
  budgetsOf,
  DISPLAY_PERIODS,
  isBudgetName,
  isPlanYear,
  keepFollowingYears,
  PERIODS_KEY,
  type BudgetPlan,
  type YearBudgets,
} from '#domain/budgets';
import { dayOf, monthOf, yearOf, type Day } from '#domain/dates';
import { isRecord } from '#domain/json';
import { ALL_MONTHS, ALL_YEARS } from '#domain/ledger/query';
import { isSame, mergeChange, mergeRecords } from '#domain/merge';
import { fromPence, toPence } from '#domain/money';
import { readConfig } from '#server/config/config';
import type { Field, ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { readDocument, writeDocument } from '#server/core/documents';
import type { Incoming } from '#server/core/exchange';
import { currencySignOf, isTextList, textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { goneElsewhere, takeOver } from '#server/core/takeOver';
import { ledgerBook } from '#server/ledger/book';
import { readSubscriptionChoices } from '#server/ledger/subscriptionChoices';
import { budgetInsights } from './budgetEngine/insights';
import type { BudgetData, BudgetQuery } from './budgetEngine/scope';

export const budgets: Field = {
  name: 'budgets',
  migrations: [],
  routes(routes, context) {
    const { store, now } = context;
    routes.read('GET /api/budgets', ({ user }) => ({ budgets: readBudgets(store, user.id) }));

    routes.write('POST /insert/budget', ({ user, body }, raise) => {
      writeBudgets(store, user.id, body.budgets, { known: body.before, today: dayOf(now()) });
      raise('budgets');
    });

    routes.write('POST /insert/budget/edit', ({ user, body }, raise) => {
      const present = readBudgets(store, user.id);
      const plan = keepFollowingYears(present, editBudget(present, body), yearOf(dayOf(now())));
      writeDocument(store, user.id, 'budgets', plan);
      raise('budgets');
      return { budgets: plan };
    });

    routes.read('GET /insights', ({ user, query }) => {
      const data = readBudgetData(context, user.id);
      return { processed: budgetInsights(data, readQuery(query, data)) };
    });
  },
};

/** What the budget engine works on, as the user's data stand now. */
export function readBudgetData({ store, now }: ServerContext, userId: number): BudgetData {
  const { fixed, irregular } = readConfig(store, userId).spendingBuckets ?? {};
  return {
    book: ledgerBook(store, userId),
    plan: readBudgets(store, userId),
    today: dayOf(now()),
    fixed,
    irregular,
    subscriptionChoices: readSubscriptionChoices(store, userId),
  };
}

/** What is missing or unreadable asks for the running month or year. */
function readQuery(query: Incoming<'GET /insights'>['query'], { today }: BudgetData): BudgetQuery {
  const chosen = (name: 'months' | 'years', now: number, isKnown: (choice: number) => boolean): number[] => {
    const choices = (query.get(name) ?? '').split(',').filter(Boolean).map(Number).filter(isKnown);
    return choices.length > 0 ? choices : [now];
  };
  const years = chosen('years', yearOf(today), (year) => year === ALL_YEARS || isPlanYear(String(year)));
  return {
    months: chosen('months', monthOf(today), (month) => month === ALL_MONTHS || (Number.isInteger(month) && month >= 1 && month <= 12)),
    years: query.get('allYears') === 'true' ? [ALL_YEARS] : years,
    currency: currencySignOf(query.get('currency')),
  };
}

function readBudgets(store: Store, userId: number): BudgetPlan {
  return (readDocument(store, userId, 'budgets') as BudgetPlan | undefined) ?? {};
}

/** Replaces the plan, or changes in it what differs from the one that the client knew. */
export function writeBudgets(store: Store, userId: number, plan: unknown, client?: { known: unknown; today: Day }): void {
  const sent = parsePlan(plan);
  if (client?.known === undefined) return writeDocument(store, userId, 'budgets', sent);
  const present = readBudgets(store, userId);
  const merged = mergePlan(parsePlan(client.known), sent, present);
  writeDocument(store, userId, 'budgets', keepFollowingYears(present, merged, yearOf(client.today)));
}

/** A year that is new to a plan began as a copy of the one before it: only what differs from that was changed. */
function mergePlan(known: BudgetPlan, sent: BudgetPlan, present: BudgetPlan): BudgetPlan {
  const withYears = (plan: BudgetPlan, years: string[]): BudgetPlan => ({
    ...Object.fromEntries(years.map((year) => [year, budgetsOf(plan, Number(year))])),
    ...plan,
  });
  const years = Object.keys(sent).filter(isPlanYear);
  const before = withYears(known, years);
  const changedYears = years.filter((year) => !isSame(before[year], sent[year]));
  return mergeRecords<Record<string, unknown>>(before, sent, withYears(present, changedYears), (was, wanted, now) =>
    wanted && now ? takeOver(was ?? {}, wanted, now) : mergeChange(was, wanted, now),
  ) as BudgetPlan;
}

function parsePlan(value: unknown): BudgetPlan {
  if (!isRecord(value)) throw new Refusal('The budgets could not be read.');
  return Object.fromEntries(
    Object.entries(value).map(([key, entry]) => {
      if (!isRecord(entry) || (key !== PERIODS_KEY && !isPlanYear(key))) throw new Refusal('The budgets could not be read.');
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
  return Object.fromEntries(
    Object.entries(value).filter(([, period]) => (DISPLAY_PERIODS as readonly unknown[]).includes(period)),
  ) as Record<string, string>;
}

/** Changes the amount of a budget, and its name, which whole plans can't say: there it would be another budget. */
function editBudget(plan: BudgetPlan, body: Record<string, unknown>): BudgetPlan {
  const year = isPlanYear(String(body.year)) ? Number(body.year) : 0;
  const originalName = textOf(body.originalName);
  const name = textOf(body.name).trim();
  const current = budgetsOf(plan, year);
  if (!Object.hasOwn(current, originalName)) throw goneElsewhere(originalName);
  const known = body.before === undefined ? undefined : budgetsOf(parsePlan(body.before), year)[originalName];
  const amount = mergeChange(known?.amount, parseAmount(body.amount), current[originalName].amount);
  if (!isBudgetName(name)) throw new Refusal('Use letters and single spaces in the name of a budget.');
  if (Object.keys(current).some((other) => other !== originalName && other.toLowerCase() === name.toLowerCase()))
    throw new Refusal('A budget with this name already exists in this year.');
  const rename = <Value>(entries: Record<string, Value>): Record<string, Value> =>
    Object.fromEntries(Object.entries(entries).map(([key, value]) => [key === originalName ? name : key, value]));
  const edited = { ...current, [originalName]: { ...current[originalName], amount } };
  const periods = plan[PERIODS_KEY] as Record<string, string> | undefined;
  return { ...plan, [year]: rename(edited), ...(periods && { [PERIODS_KEY]: rename(periods) }) };
}

function parseAmount(value: unknown): number {
  const pence = typeof value === 'number' ? toPence(value) : 0;
  if (!(pence > 0 && Number.isSafeInteger(pence))) throw new Refusal('Enter a budget amount greater than zero.');
  return fromPence(pence);
}
