import { randomUUID } from 'node:crypto';
import type { Day } from '#domain/dates';
import { sumOf, type Pence } from '#domain/money';
import type { Migration, Store } from '#server/core/database';
import type { BrokerageActivity } from './aggregator';
import { exchangeRate } from './exchange';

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
];

interface KnownAccount {
  userId: number;
  accountId: string;
  currency: string;
}

interface StoredActivity extends Omit<BrokerageActivity, 'id'> {
  sourceId: string;
}

/** Keeps an account's whole history as what was there before. */
export function keepHistory(store: Store, account: KnownAccount, activities: readonly BrokerageActivity[]): void {
  for (const activity of activities) add(store, account, activity, 'history');
}

interface Figures {
  change: Pence | null;
  isConfirmed: boolean;
  today: Day;
  settledOn?: Day;
  /** Since then, beyond what has been told. */
  grown?: Pence;
}

/** Money that has moved between the main account and the brokerage since the last reading, and whether anything else has happened. */
interface News {
  transferred: Pence;
  /** By how much all that is new has changed the figures. */
  explained: Pence;
  isNew: boolean;
}

/**
 * Keeps what is new or was corrected. `change` is how much the brokerage counts more than at the last reading: what
 * no activity explains becomes a correction of its own. Null before there was one: then nothing is missing.
 * What happened up to `settledOn` and is told of only now was in the figures by then, unless they have `grown` by it since.
 */
export function keepActivities(
  store: Store,
  account: KnownAccount,
  activities: readonly BrokerageActivity[],
  { change, isConfirmed, today, settledOn = 0, grown = 0 }: Figures,
): News {
  const stored = store
    .prepare('SELECT source_id AS sourceId, type, day, pence, symbol FROM brokerage_activities WHERE account_id = ?')
    .all(account.accountId) as StoredActivity[];
  const known = new Map(stored.map((activity) => [activity.sourceId, activity]));
  const told = new Set(activities.map(({ id }) => id));
  const missing = stored.filter(({ sourceId }) => !told.has(sourceId));
  const rename = store.prepare('UPDATE brokerage_activities SET source_id = ? WHERE account_id = ? AND source_id = ?');
  const added = activities.filter((activity) => {
    if (known.has(activity.id)) return false;
    // Whoever reads a brokerage's records anew may give them other ids: no deposit may count again for that.
    const same = missing.findIndex(({ type, day, pence }) => type === activity.type && day === activity.day && pence === activity.pence);
    if (same < 0) return true;
    for (const { sourceId } of missing.splice(same, 1)) rename.run(activity.id, account.accountId, sourceId);
    return false;
  });
  const corrected = activities.filter(({ id, ...said }) => {
    const before = known.get(id);
    return before && JSON.stringify([before.type, before.day, before.pence]) !== JSON.stringify([said.type, said.day, said.pence]);
  });
  const worthOf = ({ pence, currency = account.currency }: BrokerageActivity) =>
    Math.round(pence * exchangeRate(currency, account.currency));
  // On that very day nobody knows what came first: the figures tell.
  let unexplained = grown - sumOf(added.filter(({ day }) => day > settledOn).map(worthOf));
  const fresh = added.filter((activity) => {
    if (activity.day !== settledOn) return activity.day > settledOn;
    const rest = unexplained - worthOf(activity);
    if (Math.abs(rest) >= Math.abs(unexplained)) return false;
    unexplained = rest;
    return true;
  });
  const transfers = fresh.filter(isTransfer);
  const stateOf = (activity: BrokerageActivity): ActivityState => {
    if (!fresh.includes(activity)) return 'history';
    if (!isTransfer(activity)) return 'open';
    return isConfirmed ? 'settled' : 'waiting';
  };
  for (const activity of added) add(store, account, activity, stateOf(activity));
  for (const { id, type, day, pence } of corrected)
    store
      .prepare('UPDATE brokerage_activities SET type = ?, day = ?, pence = ? WHERE account_id = ? AND source_id = ?')
      .run(type, day, pence, account.accountId, id);
  const correction = change === null ? 0 : change - sumOf(added.map(worthOf));
  if (correction !== 0 || corrected.length > 0)
    add(store, account, { id: `correction ${randomUUID()}`, type: 'correction', day: today, pence: correction, symbol: '' }, 'open');
  return {
    transferred: sumOf(transfers.map(worthOf)),
    explained: sumOf(fresh.map(worthOf)),
    isNew: added.length + corrected.length > 0 || correction !== 0,
  };
}

/** Takes what has waited for the confirmation of the account, and answers how much that was in the user's currency. */
export function settleWaiting(store: Store, accountId: string, currency: string): Pence {
  const waiting = store
    .prepare("UPDATE brokerage_activities SET state = 'settled' WHERE account_id = ? AND state = 'waiting' RETURNING pence, currency")
    .all(accountId) as { pence: Pence; currency: string }[];
  return sumOf(waiting.map((moved) => Math.round(moved.pence * exchangeRate(moved.currency, currency))));
}

/** What still waits for the user's review, in the user's currency. */
export function openIn(store: Store, accountId: string, currency: string): Pence {
  const open = store.prepare("SELECT pence, currency FROM brokerage_activities WHERE account_id = ? AND state = 'open'").all(accountId) as {
    pence: Pence;
    currency: string;
  }[];
  return sumOf(open.map((each) => Math.round(each.pence * exchangeRate(each.currency, currency))));
}

function isTransfer({ type }: Pick<BrokerageActivity, 'type'>): boolean {
  return type === 'deposit' || type === 'withdrawal';
}

function add(
  store: Store,
  { userId, accountId, currency }: KnownAccount,
  { id: sourceId, ...said }: Omit<BrokerageActivity, 'type'> & { type: BrokerageActivity['type'] | 'correction' },
  state: ActivityState,
): void {
  store
    .prepare(
      `INSERT INTO brokerage_activities (id, user_id, account_id, source_id, type, day, pence, currency, symbol, state)
       VALUES (@id, @userId, @accountId, @sourceId, @type, @day, @pence, @currency, @symbol, @state)`,
    )
    .run({ id: randomUUID(), userId, accountId, sourceId, currency, state, ...said });
}
