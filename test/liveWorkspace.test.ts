import { join } from 'node:path';
import Database from 'better-sqlite3';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { settings } from '#settings';
import { Application } from './application.ts';

let application: Application;

/** What the workspace has kept of the server's replies. */
function readCaches(): Promise<Record<string, string>> {
  return application.page.evaluate(() => Object.fromEntries(Object.entries(localStorage).filter(([key]) => key.startsWith('cache.'))));
}

/** Saves a card past the workspace's own services, as another device would. */
async function saveCardElsewhere(name: string): Promise<void> {
  const request = {
    url: `https://${settings.apiHost}/insert/card`,
    method: 'POST',
    body: JSON.stringify({ cards: { CREDIT: [], DEBIT: [name] } }),
  };
  const status = await application.page.evaluate(async (options) => {
    const headers = { 'Content-Type': 'application/json', 'X-CSRF-Token': localStorage.getItem('csrfToken') ?? '' };
    return (await window.network!.lumetoRequest({ ...options, headers })).statusCode;
  }, request);
  expect(status).toBe(200);
}

const readCards = async () => (await readCaches())['cache.bootstrap.cards'];
const soon = { timeout: 20_000, interval: 100 };

beforeAll(async () => {
  application = await Application.start({ demo: true });
  await application.page.waitForSelector('tool-bar-container > *', { state: 'attached' });
  await application.page.waitForSelector('loader-container', { state: 'detached' });
});

afterAll(() => application.stop());

test('a change made elsewhere appears by itself, and nothing is fetched but what it touches', async () => {
  const before = await readCaches();
  await saveCardElsewhere('From afar');
  await vi.waitFor(async () => expect(await readCards()).toContain('From afar'), soon);
  const after = await readCaches();
  const touched = Object.keys(after).filter((key) => key.startsWith('cache.bootstrap.') && after[key] !== before[key]);
  expect(touched).toEqual(['cache.bootstrap.cards']);
});

test('a server that stops and starts again under the workspace costs nothing', async () => {
  process.kill(application.serverPid!, 'SIGKILL');
  await vi.waitFor(() => saveCardElsewhere('After the break'), soon);
  await vi.waitFor(async () => expect(await readCards()).toContain('After the break'), soon);
});

test('a session that was ended on another device leads back to the sign-in page', async () => {
  const database = new Database(join(application.profile, 'server', 'lumeto.db'));
  database.exec('DELETE FROM sessions; DELETE FROM trusted_devices;');
  database.close();
  process.kill(application.serverPid!, 'SIGKILL');
  const message = application.page.locator('#signupErrorAlert');
  await vi.waitFor(
    async () => expect(await message.textContent({ timeout: 1000 })).toBe('Your session has expired. Please log in again.'),
    { timeout: 40_000 },
  );
});
