import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { dayOf } from '#domain/dates';
import { demoData, demoLedger } from '#server/demo/demoData';
import { Application } from './application.ts';
import { askServer } from './steps/askServer.mjs';
import { ledgerShows, showAllYears } from './steps/workspace.ts';

let application: Application;

beforeAll(async () => {
  application = await Application.start({ demo: true, values: ['--size', '1440x2000'] });
  await application.page.emulateMedia({ colorScheme: null, reducedMotion: 'reduce' });
  await ledgerShows(application.page);
});
afterAll(() => application?.stop());

const expectText = (selector: string, text: string) =>
  vi.waitFor(async () => expect(await application.page.textContent(selector)).toBe(text), { interval: 50 });

/** Opens the menu of the first row that has such a badge or none, and chooses. */
async function choose(row: string, choice: string): Promise<void> {
  const { page } = application;
  await page.locator(row).first().hover();
  await page.locator(row).first().locator('.rowDropDownMenuIcon').click();
  await page.locator('.transactionDetachedOverlay .menuItem', { hasText: choice }).click();
}

test('a payment is found, read and deleted; what the server never heard of comes back', async () => {
  const { page } = application;
  // A year of instalments for one bill, among the ordinary bills of the same merchant.
  const count = demoLedger(demoData(dayOf(new Date()))).filter(({ name }) => name === 'Octopus Energy').length;
  const expectCount = (left: number) => expectText('#transactionSummaryMeta', `${left} matching entries`);
  await page.click('#toolbarSearchToggle');
  await page.fill('#searchSpending', 'octopus');
  await showAllYears(page);
  await expectCount(count);

  const bill = '#transactionContent > .rowContainer:not(:has(.dpaIndicator))';
  await page.locator(bill).first().locator('.rowTexts').click();
  await page.locator(`${bill} .transactionDetails`, { hasText: 'Bills' }).first().waitFor();

  await choose('#transactionContent > .rowContainer:has(.dpaIndicator)', 'Delete All');
  await page.locator('.transactionDetachedOverlay .menuItem', { hasText: 'for Good?' }).click();
  await expectCount(count - 12);
  const before = await page.textContent('#disposableValue');

  process.kill(application.serverPid!, 'SIGSTOP');
  await choose(bill, 'Delete');
  await page.locator('.transactionDetachedOverlay .menuItem', { hasText: 'for Good?' }).click();
  await expectCount(count - 13);
  process.kill(application.serverPid!, 'SIGKILL');
  await expectCount(count - 12);
  await expectText('#disposableValue', before!);
});

test('a payment is changed where it stands, in every figure as the server has it', async () => {
  const { page } = application;
  const amounts = async (): Promise<number[]> =>
    (await askServer(page, 'GET /api/transactions/bootstrap')).transaction.map(({ amount }: { amount: number }) => amount);
  // The server has been ended before, and may still be starting again.
  await vi.waitFor(amounts);
  const shell = '#transactionContent > .rowContainer[data-name="row_Shell"]';
  await page.click('#toolbarSearchToggle');
  await page.fill('#searchSpending', 'shell');
  await showAllYears(page);
  await page.locator(shell).first().waitFor();
  const before = await page.textContent('#disposableValue');
  await choose(shell, 'Edit');
  await page.fill('#editAmount', '850,20');
  await page.keyboard.press('Control+s');
  await page.locator(shell, { hasText: '- £850.20' }).waitFor();
  await vi.waitFor(async () => expect(await page.textContent('#disposableValue')).not.toBe(before));
  const after = await page.textContent('#disposableValue');
  await vi.waitFor(async () => expect(await amounts()).toContain(850.2));

  await page.reload();
  await expectText('#disposableValue', after!);
});
