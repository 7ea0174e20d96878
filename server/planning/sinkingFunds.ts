import { dayOf, type Day } from '#domain/dates';
import { SINKING_FUND } from '#domain/ledger/filters';
import { mergeChange } from '#domain/merge';
import { fromPence, type Pence } from '#domain/money';
import { fundKey, type SinkingFundsReply } from '#domain/sinkingFunds';
import { recordActivity } from '#server/activity/activityLog';
import { renameFundInRules } from '#server/bankPayments/payeeRules';
import type { Raise } from '#server/core/changes';
import type { Field, ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { goneElsewhere } from '#server/core/takeOver';
import { renameFilter } from '#server/ledger/filterPresets';
import { fundUse, renameFund } from '#server/ledger/fundUse';
import { checkName, checkNames, mergeFunds, parseAmount, parseColour, parseFunds, underNewNames, type FundChoice } from './fundSets';

interface Fund extends FundChoice {
  id: number;
  name: string;
}

export const sinkingFunds: Field = {
  name: 'sinkingFunds',
  migrations: [
    {
      name: 'sinking-funds-1',
      sql: `CREATE TABLE sinking_funds (
              id INTEGER PRIMARY KEY,
              user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
              name TEXT NOT NULL,
              name_key TEXT NOT NULL,
              target INTEGER NOT NULL,
              deposit INTEGER NOT NULL CHECK (deposit >= 0),
              colour TEXT NOT NULL,
              UNIQUE (user_id, name_key)
            ) STRICT;`,
    },
    { name: 'sinking-funds-2', sql: 'ALTER TABLE sinking_funds ADD COLUMN earlier_name TEXT;' },
    { name: 'sinking-funds-3', sql: 'ALTER TABLE sinking_funds DROP COLUMN earlier_name;' },
    {
      name: 'sinking-funds-4-names',
      // Each name ever given, and the fund that had it last.
      sql: `CREATE TABLE fund_names (
              user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
              name TEXT NOT NULL,
              fund_id INTEGER NOT NULL REFERENCES sinking_funds ON DELETE CASCADE,
              PRIMARY KEY (user_id, name)
            ) STRICT, WITHOUT ROWID;
            INSERT INTO fund_names SELECT user_id, name, id FROM sinking_funds;`,
    },
  ],
  routes(routes, context) {
    routes.read('GET /api/sinking-funds', ({ user }) => ({ sinkingFunds: fundSet(context.store, user.id) }));

    routes.write('POST /insert/sinkingFund', ({ user, body }, raise) => {
      saveFunds(context, user.id, body.funds, body.before);
      raise('sinkingFunds');
    });

    routes.write('POST /insert/sinkingFund/edit', ({ user, body }, raise) => {
      editFund(context, user.id, body, raise);
      return { sinkingFunds: fundSet(context.store, user.id) };
    });
  },
};

/** In the order they were made, which is the order they are shown in. */
function readFunds(store: Store, userId: number): Fund[] {
  return store.prepare('SELECT id, name, target, deposit, colour FROM sinking_funds WHERE user_id = ? ORDER BY id').all(userId) as Fund[];
}

/** What a fund is called now: a device that hasn't heard of the new name yet still means that fund. */
export function presentFundName<Name extends string | null>(store: Store, userId: number, name: Name): Name | string {
  const sql =
    'SELECT funds.name FROM fund_names JOIN sinking_funds funds ON funds.id = fund_id WHERE fund_names.user_id = ? AND fund_names.name = ?';
  return (store.prepare(sql).pluck().get(userId, name) as string | undefined) ?? name;
}

function noteName(store: Store, userId: number, name: string, fundId: number | bigint): void {
  store.prepare('INSERT OR REPLACE INTO fund_names (user_id, name, fund_id) VALUES (?, ?, ?)').run(userId, name, fundId);
}

export function fundsHeld(store: Store, userId: number): Pence {
  return store.prepare('SELECT ifnull(sum(deposit), 0) FROM sinking_funds WHERE user_id = ?').pluck().get(userId) as Pence;
}

/** Puts money into a fund, or takes it out when negative. The caller raises `sinkingFunds`. */
export function changeFundDeposit(store: Store, userId: number, name: string, change: Pence): void {
  const fund = readFunds(store, userId).find((each) => each.name === name);
  if (!fund) throw new Refusal(`There is no sinking fund named ${name}.`);
  if (fund.deposit + change < 0) throw new Refusal(`${name} does not hold that much. Choose another fund or a smaller amount.`);
  store.prepare('UPDATE sinking_funds SET deposit = deposit + ? WHERE id = ?').run(change, fund.id);
}

export interface FundMovement {
  day: Day;
  pence: Pence;
}

/** What the user put into funds, and took back. What funds paid for stands in the ledger. */
export function fundMovements(store: Store, userId: number): FundMovement[] {
  const rows = store
    .prepare(
      `SELECT at, day, iif(operation = 'funded', amount, -amount) AS pence FROM activity
       WHERE user_id = ? AND entity_type = 'sinking_fund' AND operation IN ('funded', 'taken', 'deleted') AND amount > 0`,
    )
    .all(userId) as { at: string; day: Day | null; pence: Pence }[];
  return rows.map(({ at, day, pence }) => ({ day: day ?? dayOf(new Date(at)), pence }));
}

export function addFund(store: Store, userId: number, fund: Omit<Fund, 'id'>): void {
  const { lastInsertRowid } = store
    .prepare('INSERT INTO sinking_funds (user_id, name, name_key, target, deposit, colour) VALUES (?, ?, ?, ?, ?, ?)')
    .run(userId, fund.name, fundKey(fund.name), fund.target, fund.deposit, fund.colour);
  noteName(store, userId, fund.name, lastInsertRowid);
}

function fundSet(store: Store, userId: number): SinkingFundsReply['sinkingFunds'] {
  const funds = readFunds(store, userId);
  const byName = <Value>(value: (fund: Fund) => Value): Record<string, Value> =>
    Object.fromEntries(funds.map((fund) => [fund.name, value(fund)]));
  return {
    NAMES: funds.map(({ name }) => name),
    GOALS: byName((fund) => fromPence(fund.target)),
    DEPOSITS: byName((fund) => fromPence(fund.deposit)),
    COLOUR: byName((fund) => fund.colour),
    STATS: Object.fromEntries(fundUse(store, userId)),
    TOTAL_DEPOSITS: fromPence(fundsHeld(store, userId)),
  };
}

/** Clients send the whole set after each change; what differs from the one they knew, or else from the stored one, is the change. */
function saveFunds(context: ServerContext, userId: number, value: unknown, known?: unknown): void {
  const { store } = context;
  const stored = readFunds(store, userId);
  const present = Object.fromEntries(stored.map(({ name, target, deposit, colour }) => [name, { target, deposit, colour }]));
  const nameNow = (name: string) => presentFundName(store, userId, name);
  const funds =
    known === undefined ? parseFunds(value) : mergeFunds(...underNewNames(parseFunds(known), parseFunds(value), nameNow), present);
  checkNames(Object.keys(funds));
  const uses = fundUse(store, userId);
  for (const fund of stored) {
    if (Object.hasOwn(funds, fund.name)) continue;
    if (uses.has(fund.name)) throw new Refusal(`${fund.name} paid for transactions in your ledger, so it can’t be deleted.`);
    store.prepare('DELETE FROM sinking_funds WHERE id = ?').run(fund.id);
    record(context, userId, 'deleted', 'Deleted', fund.name, fund.deposit);
  }
  for (const [name, { target, deposit, colour }] of Object.entries(funds)) {
    const before = stored.find((fund) => fund.name === name);
    if (!before) {
      addFund(store, userId, { name, target, deposit, colour });
      record(context, userId, 'created', 'Added', name, deposit || null);
      continue;
    }
    store.prepare('UPDATE sinking_funds SET target = ?, deposit = ?, colour = ? WHERE id = ?').run(target, deposit, colour, before.id);
    const moved = deposit - before.deposit;
    if (moved > 0) record(context, userId, 'funded', 'Funded', name, moved);
    if (moved < 0) record(context, userId, 'taken', 'Took from', name, -moved);
  }
}

/** Changes a fund's target, its colour, and its name, which whole sets can't say: there it would be another fund. */
function editFund(context: ServerContext, userId: number, body: Record<string, unknown>, raise: Raise): void {
  const { store } = context;
  const [name, originalName] = [textOf(body.name), textOf(body.originalName)];
  const funds = readFunds(store, userId);
  const fund = funds.find((each) => each.name === originalName);
  if (!fund) throw goneElsewhere(originalName);
  const known = body.before === undefined ? undefined : parseFunds(body.before)[originalName];
  const target = mergeChange(known?.target, parseAmount(body.target), fund.target);
  const colour = mergeChange(known?.colour, parseColour(body.colour), fund.colour);
  if (target === 0) throw new Refusal('Enter a target amount greater than zero.');
  checkName(name);
  checkNames(funds.map((each) => (each === fund ? name : each.name)));
  store
    .prepare('UPDATE sinking_funds SET name = ?, name_key = ?, target = ?, colour = ? WHERE id = ?')
    .run(name, fundKey(name), target, colour, fund.id);
  raise('sinkingFunds');
  if (name !== fund.name) {
    noteName(store, userId, name, fund.id);
    renameFund(store, userId, fund.name, name);
    raise('transactions');
    if (renameFilter(store, userId, SINKING_FUND + fund.name, SINKING_FUND + name)) raise('filterPresets');
    if (renameFundInRules(store, userId, fund.name, name)) raise('bankSync');
  }
  recordActivity(context, userId, {
    title: `Edited sinking fund: ${name}`,
    summary: 'Sinking Fund',
    amount: target,
    entityType: 'sinking_fund',
    operation: 'target_updated',
    metadata: { beforeTarget: fromPence(fund.target), afterTarget: fromPence(target) },
  });
}

type Operation = 'created' | 'deleted' | 'funded' | 'taken';

function record(context: ServerContext, userId: number, operation: Operation, verb: string, name: string, amount: Pence | null): void {
  const title = `${verb} sinking fund: ${name}`;
  recordActivity(context, userId, { title, summary: 'Sinking Fund', amount, entityType: 'sinking_fund', operation });
}
