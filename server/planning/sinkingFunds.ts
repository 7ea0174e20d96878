import { isRecord } from '#domain/json';
import { fromPence, toPence, type Pence } from '#domain/money';
import type { SinkingFundsReply } from '#domain/sinkingFunds';
import { recordActivity } from '#server/activity/activityLog';
import type { Raise } from '#server/core/changes';
import type { Field, ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import type { Fields } from '#server/core/routes';
import { fundUse, renameFund } from '#server/ledger/fundUse';

const LONGEST_NAME = 100;
const HIGHEST_PENCE = 1_000_000_000_000;

export interface Fund {
  id: number;
  name: string;
  target: Pence;
  /** What is put aside so far. */
  deposit: Pence;
  colour: string;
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
  ],
  routes(routes, context) {
    routes.read('/api/sinking-funds', ({ user }) => ({ sinkingFunds: fundSet(context.store, user.id) }));

    routes.write('/insert/sinkingFund', ({ user, body }, raise) => {
      replaceFunds(context, user.id, body.funds);
      raise('sinkingFunds');
    });

    routes.write('/insert/sinkingFund/edit', ({ user, body }, raise) => {
      editFund(context, user.id, body, raise);
      return { sinkingFunds: fundSet(context.store, user.id) };
    });
  },
};

/** In the order they were made, which is the order they are shown in. */
function readFunds(store: Store, userId: number): Fund[] {
  return store.prepare('SELECT id, name, target, deposit, colour FROM sinking_funds WHERE user_id = ? ORDER BY id').all(userId) as Fund[];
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

export function addFund(store: Store, userId: number, fund: Omit<Fund, 'id'>): void {
  store
    .prepare('INSERT INTO sinking_funds (user_id, name, name_key, target, deposit, colour) VALUES (?, ?, ?, ?, ?, ?)')
    .run(userId, fund.name, keyOf(fund.name), fund.target, fund.deposit, fund.colour);
}

function fundSet(store: Store, userId: number): SinkingFundsReply['sinkingFunds'] {
  const funds = readFunds(store, userId);
  const byName = <Value>(value: (fund: Fund) => Value): Record<string, Value> =>
    Object.fromEntries(funds.map((fund) => [fund.name, value(fund)]));
  return {
    GOALS: byName((fund) => fromPence(fund.target)),
    DEPOSITS: byName((fund) => fromPence(fund.deposit)),
    COLOUR: byName((fund) => fund.colour),
    STATS: Object.fromEntries(fundUse(store, userId)),
    TOTAL_DEPOSITS: fromPence(fundsHeld(store, userId)),
  };
}

/** Clients send the whole set after each change; what differs from the stored one is the change. */
function replaceFunds(context: ServerContext, userId: number, value: unknown): void {
  const { store } = context;
  const sent = parseFunds(value);
  const stored = readFunds(store, userId);
  const uses = fundUse(store, userId);
  for (const fund of stored) {
    if (sent.has(fund.name)) continue;
    if (uses.has(fund.name)) throw new Refusal(`${fund.name} paid for transactions in your ledger, so it can't be deleted.`);
    store.prepare('DELETE FROM sinking_funds WHERE id = ?').run(fund.id);
    record(context, userId, 'deleted', 'Deleted', fund.name, fund.deposit);
  }
  for (const [name, { target, deposit, colour }] of sent) {
    const before = stored.find((fund) => fund.name === name);
    if (!before) {
      addFund(store, userId, { name, target, deposit, colour });
      record(context, userId, 'created', 'Added', name, target);
      continue;
    }
    store.prepare('UPDATE sinking_funds SET target = ?, deposit = ?, colour = ? WHERE id = ?').run(target, deposit, colour, before.id);
    const moved = deposit - before.deposit;
    if (moved > 0) record(context, userId, 'funded', 'Funded', name, moved);
    if (moved < 0) record(context, userId, 'taken', 'Took from', name, -moved);
  }
}

function parseFunds(value: unknown): Map<string, Omit<Fund, 'id' | 'name'>> {
  if (!isRecord(value) || !isRecord(value.GOALS)) throw new Refusal('The sinking funds could not be read.');
  const { GOALS, DEPOSITS, COLOUR } = value;
  const [deposits, colours] = [isRecord(DEPOSITS) ? DEPOSITS : {}, isRecord(COLOUR) ? COLOUR : {}];
  const funds = new Map<string, Omit<Fund, 'id' | 'name'>>();
  const keys = new Set<string>();
  for (const [name, target] of Object.entries(GOALS)) {
    checkName(name);
    if (keys.has(keyOf(name))) throw new Refusal('A sinking fund with this name already exists.');
    keys.add(keyOf(name));
    funds.set(name, {
      target: parseAmount(target),
      deposit: Object.hasOwn(deposits, name) ? parseAmount(deposits[name]) : 0,
      colour: parseColour(colours[name]),
    });
  }
  return funds;
}

function editFund(context: ServerContext, userId: number, body: Fields, raise: Raise): void {
  const { store } = context;
  const [name, originalName] = [textOf(body.name), textOf(body.originalName)];
  const funds = readFunds(store, userId);
  const fund = funds.find((each) => each.name === originalName);
  if (!fund) throw new Refusal('This sinking fund no longer exists.');
  checkName(name);
  if (funds.some((each) => each !== fund && keyOf(each.name) === keyOf(name)))
    throw new Refusal('A sinking fund with this name already exists.');
  const target = parseAmount(body.target);
  if (target === 0) throw new Refusal('Enter a target amount greater than zero.');
  store
    .prepare('UPDATE sinking_funds SET name = ?, name_key = ?, target = ?, colour = ? WHERE id = ?')
    .run(name, keyOf(name), target, parseColour(body.colour), fund.id);
  raise('sinkingFunds');
  if (name !== fund.name) {
    renameFund(store, userId, fund.name, name);
    raise('transactions');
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

function record(context: ServerContext, userId: number, operation: Operation, verb: string, name: string, amount: Pence): void {
  const title = `${verb} sinking fund: ${name}`;
  recordActivity(context, userId, { title, summary: 'Sinking Fund', amount, entityType: 'sinking_fund', operation });
}

function checkName(name: string): void {
  // Control characters would make a name that can't be told from another.
  // oxlint-disable-next-line no-control-regex
  if (name === '' || name !== name.trim() || name.length > LONGEST_NAME || /[\u0000-\u001f\u007f]/.test(name))
    throw new Refusal('Enter a safe sinking fund name.');
}

function parseAmount(value: unknown): Pence {
  const pence = typeof value === 'number' ? toPence(value) : NaN;
  if (!(pence >= 0 && pence <= HIGHEST_PENCE)) throw new Refusal('Enter an amount of zero or more.');
  return pence;
}

function parseColour(value: unknown): string {
  if (!/^#[0-9a-f]{6}$/i.test(textOf(value))) throw new Refusal('Choose a valid hex colour.');
  return textOf(value).toLowerCase();
}

function keyOf(name: string): string {
  return name.replace(/\s+/g, ' ').toLowerCase();
}
