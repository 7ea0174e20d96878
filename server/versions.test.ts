/*
 * Checks the version numbers by which clients decide whether a reply they keep is still good. The
 * first test runs the writes one after another and compares replies and versions before and after
 * each, so a write that changes a reply without raising a version that signs it is caught. The
 * others move the clock past midnight, and reopen one database file under different build numbers.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { contract, pathOf, type RoutesWith } from '#domain/api/contract';
import type { Route } from '#domain/api/route';
import { RESOURCE_NAMES, type ResourceName } from '#domain/resources';
import { findUser } from './accounts/users';
import { openDemoHousehold } from './testing/household';
import { QUERIES } from './testing/queries';
import { openTestApp, type TestReply } from './testing/testApp';
import { expectAllTried, overhear, WRITES } from './testing/writes';

type Kept = RoutesWith<{ signedBy: object }>;

/** What clients keep: while the versions that sign it stand still they never ask again. */
const KEPT = (Object.entries(contract) as [Kept, Route][]).filter(([, { signedBy }]) => signedBy);

/** The bodies of those that are asked for by POST. */
const ASKED: Record<Extract<Kept, `POST ${string}`>, object> = QUERIES;

test('whatever a write changes on screen, it raises, returns and keeps the versions of it', async () => {
  // What comes round by itself while the computer is busy is nothing that a write has changed.
  vi.useFakeTimers({ toFake: ['setInterval'] });
  // Registered before the app opens, so real timers return even if an expectation fails.
  onTestFinished(() => void vi.useRealTimers());
  const { app, user } = await openDemoHousehold();
  // Replies come back in the order of KEPT, which lets the loop below pair them by index.
  const read = () =>
    Promise.all(
      KEPT.map(([name]) => (name in ASKED ? user.post(pathOf(name), ASKED[name as keyof typeof ASKED]) : user.get(pathOf(name)))),
    );
  // JSON.stringify leaves out undefined members, so a raised version alone doesn't make a reply
  // look changed.
  const plainReplies = (replies: TestReply[]) => replies.map((reply) => JSON.stringify({ ...reply, resourceVersions: undefined }));

  const readFigures = async () => JSON.stringify((await user.get('/api/financial/summary')).breakdown);
  const readLog = async () => (await user.get('/api/financial/activity?limit=1')).entries[0]?.id ?? 0;

  let [replies, figures, log] = [plainReplies(await read()), await readFigures(), await readLog()];
  let versions = app.context.changes.versions(user.id);
  const sent = new Set<string>();
  // The reads go through `user` and not through `writer`, so they don't add to `sent`.
  const writer = overhear(user, (route) => sent.add(route));
  for (const [what, write] of WRITES) {
    const reply = await write(writer);
    expect(reply, what).toMatchObject({ success: true });
    const later = app.context.changes.versions(user.id);
    const raised = (Object.keys(later) as ResourceName[]).filter((name) => later[name] > versions[name]);
    // Where the answer is an address to go to, only the event stream tells.
    if (!reply.portalUrl) expect(reply.resourceVersions, what).toEqual(Object.fromEntries(raised.map((name) => [name, later[name]])));
    const changed = plainReplies(await read());
    // The check runs one way: a changed reply needs at least one raised version among its signers,
    // but a version may rise without its reply changing.
    for (const [index, [kept, { signedBy = [] }]] of KEPT.entries())
      if (changed[index] !== replies[index])
        expect(
          signedBy.some((name) => raised.includes(name)),
          `${what} changes ${kept}`,
        ).toBe(true);
    const [laterFigures, laterLog] = [await readFigures(), await readLog()];
    // A soft expectation lets the remaining writes run, so one pass can report several that are
    // absent from the record.
    if (laterFigures !== figures)
      expect.soft(laterLog, `${what} changes money, and belongs into the record of changes`).toBeGreaterThan(log);
    // The state after this write becomes the base for the next, so each write answers only for its
    // own changes.
    [replies, versions, figures, log] = [changed, later, laterFigures, laterLog];
  }
  expectAllTried(sent);
});

test('a new day raises what changes with the calendar alone, once', async () => {
  let time = new Date(2026, 4, 20, 23, 59).getTime();
  const app = openTestApp({ now: () => new Date(time) });
  const user = app.addUser();
  const read = async () => (await user.get('/account')).resourceVersions;
  const before = await read();
  // From 23:59 to 00:01 local time, with no write in between.
  time += 2 * 60_000;
  const after = await read();
  const raised = Object.keys(after).filter((name) => after[name as ResourceName] !== before[name as ResourceName]);
  expect(raised.sort()).toEqual(['loans', 'restEasy', 'transactions']);
  // A further read on the same new day must leave the versions alone.
  expect(await read()).toEqual(after);
});

test('another version of the server raises everything once, as it may work out other figures', async () => {
  // The database has to be a file, as each build opens an app of its own on the same data.
  const databaseFile = join(mkdtempSync(join(tmpdir(), 'lumeto-build-')), 'lumeto.db');
  onTestFinished(() => rmSync(dirname(databaseFile), { recursive: true }));
  const readWith = async (build: number) => {
    const app = openTestApp({ databaseFile, build });
    // The first call adds the user; later calls find the account in the file and sign in.
    const user = findUser(app.context, { username: 'ada' }) ? app.signIn('ada') : app.addUser();
    if (build === 1) await user.post('/insert/card', { cards: { DEBIT: ['Monzo'], CREDIT: [] } });
    return app.context.changes.versions(user.id);
  };
  const before = await readWith(1);
  const after = await readWith(2);
  // Lists the resources whose version didn't grow, so an empty list means that all of them did.
  expect(RESOURCE_NAMES.filter((name) => after[name] <= before[name])).toEqual([]);
  // Opening build 2 a second time is a plain restart and raises nothing.
  expect(await readWith(2)).toEqual(after);

  // Older data, as of somebody who went back to the version before.
  openTestApp({ databaseFile, build: 2 }).context.store.exec('UPDATE server_birth SET at = 5; UPDATE resource_versions SET version = 5;');
  const again = await readWith(3);
  // Build 3 must bring each version at least to the lowest of the first start, less one, although
  // the stored rows say 5.
  const firstStart = Math.min(...Object.values(before)) - 1;
  expect(RESOURCE_NAMES.filter((name) => again[name] < firstStart)).toEqual([]);
});
