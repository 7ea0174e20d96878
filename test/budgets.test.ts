/*
 * Makes a budget in the running demo and follows what is left of it: against the ledger's own sum,
 * after a payment sent straight to the server, and after the page has been loaded anew. Amounts
 * are compared in whole pence, and retried, because the figures on the page count towards their
 * value.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { Application } from './application.ts';
import { askServer } from './steps/askServer.mjs';
import { workspaceShows } from './steps/workspace.ts';

let application: Application;

/**
 * '£5,000.50' loses all but digits and the point and becomes 500050. Rounding is needed as 1.15 *
 * 100 falls just short of 115. A minus is lost as well, so spending counts as a positive amount.
 */
const pence = (text: string): number => Math.round(Number(text.replaceAll(/[^\d.]/g, '')) * 100);
const soon = { interval: 50 };

/**
 * Needed after the start and again after the reload, when the previews have to be drawn afresh.
 */
async function openWorkspace(): Promise<void> {
  await workspaceShows(application.page);
  await application.page.waitForSelector('.previewBudget');
}

/** What is left of a budget on the preview, as soon as it has counted to its end. */
async function expectLeft(name: string, left: number): Promise<void> {
  const balance = application.page.locator(`[data-preview_budget_key="${name}"] .previewRightBalanceValue`);
  await vi.waitFor(async () => expect(pence(await balance.innerText())).toBe(left), soon);
}

beforeAll(async () => {
  application = await Application.start({ demo: true, values: ['--size', '1440x900'] });
  await openWorkspace();
});

afterAll(() => application.stop());

test('a new budget counts what the ledger shows, hears of other devices, and is there after a restart', async () => {
  const { page } = application;
  await page.click('#expandBudgetsIcon');
  await page.click('#newBudget');
  await page.fill('#nameOfBudget', 'Table');
  await page.fill('#budgetAmount', '5,000.50');
  for (const category of ['Groceries', 'Eating Out']) await page.click(`#newBudgetCategories label:has-text("${category}")`);
  await page.click('#saveNewBudget');

  await page.click('[data-budget_card="Table"] .budgetViewTransactions');
  const headline = page.locator('#transactionSummaryHeadlineValue');
  const readLeft = () => page.innerText('[data-preview_budget_key="Table"] .previewRightBalanceValue');
  // Spent and left must add up to the whole budget, such as 320.10 and 4,680.40 to 5,000.50. Both
  // are read anew at every try, since either may still be counting.
  await vi.waitFor(async () => expect(pence(await headline.innerText()) + pence(await readLeft())).toBe(500_050), soon);
  const left = pence(await readLeft());

  // As another device would.
  const [card] = (await askServer(page, 'GET /api/cards')).cards.DEBIT;
  const payment = { name: 'Corner Shop', category: 'Groceries', card, region: 'United Kingdom', isDpa: '0', description: '' };
  // Today's date with the day first, as in 31/12/2030.
  const date = new Date().toLocaleDateString('en-GB');
  expect(await askServer(page, 'POST /insert/spending', { ...payment, amount: 12.34, date })).toMatchObject({ success: true });
  // Nothing has been reloaded yet, so the page must have heard of the 12.34 by itself.
  await expectLeft('Table', left - 1234);

  // Loads the page alone; the application keeps running, and the figure has to come back from what
  // it has stored.
  await page.reload();
  await openWorkspace();
  await expectLeft('Table', left - 1234);
});
