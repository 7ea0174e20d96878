import { createHash } from 'node:crypto';
import type { BrokerageActivityItem, BrokerageActivityKind, BrokerageActivityReply } from '#domain/brokerages';
import { formatDay, formatIsoDay, type Day } from '#domain/dates';
import { fromPence, toPence, type Pence } from '#domain/money';
import { recordActivity } from '#server/activity/activityLog';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import type { Incoming } from '#server/core/exchange';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { addEntry } from '#server/ledger/entries';
import { readCategory } from '#server/ledger/entryRules';
import type { BrokerageActivity } from './aggregator';
import { currencyOf } from './accountCurrency';
import { exchangeRate } from './exchangeRates';
import { moveGains } from './portfolio';

const PAGE = 50;
const kinds: readonly BrokerageActivityKind[] = ['income', 'expense', 'transfer'];

interface StoredActivity {
  id: string;
  accountId: string;
  type: BrokerageActivity['type'] | 'correction';
  day: Day;
  pence: Pence;
  currency: string;
  symbol: string;
  state: 'open' | 'settled';
  kind: BrokerageActivityKind | null;
  category: string;
  entryId: number | null;
  brokerage: string;
  /** What was paid into its account is known, so that figures can move. */
  isConfirmed: number;
}

const SELECT = `
  SELECT brokerage_activities.id, account_id AS accountId, type, day, pence, brokerage_activities.currency, symbol, brokerage_activities.state,
         kind, category, entry_id AS entryId, ifnull(brokerage_links.name, label) AS brokerage, applied_pence IS NOT NULL AS isConfirmed
  FROM brokerage_activities JOIN brokerage_accounts ON brokerage_accounts.id = account_id
       LEFT JOIN brokerage_links ON brokerage_links.id = link_id
  WHERE brokerage_activities.user_id = @userId`;

/** What has happened at the user's brokerages and waits to be classified, newest first; with the history also what was. */
export function readActivity(
  store: Store,
  userId: number,
  query: Incoming<'GET /api/snaptrade/activity'>['query'],
): BrokerageActivityReply {
  const wanted =
    query.get('history') === 'true' ? "(brokerage_activities.state = 'open' OR kind IS NOT NULL)" : "brokerage_activities.state = 'open'";
  const [day, id] = (query.get('cursor') ?? '').split('.');
  const after = day ? 'AND (day, brokerage_activities.id) < (@day, @id)' : '';
  const rows = store
    .prepare(`${SELECT} AND ${wanted} ${after} ORDER BY day DESC, brokerage_activities.id DESC LIMIT ${PAGE + 1}`)
    .all({ userId, ...(day ? { day: Number(day), id } : {}) }) as StoredActivity[];
  const page = rows.slice(0, PAGE);
  const open = store
    .prepare("SELECT id, type, day, pence FROM brokerage_activities WHERE user_id = ? AND state = 'open' ORDER BY id")
    .raw()
    .all(userId);
  const currency = currencyOf(store, userId);
  const last = page.at(-1);
  return {
    activities: page.map((activity) => describe(store, activity, currency)),
    nextCursor: rows.length > PAGE && last ? `${last.day}.${last.id}` : null,
    reviewKey: open.length === 0 ? '' : digest(open),
    total: open.length,
  };
}

function describe(store: Store, activity: StoredActivity, currency: string): BrokerageActivityItem {
  const isApplied = activity.state === 'settled';
  return {
    id: activity.id,
    fingerprint: fingerprintOf(activity),
    applied: isApplied,
    canResolve: !isApplied && activity.isConfirmed === 1,
    isReconciliation: activity.type === 'correction',
    amount: fromPence(worthIn(store, activity, currency)).toFixed(2),
    currency,
    ...(activity.currency !== currency && {
      reportedValue: { amount: fromPence(activity.pence).toFixed(2), currency: activity.currency },
    }),
    date: formatIsoDay(activity.day),
    symbol: activity.symbol,
    brokerage: activity.brokerage,
    category: activity.category || usualCategory(activity),
    kind: activity.kind ?? usualKind(activity),
  };
}

/** At today's rate: who knows a better one may say so. */
function worthIn(store: Store, { pence, currency: own }: StoredActivity, currency: string): Pence {
  return Math.round(pence * exchangeRate(store, own, currency));
}

function usualKind({ type, pence }: StoredActivity): BrokerageActivityKind {
  if (pence === 0) return 'transfer';
  return type === 'fee' || pence < 0 ? 'expense' : 'income';
}

const categories = {
  dividend: 'Dividends',
  interest: 'Interest',
  fee: 'Brokerage fees',
  sale: 'Realised gains',
  correction: 'Brokerage reconciliation',
  deposit: '',
  withdrawal: '',
  shares: '',
} as const;

function usualCategory({ type }: StoredActivity): string {
  return categories[type];
}

function fingerprintOf({ type, day, pence, currency, state, isConfirmed }: StoredActivity): string {
  return digest([type, day, pence, currency, state, isConfirmed]);
}

/** Takes over what the user makes of an activity: a row of the ledger, or no change of money. */
export function reviewActivity(
  context: ServerContext,
  userId: number,
  id: string,
  request: Incoming<'POST /api/snaptrade/activity/{id}/review'>['body'],
  raise: Raise,
): void {
  const { store } = context;
  const activity = store.prepare(`${SELECT} AND brokerage_activities.id = @id`).get({ userId, id: id.toLowerCase() }) as
    | StoredActivity
    | undefined;
  if (!activity) throw new Refusal('This activity is no longer there. Refresh brokerage activity.');
  if (request.fingerprint !== fingerprintOf(activity)) throw new Refusal('This activity has changed. Refresh, and check it again.');
  raise('bankSync', 'portfolio');
  if (activity.state === 'settled') return changeCategory(store, activity, request.category, raise);
  if (activity.isConfirmed !== 1) throw new Refusal('Confirm what was paid into this brokerage account first.');

  const currency = currencyOf(store, userId);
  const kind = kinds.find((each) => each === request.kind);
  if (!kind) throw new Refusal('Choose what kind of activity this is.');
  const pence = kind === 'transfer' && request.amount === '' ? 0 : readAmount(request.amount);
  if (activity.type === 'correction' && pence !== worthIn(store, activity, currency))
    throw new Refusal('The amount of a correction can’t be changed. Refresh, and check it again.');
  const settle = store.prepare("UPDATE brokerage_activities SET state = 'settled', kind = ?, category = ?, entry_id = ? WHERE id = ?");
  if (kind === 'transfer') return void settle.run(kind, textOf(request.category).trim().slice(0, 100), null, activity.id);

  if (pence === 0) throw new Refusal('Enter an amount, or choose that no money has moved.');
  if (kind === 'income' && pence < 0) throw new Refusal('Enter income as a positive amount.');
  if (kind === 'expense' && pence > 0) throw new Refusal('Enter expenses as a negative amount.');
  const category = readCategory(request.category);
  const entryId = addRow(context, userId, activity, { kind, pence, category });
  settle.run(kind, category, entryId, activity.id);
  // The money is at the brokerage: the main account neither gains nor loses, and what was a gain is income now.
  store.prepare('UPDATE brokerage_accounts SET applied_pence = applied_pence + ? WHERE id = ?').run(pence, activity.accountId);
  moveGains(store, userId, -pence, activity.day);
  raise('transactions');
}

function addRow(
  context: ServerContext,
  userId: number,
  activity: StoredActivity,
  { kind, pence, category }: { kind: BrokerageActivityKind; pence: Pence; category: string },
): number {
  const { day, symbol, brokerage } = activity;
  const name = symbol || brokerage;
  const rows = [
    { label: 'Movement', value: usualCategory(activity) },
    ...(symbol ? [{ label: 'Symbol', value: symbol }] : []),
    { label: 'Account', value: brokerage },
  ];
  const ledger = kind === 'income' ? 'Income' : 'Spending';
  recordActivity(context, userId, {
    title: `Added ${kind === 'income' ? 'income' : 'spending'}: ${name}`,
    summary: ['Brokerage activity', category, formatDay(day)].join(' - '),
    amount: Math.abs(pence),
    entityType: ledger.toLowerCase(),
    operation: 'created',
  });
  return addEntry(context.store, userId, { ledger, day, pence: Math.abs(pence), name, category, brokerage: { id: activity.id, rows } });
}

function changeCategory(store: Store, { id, entryId }: StoredActivity, value: unknown, raise: Raise): void {
  const category = readCategory(value);
  store.prepare('UPDATE brokerage_activities SET category = ? WHERE id = ?').run(category, id);
  if (entryId === null) return;
  store.prepare('UPDATE ledger_entries SET category = ? WHERE id = ?').run(category, entryId);
  raise('transactions');
}

function readAmount(value: unknown): Pence {
  const text = textOf(value).trim();
  if (!/^-?\d{1,10}(\.\d{1,2})?$/.test(text)) throw new Refusal('Enter the amount as a number with up to two decimals.');
  return toPence(Number(text));
}

function digest(value: unknown): string {
  return createHash('sha256').update(JSON.stringify(value)).digest('hex');
}
