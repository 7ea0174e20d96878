import { randomUUID } from 'node:crypto';
import { addDays, type Day } from '#domain/dates';
import { sumOf, type Pence } from '#domain/money';
import type { Migration, Store } from '#server/core/database';
import type { BrokerageActivity } from './aggregator';
import { exchangeRate } from './exchangeRates';
import { chooseLater, ROUNDING } from './settledDay';

/**
 * `history` was there when the account was linked. `open` waits for the user's review; money that moved between the
 * main account and the brokerage needs none: it is `settled`, or `waiting` until the amount paid in is confirmed.
 */
type ActivityState = 'history' | 'open' | 'waiting' | 'settled';

export const activityMigrations: Migration[] = [
  {
    name: 'brokerage-activities-1',
    sql: `ALTER TABLE brokerage_accounts ADD COLUMN source_id TEXT;
          -- What the holdings cost and the cash beside them, as the brokerage counts them.
          ALTER TABLE brokerage_accounts ADD COLUMN reported_pence INTEGER;
          CREATE TABLE brokerage_activities (
            id TEXT PRIMARY KEY,
            user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
            account_id TEXT NOT NULL REFERENCES brokerage_accounts ON DELETE CASCADE,
            source_id TEXT NOT NULL,
            -- Those of the brokerage, and 'correction' for a change that none of them explains.
            type TEXT NOT NULL,
            day INTEGER NOT NULL,
            -- In the brokerage's currency.
            pence INTEGER NOT NULL,
            currency TEXT NOT NULL,
            symbol TEXT NOT NULL,
            state TEXT NOT NULL CHECK (state IN ('history', 'open', 'waiting', 'settled')),
            -- What the user made of it: 'income', 'expense' or 'transfer'.
            kind TEXT,
            category TEXT NOT NULL DEFAULT '',
            entry_id INTEGER REFERENCES ledger_entries ON DELETE SET NULL,
            UNIQUE (account_id, source_id)
          ) STRICT;
          CREATE INDEX brokerage_activities_by_state ON brokerage_activities (user_id, state, day);
          CREATE INDEX brokerage_activities_by_entry ON brokerage_activities (entry_id) WHERE entry_id IS NOT NULL;`,
  },
  {
    name: 'brokerage-activities-2',
    sql: `-- The day on which it was settled what has been paid in.
          ALTER TABLE brokerage_accounts ADD COLUMN settled_on INTEGER NOT NULL DEFAULT 0;
          -- The figures of that day, and what has been told of since.
          ALTER TABLE brokerage_accounts ADD COLUMN explained_pence INTEGER;`,
  },
  {
    name: 'brokerage-activities-3',
    sql: `-- Rows about accounts that aren't linked any more are the user's own.
          UPDATE ledger_entries SET brokerage = NULL
          WHERE brokerage IS NOT NULL AND brokerage ->> 'id' NOT IN (SELECT id FROM brokerage_activities);`,
  },
  {
    name: 'brokerage-activities-4',
    sql: `-- What was paid in is known from the brokerage's history, and not from the user.
          ALTER TABLE brokerage_accounts ADD COLUMN is_verified INTEGER NOT NULL DEFAULT 0;
          UPDATE brokerage_accounts SET is_verified = 1
          WHERE applied_pence = cash_pence + (SELECT ifnull(sum(cost_pence), 0) FROM holdings WHERE account_id = brokerage_accounts.id);`,
  },
  {
    name: 'brokerage-activities-5',
    sql: `-- The day that the figures on show are from.
          ALTER TABLE brokerage_accounts ADD COLUMN read_on INTEGER NOT NULL DEFAULT 0;`,
  },
  {
    name: 'brokerage-activities-6',
    sql: `-- When the opening balance was counted, if the account was linked after that.
          ALTER TABLE brokerage_accounts ADD COLUMN opening_day INTEGER;`,
  },
];

const CANCELLED_WITHIN_DAYS = 30;

interface KnownAccount {
  userId: number;
  accountId: string;
  currency: string;
}

interface StoredActivity {
  id: string;
  sourceId: string;
  type: BrokerageActivity['type'] | 'correction';
  day: Day;
  pence: Pence;
  currency: string;
  state: ActivityState;
  kind: string | null;
}

/** Keeps an account's whole history as what was there before. */
export function keepHistory(store: Store, account: KnownAccount, activities: readonly BrokerageActivity[]): void {
  for (const activity of activities) add(store, account, activity, 'history');
}

interface Settlement {
  settledOn: Day;
  isConfirmed: boolean;
  /** By how much the account has grown since, beyond what has been told of. */
  grown: Pence;
}

interface News {
  /** What has moved between the main account and the brokerage, by day. */
  moved: { day: Day; pence: Pence }[];
  /** By how much all that is new has changed the account. */
  explained: Pence;
  isNew: boolean;
  /** Nobody tells what they have cost: what was paid in has to be confirmed anew. */
  haveSharesMoved: boolean;
}

/**
 * Keeps what a brokerage tells for the first time, or otherwise than before. It may tell of it days after the account
 * has changed: what happened before it was settled what had been paid in is part of that amount.
 */
export function keepActivities(
  store: Store,
  account: KnownAccount,
  told: readonly BrokerageActivity[],
  settlement: Settlement,
  today: Day,
): News {
  const { pairs, missing } = recognise(store, account, told);
  pairs.push(...findCancelled(store, account, missing, settlement, today));
  const corrections = pairs.flatMap(([activity, before]) => (before ? correct(store, account, activity, before, settlement, today) : []));
  const corrected = sumOf(corrections.map(({ by }) => by));
  const added = pairs.flatMap(([activity, before]) => (before ? [] : [activity]));
  const fresh = keepAdded(store, account, added, { ...settlement, grown: settlement.grown - corrected }, today);
  const worthOfFresh = fresh.map((activity) => ({ ...activity, pence: worthOf(store, account, activity) }));
  return {
    moved: [...corrections.flatMap(({ moved }) => moved), ...(settlement.isConfirmed ? worthOfFresh.filter(isTransfer) : [])],
    explained: corrected + sumOf(worthOfFresh.map(({ pence }) => pence)),
    isNew: corrections.length > 0 || fresh.length > 0,
    haveSharesMoved: fresh.some(({ type }) => type === 'shares'),
  };
}

interface Correction {
  by: Pence;
  moved: News['moved'];
}

/** Keeps another sum, day or id of what is known; answers whatever changes money. */
function correct(
  store: Store,
  account: KnownAccount,
  activity: BrokerageActivity,
  before: StoredActivity,
  { isConfirmed }: Settlement,
  today: Day,
): Correction[] {
  const isSame = activity.type === before.type && activity.pence === before.pence;
  if (isSame && activity.day === before.day && activity.id === before.sourceId) return [];
  const isKept = isSame || before.state === 'history' || before.kind !== null;
  const state = isKept ? before.state : stateOf(activity, isConfirmed);
  store
    .prepare('UPDATE brokerage_activities SET source_id = ?, type = ?, day = ?, pence = ?, state = ? WHERE id = ?')
    .run(activity.id, activity.type, activity.day, activity.pence, state, before.id);
  // With another sum it is news, and the newest rows are looked at: another payment may have that one.
  if (!isSame)
    store.prepare('UPDATE brokerage_activities SET rowid = 1 + (SELECT max(rowid) FROM brokerage_activities) WHERE id = ?').run(before.id);
  if (isSame || before.state === 'history') return [];
  const [worth, earlier] = [worthOf(store, account, activity), worthOf(store, account, before)];
  const by = worth - earlier;
  if (before.kind !== null) {
    // The ledger has a row about it already, which is the user's.
    add(store, account, correctionOf(today, by), 'open');
    return [{ by, moved: [] }];
  }
  const takenBack = before.state === 'settled' ? [{ day: before.day, pence: -earlier }] : [];
  return [{ by, moved: state === 'settled' ? [...takenBack, { day: activity.day, pence: worth }] : takenBack }];
}

/** Answers what has happened since it was settled what had been paid in. The rest is part of that amount. */
function keepAdded(
  store: Store,
  account: KnownAccount,
  added: readonly BrokerageActivity[],
  { settledOn, isConfirmed, grown }: Settlement,
  today: Day,
): readonly BrokerageActivity[] {
  const worth = (activity: BrokerageActivity) => worthOf(store, account, activity);
  const after = added.filter(({ day }) => day > settledOn);
  const ofThoseDays = added.filter(({ day }) => day === settledOn || day === addDays(settledOn, -1));
  const later = chooseLater(ofThoseDays, worth, grown - sumOf(after.map(worth)), today);
  const fresh = [...after, ...(later ?? [])];
  for (const activity of added) {
    // It is told again at the next reading.
    if (later === null && ofThoseDays.includes(activity)) continue;
    add(store, account, activity, fresh.includes(activity) ? stateOf(activity, isConfirmed) : 'history');
  }
  return fresh;
}

/** In the account's own currency. */
function worthOf(
  store: Store,
  account: KnownAccount,
  { pence, currency = account.currency }: Pick<BrokerageActivity, 'pence' | 'currency'>,
): Pence {
  return Math.round(pence * exchangeRate(store, currency, account.currency));
}

function stateOf(activity: BrokerageActivity, isConfirmed: boolean): ActivityState {
  if (!isTransfer(activity)) return 'open';
  return isConfirmed ? 'settled' : 'waiting';
}

const isTransfer = ({ type }: Pick<StoredActivity, 'type'>): boolean => ['deposit', 'withdrawal', 'shares'].includes(type);

type Recognised = [told: BrokerageActivity, known: StoredActivity | undefined];

/** Pairs what is told with what is known of it. Whoever reads a brokerage's records anew may give them other ids: no deposit may count again for that. */
function recognise(
  store: Store,
  { accountId }: KnownAccount,
  told: readonly BrokerageActivity[],
): { pairs: Recognised[]; missing: readonly StoredActivity[] } {
  const stored = store
    .prepare('SELECT id, source_id AS sourceId, type, day, pence, currency, state, kind FROM brokerage_activities WHERE account_id = ?')
    .all(accountId) as StoredActivity[];
  const known = new Map(stored.map((activity) => [activity.sourceId, activity]));
  const ids = new Set(told.map(({ id }) => id));
  const missing = stored.filter(({ sourceId }) => !ids.has(sourceId));
  const takeSame = ({ type, day, pence }: BrokerageActivity) => {
    const place = missing.findIndex((each) => each.type === type && each.day === day && each.pence === pence);
    return place < 0 ? undefined : missing.splice(place, 1)[0];
  };
  const pairs = told.map((activity): Recognised => [activity, known.get(activity.id) ?? takeSame(activity)]);
  return { pairs, missing };
}

/** Some brokerages say no more of a withdrawal that came to nothing. Once its money is back, it counts as one of nothing. */
function findCancelled(
  store: Store,
  account: KnownAccount,
  missing: readonly StoredActivity[],
  { grown }: Settlement,
  today: Day,
): Recognised[] {
  const isBack = (each: StoredActivity) => {
    const worth = worthOf(store, account, each);
    return Math.abs(worth + grown) < Math.min(ROUNDING, Math.abs(worth) / 2);
  };
  const cancelled = missing.find((each) => isTransfer(each) && each.day >= addDays(today, -CANCELLED_WITHIN_DAYS) && isBack(each));
  return cancelled ? [[{ ...cancelled, id: cancelled.sourceId, pence: 0, symbol: '' } as BrokerageActivity, cancelled]] : [];
}

/** Takes what has waited for the confirmation of the account, and answers how much that was in the user's currency. */
export function settleWaiting(store: Store, accountId: string, currency: string): Pence {
  const waiting = worthIn(store, accountId, 'waiting', currency);
  store.prepare("UPDATE brokerage_activities SET state = 'settled' WHERE account_id = ? AND state = 'waiting'").run(accountId);
  return waiting;
}

/** What all activities in a state come to, in the user's currency. */
export function worthIn(store: Store, accountId: string, state: ActivityState, currency: string): Pence {
  return sumUp(store, currency, 'account_id = ? AND state = ?', accountId, state);
}

/** What has been paid in since a day, and what has been earned there by the ledger's rows, in the user's currency. */
export function worthSince(store: Store, accountId: string, day: Day, currency: string): Pence {
  const isPaidIn = "day > ? AND type IN ('deposit', 'withdrawal')";
  return sumUp(store, currency, `account_id = ? AND (entry_id IS NOT NULL OR ${isPaidIn})`, accountId, day);
}

function sumUp(store: Store, currency: string, condition: string, ...values: unknown[]): Pence {
  const activities = store.prepare(`SELECT pence, currency AS own FROM brokerage_activities WHERE ${condition}`).all(...values) as {
    pence: Pence;
    own: string;
  }[];
  return sumOf(activities.map(({ pence, own }) => Math.round(pence * exchangeRate(store, own, currency))));
}

const correctionOf = (day: Day, pence: Pence) => ({
  id: `correction ${randomUUID()}`,
  type: 'correction' as const,
  day,
  pence,
  symbol: '',
});

function add(
  store: Store,
  { userId, accountId, currency }: KnownAccount,
  { id: sourceId, ...said }: Omit<BrokerageActivity, 'type'> & Pick<StoredActivity, 'type'>,
  state: ActivityState,
): void {
  store
    .prepare(
      `INSERT INTO brokerage_activities (id, user_id, account_id, source_id, type, day, pence, currency, symbol, state)
       VALUES (@id, @userId, @accountId, @sourceId, @type, @day, @pence, @currency, @symbol, @state)`,
    )
    .run({ id: randomUUID(), userId, accountId, sourceId, currency, state, ...said });
}
