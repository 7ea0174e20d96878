import { expect, test } from 'vitest';
import { noteGain } from './brokerage/portfolio';
import type { Store } from './core/database';
import { openDemoHousehold } from './testing/household';
import type { TestUser } from './testing/testApp';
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
