import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { contract, type RouteName } from '#domain/api/contract';
import type { Route } from '#domain/api/route';
import { dayOf, formatDay } from '#domain/dates';
import { noteGain } from './brokerage/portfolio';
import type { Store } from './core/database';
import { FILED, HOUSEHOLD_DAY, openDemoHousehold } from './testing/household';
import { QUERIES } from './testing/queries';
import { openTestApp, type TestUser } from './testing/testApp';
import { expectAllTried, overhear, WRITES } from './testing/writes';

interface Table {
  name: string;
  /** What tells the user's rows from others'. */
  isOwn: string;
}

/** Tables name their user, or belong to rows that do. */
function ownedTables(store: Store): Table[] {
  const named = store
    .prepare("SELECT m.name FROM sqlite_schema m JOIN pragma_table_info(m.name) c WHERE m.type = 'table' AND c.name = 'user_id'")
    .pluck()
    .all() as string[];
  const parts = store
    .prepare(
      `SELECT m.name, f."from" AS field, f."table" AS owner FROM sqlite_schema m JOIN pragma_foreign_key_list(m.name) f WHERE m.type = 'table'`,
    )
    .all() as { name: string; field: string; owner: string }[];
  return [
    { name: 'users', isOwn: 'id = ?' },
    ...named.map((name) => ({ name, isOwn: 'user_id = ?' })),
    ...parts
      .filter(({ name, owner }) => !named.includes(name) && named.includes(owner))
      .map(({ name, field, owner }) => ({ name, isOwn: `${field} IN (SELECT id FROM ${owner} WHERE user_id = ?)` })),
  ];
}

test('what one user sends changes nobody else’s data, and sent word for word by another none of the first one’s', async () => {
  const { app, user } = await openDemoHousehold();
  const { context } = app;
  // With the same cards, categories, funds and versions: otherwise much would be refused for another reason.
  const stranger = app.addUser('stranger');
  await stranger.post('/insert/config', { feature_flag: (await user.get('/api/config')).config });
  await stranger.post('/insert/card', { cards: (await user.get('/api/cards')).cards });
  await stranger.post('/insert/sinkingFund', { funds: (await user.get('/api/sinking-funds')).sinkingFunds });
  noteGain(context.store, stranger.id, 20260101, 100);
  // And with the same bank accounts, which aren't linked any more.
  const knowAccounts = context.store.prepare(
    `INSERT INTO bank_accounts (id, user_id, institution_id, institution_name, name, timezone, currency, imports_from)
     SELECT id, @stranger, institution_id, institution_name, name, timezone, currency, imports_from FROM bank_accounts WHERE user_id = @user`,
  );
  knowAccounts.run({ stranger: stranger.id, user: user.id });
  const copyVersions = context.store.prepare(
    'INSERT OR REPLACE INTO resource_versions SELECT @stranger, resource, version FROM resource_versions WHERE user_id = @user',
  );
  const tables = ownedTables(context.store).map(({ name, isOwn }) => ({
    name,
    rows: context.store.prepare(`SELECT * FROM ${name} WHERE ${isOwn}`).raw(),
  }));
  const readOf = ({ id }: TestUser) => new Map(tables.map(({ name, rows }) => [name, JSON.stringify(rows.all(id))]));
  const expectSame = (owner: TestUser, before: ReadonlyMap<string, string>, what: string) => {
    const changed = [...readOf(owner)].filter(([name, rows]) => before.get(name) !== rows).map(([name]) => name);
    expect(changed, `${what} forgets whose data it changes, in these tables`).toEqual([]);
  };

  const sent = new Set<string>();
  let strangersData = readOf(stranger);
  const writer = overhear(user, async (route, sendAs) => {
    expectSame(stranger, strangersData, `What was sent before "${route}"`);
    sent.add(route);
    const before = readOf(user);
    copyVersions.run({ stranger: stranger.id, user: user.id });
    await sendAs(stranger);
    expectSame(user, before, `"${route}"`);
    strangersData = readOf(stranger);
  });
  for (const [what, write] of WRITES) {
    expect(await write(writer), what).toMatchObject({ success: true });
    expectSame(stranger, strangersData, what);
  }
  expectAllTried(sent);
});

const COSTA = { ...FILED, originalMerchant: 'COSTA 43', amount: '3.40', date: formatDay(dayOf(HOUSEHOLD_DAY)) };

/** What has to be asked for in particular, so that the household has an answer to it. */
const ASKED: { [Name in RouteName]?: string | object } = {
  ...QUERIES,
  'GET /api/bank-sync/review': '?history=true&limit=500',
  'GET /api/financial/monthly-report': '?year=2026&month=4',
  'GET /insights': '?months=5&years=2026&allYears=false',
  'POST /api/bulk-import/known': { payments: [COSTA] },
  'POST /api/merchant-icons/resolve-aliases': { region: FILED.region, rows: [{ id: '1', merchant: 'HARRIS', region: FILED.region }] },
  'POST /search/lookup': { region: FILED.region, q: 'harris', limit: 5 },
};

/** Those of the recent changes go on from everybody's. */
const withoutIds = (entries: unknown) => (Array.isArray(entries) ? entries.map((entry: object) => ({ ...entry, id: 0 })) : entries);

/** All that the page can read of somebody's data. */
const READS = Object.entries<Route>(contract)
  .filter(([name, { isDirect, isUnserved, isQuery }]) => (name.startsWith('GET') || isQuery) && !isDirect && !isUnserved)
  .map(([name]) => name as RouteName);

test('somebody new reads the same beside a household as alone', async () => {
  const { app, user } = await openDemoHousehold();
  const { context } = app;
  const alone = openTestApp({ now: context.now, secret: context.secret, isStage: true });
  alone.addUser('first');
  const counters = context.store.prepare("SELECT name, seq FROM sqlite_sequence WHERE name <> 'users'").raw().all();
  for (const counter of counters) alone.context.store.prepare('INSERT INTO sqlite_sequence VALUES (?, ?)').run(counter);
  const strangers = [app.addUser('stranger'), alone.addUser('stranger')];
  for (const stranger of strangers) {
    await stranger.post('/insert/card', { cards: { DEBIT: [FILED.card], CREDIT: [] } });
    // The household has cancelled it.
    for (const month of ['03', '04', '05'])
      await stranger.post('/insert/spending', {
        ...FILED,
        name: 'Disney+',
        category: 'Subscription',
        amount: 4.99,
        date: `10/${month}/2026`,
      });
  }
  await user.post('/api/notifications', { id: randomUUID(), eyebrow: 'A', title: 'B', message: 'C', tone: 'info' });
  const trade = context.store.prepare('SELECT id FROM ledger_entries WHERE brokerage IS NOT NULL').pluck();
  const read = async (name: RouteName, stranger: TestUser) => {
    const [method, path = ''] = name.replace('{id}', String(trade.get())).split(' ');
    const asked = ASKED[name] ?? '';
    const reply = await (method === 'GET' ? stranger.get(path + String(asked)) : stranger.post(path, asked));
    return { ...reply, csrfToken: '', resourceVersions: {}, entries: withoutIds(reply.entries) };
  };
  const compare = async (when: string) => {
    for (const name of READS) {
      const [beside, byItself] = await Promise.all(strangers.map((stranger) => read(name, stranger)));
      expect.soft(beside, `${when} "${name}" forgets whose data it reads`).toEqual(byItself);
    }
  };
  await compare('At first');
  for (const [, write] of WRITES) await write(user);
  context.store.prepare("UPDATE bank_records SET role = 'refund' WHERE entry_id IS NOT NULL").run();
  await compare('After all writes');
});
