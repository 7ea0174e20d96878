import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { Application } from './application.ts';
import { choose, ledgerShows } from './steps/workspace.ts';

let application: Application;

beforeAll(async () => {
  application = await Application.start({ demo: true, values: ['--size', '1440x900'] });
  await application.page.emulateMedia({ colorScheme: null, reducedMotion: 'reduce' });
  await ledgerShows(application.page);
});
afterAll(() => application?.stop());

const number = async (selector: string) => Number((await application.page.textContent(selector))!.replaceAll(/[^\d.]/g, ''));
const expectNumber = (selector: string, value: number) =>
  vi.waitFor(async () => expect(await number(selector)).toBeCloseTo(value, 2), { interval: 50 });

const rowsOf = (merchant: string) => application.page.locator('#transactionContent > .rowContainer', { hasText: merchant });

test('a payment stands in its place at once, and only once though the server falls over while it is stored', async () => {
  const { page } = application;
  const [free, rows] = [await number('#disposableValue'), await number('#transactionSummaryMeta')];
  await choose(page, '#selectLedger', 'spending');
  await page.locator('#merchantInput').pressSequentially('mcdonalds');
  await page.locator('.merchantSuggested', { hasText: "McDonald's" }).waitFor();
  await page.keyboard.press('Enter');
  await page.locator('#inputAmount').pressSequentially('8,40');
  await choose(page, '#category', 'Eating Out');
  await choose(page, '#cardType', 'Monzo');
  await page.focus('#inputAmount');

  process.kill(application.serverPid!, 'SIGSTOP');
  await page.keyboard.press('Enter');
  await rowsOf("McDonald's").waitFor();
  await expectNumber('#disposableValue', free - 8.4);
  process.kill(application.serverPid!, 'SIGKILL');

  // A busy computer may take longer to start a server than anybody waits: then a notification says so in the end, and goes into the history.
  await page
    .getByText(/McDonald's.* (?:added|is in your ledger)/)
    .first()
    .waitFor({ state: 'attached' });
  await page.reload();
  await ledgerShows(page);
  await rowsOf("McDonald's").waitFor();
  expect([await rowsOf("McDonald's").count(), (await number('#transactionSummaryMeta')) - rows]).toEqual([1, 1]);
  await expectNumber('#disposableValue', free - 8.4);
});
