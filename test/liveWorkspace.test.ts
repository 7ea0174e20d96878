import { join } from 'node:path';
import Database from 'better-sqlite3';
import { afterAll, beforeAll, expect, inject, test, vi } from 'vitest';
import { Application } from './application.ts';
import { askServer } from './steps/askServer.mjs';
import { workspaceShows } from './steps/workspace.ts';

let application: Application;

/** What the workspace has kept of the server's replies. */
function readCaches(): Promise<Record<string, string>> {
  return application.page.evaluate(() => Object.fromEntries(Object.entries(localStorage).filter(([key]) => key.startsWith('cache.'))));
}

async function saveElsewhere(kind: string, body: object): Promise<void> {
  expect(await askServer(application.page, `POST /insert/${kind}`, body)).toMatchObject({ success: true });
}

const saveCardElsewhere = (name: string) => saveElsewhere('card', { cards: { CREDIT: [], DEBIT: [name] } });
const readCards = async () => (await readCaches())['cache.bootstrap.cards'];

beforeAll(async () => {
  application = await Application.start({ demo: true });
  await workspaceShows(application.page);
});

afterAll(() => application.stop());

test('a change made elsewhere appears by itself, and nothing is fetched but what it touches', async () => {
  const before = await readCaches();
  await saveCardElsewhere('From afar');
  await vi.waitFor(async () => expect(await readCards()).toContain('From afar'));
  const after = await readCaches();
  const touched = Object.keys(after).filter((key) => key.startsWith('cache.bootstrap.') && after[key] !== before[key]);
  expect(touched).toEqual(['cache.bootstrap.cards']);
});

test('what closes the notifications doesn’t lie over what closes the window, which a second click would hit', async () => {
  const { page } = application;
  await page.click('#openNotifications');
  const { x, y, width, height } = (await page.locator('#closeNotificationHistory').boundingBox())!;
  await page.click('#closeNotificationHistory');
  const below = ([left, top]: number[]) => document.elementFromPoint(left!, top!)?.closest('#windowsIcons')?.id;
  expect(await page.evaluate(below, [x + width / 2, y + height / 2])).toBeUndefined();
});

test('a region chosen elsewhere changes the currency of every amount', async () => {
  // Prices of the holdings keep their exchange's currency.
  const panels = application.page.locator('financial-overview-container, transaction-container, transaction-graphs-container');
  const currencies = async () => new Set((await panels.allInnerTexts()).join().match(/[£€]/g));
  expect(await currencies()).toEqual(new Set('£'));
  await saveElsewhere('config', { feature_flag: { region: 'Germany' } });
  await vi.waitFor(async () => expect(await currencies()).toEqual(new Set('€')));
  await workspaceShows(application.page);
});

test('a server that stops and starts again under the workspace costs nothing', async () => {
  process.kill(application.serverPid!, 'SIGKILL');
  await vi.waitFor(() => saveCardElsewhere('After the break'));
  await vi.waitFor(async () => expect(await readCards()).toContain('After the break'));
});

test('a session that was ended on another device leads back to the sign-in page', async () => {
  const database = new Database(join(application.profile, 'server', 'lumeto.db'));
  database.exec('DELETE FROM sessions; DELETE FROM trusted_devices;');
  database.close();
  process.kill(application.serverPid!, 'SIGKILL');
  const message = application.page.locator('#signupErrorAlert');
  await vi.waitFor(
    async () => expect(await message.textContent({ timeout: 1000 })).toBe('Your session has expired. Please log in again.'),
    { timeout: 3 * inject('patienceMs') },
  );
});
