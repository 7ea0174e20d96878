/*
 * Follows usage events from clicks in the page, through a queue in localStorage, to the server's
 * database, which the tests read over a connection of their own. The first test compares what
 * arrived with the private texts in the database; the second freezes the server and expects the
 * queue to outlast a restart. Both share one profile and application, and the second needs the
 * sign-in that the first one has remembered.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { QemEvent } from '#domain/usage';
import { hashPassword } from '#server/accounts/credentials';
import { Application } from './application.ts';
import { ledgerShows } from './steps/workspace.ts';

const email = 'demo@example.org';
const password = 'Difference1';
let profile: string;
let application: Application;
let store: Database.Database;

async function start(demo: boolean): Promise<void> {
  application = await Application.start({ demo, profile, values: ['--size', '1440x1200'] });
  await application.page.emulateMedia({ colorScheme: null, reducedMotion: 'reduce' });
  await ledgerShows(application.page);
}

/**
 * Reads the table anew at each call; pluck gives the bare column, which holds each event as JSON.
 */
const received = (): QemEvent[] =>
  (store.prepare('SELECT event FROM usage_events').pluck().all() as string[]).map((text) => JSON.parse(text));
const queued = (): Promise<QemEvent[]> => application.page.evaluate(() => JSON.parse(localStorage.getItem('qem.queue.v1') ?? '[]'));

/** Events go out when the window is covered; without a window nothing ever covers it. */
const coverWindow = (): Promise<void> =>
  application.page.evaluate(() => {
    // Ends with a visible page again. The property must stay configurable, or the next call
    // couldn't define it a second time.
    for (const hidden of [true, false]) {
      Object.defineProperty(document, 'hidden', { value: hidden, configurable: true });
      document.dispatchEvent(new Event('visibilitychange'));
    }
  });

/** Answers with what the server has once the check passes. */
const untilReceived = (check: (events: QemEvent[]) => void): Promise<QemEvent[]> =>
  vi.waitFor(
    async () => {
      // Covered anew at each try, so that events which came up since the last one are sent too. A
      // check that throws leads to the next try.
      await coverWindow();
      const events = received();
      check(events);
      return events;
    },
    { interval: 200 },
  );

/**
 * Makes texts comparable whatever their case and punctuation: 'Oakwood Lettings' becomes ' oakwood
 * lettings '. The outer spaces keep 'Demo' from being found within a longer word. A text without
 * letters or digits becomes two spaces, which don't occur between words joined by one.
 */
const wordsOf = (text: string): string =>
  ` ${
    text
      .toLowerCase()
      .match(/[\p{L}\d]+/gu)
      ?.join(' ') ?? ''
  } `;

/** All that the user has ever written, or a bank for them. */
function privateTexts(): string[] {
  // The first name in each row is the table, the others its columns. The comparison drops NULL as
  // well as empty texts, and UNION drops duplicates.
  const columns = [
    ['users', 'username', 'email'],
    ['ledger_entries', 'name', 'category', 'card', 'region', 'description', 'sinking_fund'],
    ['merchants', 'name'],
    ['loans', 'name'],
    ['sinking_funds', 'name'],
  ].flatMap(([table, ...names]) => names.map((name) => `SELECT ${name} FROM ${table} WHERE ${name} <> ''`));
  return store.prepare(columns.join(' UNION ')).pluck().all() as string[];
}

beforeAll(async () => {
  profile = mkdtempSync(join(tmpdir(), 'lumeto-usage-'));
  await start(true);
  store = new Database(join(profile, 'server', 'lumeto.db'));
  // Gives the demo user a password that the first test can type into the form.
  store.prepare('UPDATE users SET password_hash = ?').run(await hashPassword(password, 10));
});

// The question marks matter when the set-up failed halfway: the folder is still removed.
afterAll(async () => {
  store?.close();
  await application?.stop();
  rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
});

test('the server hears how the workspace is used, and nothing of what stands in it', async () => {
  const { page } = application;
  const texts = privateTexts();
  // With an empty list the comparison at the end would pass without having looked for anything.
  expect(texts).toEqual(expect.arrayContaining(['Demo', email, 'Oakwood Lettings', 'Groceries', 'Monzo']));

  await untilReceived((events) => expect(events).not.toEqual([]));
  await page.click('#logout');
  await page.fill('#userEmail', email);
  await page.fill('#userPassword', password);
  // The start in the second test waits for the ledger without filling in a form, so this device
  // has to be remembered.
  await page.check('#rememberMe');
  await page.click('#login');
  await ledgerShows(application.page);

  await page.click('#toolbarSearchToggle');
  await page.fill('#searchSpending', 'oakwood');
  const payment = page.locator('#transactionContent > .rowContainer', { hasText: 'Oakwood' }).first();
  await payment.locator('.rowTexts').click();
  await payment.hover();
  await payment.locator('.rowDropDownMenuIcon').click();
  await page
    .locator('.transactionDetachedOverlay .menuItem', { hasText: /^Delete/ })
    .first()
    .click();
  await page.click('#openNotifications');
  await page.click('#closeNotificationHistory');

  const events = await untilReceived((all) => {
    expect(all.filter((event) => event.event_name === 'screen_click').length).toBeGreaterThan(6);
    expect(all.map((event) => event.event_name)).toContain('session_ended');
  });
  const told = events.map((event) => wordsOf(JSON.stringify(event)));
  // Looks for each text as whole words in each event, and lists those found, so that a failure
  // names them.
  expect([...texts, password, 'oakwood'].filter((text) => told.some((words) => words.includes(wordsOf(text))))).toEqual([]);
  // An amount of money could slip out as a number, so only positions in percent and durations in
  // milliseconds may be numeric.
  const numbers = events.flatMap(({ properties }) => Object.keys(properties).filter((name) => typeof properties[name] === 'number'));
  expect(numbers.filter((name) => !/^[xy]_percent$|_ms$/.test(name))).toEqual([]);
});

test('events that found no server wait for the next start, and arrive once', async () => {
  const { page, serverPid } = application;
  // A stopped process keeps its connections but answers nothing, unlike one that has ended.
  process.kill(serverPid!, 'SIGSTOP');
  for (let click = 0; click < 5; click++) await page.mouse.click(5 + 100 * click, 5);
  await coverWindow();
  const waiting = await vi.waitFor(async () => {
    const events = await queued();
    expect(events.filter((event) => event.event_name === 'screen_click').length).toBeGreaterThanOrEqual(5);
    return events.map((event) => event.event_id);
  });
  // Not awaited yet: the application has to end first, then the frozen server is killed, and only
  // then can the stop be waited for.
  const stopped = application.stop();
  await application.ended();
  // It would hear of them yet, or never end.
  process.kill(serverPid!, 'SIGKILL');
  await stopped;

  const hasArrived = (id: string) => received().some((event) => event.event_id === id);
  // Makes sure that the events can only have come with the next start.
  expect(waiting.filter(hasArrived)).toEqual([]);
  await start(false);
  await untilReceived((events) => {
    expect(waiting.filter(hasArrived)).toEqual(waiting);
    // A trusted device signs in while the page is still loading, and is heard all the same.
    expect(events.filter((event) => event.event_name === 'container_viewed' && event.container === 'main_account')).toHaveLength(3);
  });
  // The server may have stored an event before the page hears of it, so the queue empties a little
  // later.
  await vi.waitFor(async () => expect((await queued()).filter((event) => waiting.includes(event.event_id))).toEqual([]));
});
