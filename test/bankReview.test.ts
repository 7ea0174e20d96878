/*
 * Takes a payment reported by a made-up bank through its review and into the ledger, using keys
 * alone once the review begins. Keys go to the focused element, so the test waits for the focus to
 * arrive before it types.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Application } from './application.ts';
import { linkAccount, tellBanks } from './steps/madeUpBanks.ts';
import { workspaceShows } from './steps/workspace.ts';

let application: Application;
let page: Page;

beforeAll(async () => {
  application = await Application.start({ demo: true });
  page = application.page;
  await workspaceShows(page);
});

afterAll(() => application.stop());

test('what a new bank reports is reviewed by keyboard alone, and stands in the ledger as it was typed', async () => {
  const account = await linkAccount(application);
  await tellBanks(application, { account, counterparty: 'NADIA KARIM', amount: '13.75' });
  await page.keyboard.press('Escape');

  // Out of reach until the settings have faded.
  await page.waitForFunction(() => {
    const choice = document.getElementById('reconciliationActivitySelect')!;
    choice.focus();
    return document.activeElement === choice;
  });
  for (const key of ['Enter', 'Enter']) await page.keyboard.press(key);
  // The bank reports the name in capitals; matching by hasText ignores case, so either spelling is
  // found.
  const record = page.locator('.bankReviewSummary', { hasText: 'Nadia Karim' });
  // Written while the ledger still fades, it is out of reach at first.
  await record.waitFor();
  await record.press('Enter');
  await page.waitForSelector('.bankReviewMerchantField:focus');
  // Selects the suggested name, so that typing replaces it instead of adding to it.
  await page.keyboard.press('Control+A');
  await page.keyboard.type('Nadia, for supper');
  // Pressed before a category is chosen, so this first try does not import but leads to the
  // missing field.
  await page.locator('.bankSyncReviewImport').press('Enter');
  // What is missing has the focus.
  await page.waitForSelector('[data-bank_review_category].is-focused');
  for (const key of ['Enter', 'Enter']) await page.keyboard.press(key);
  await page.locator('.bankSyncReviewImport').press('Enter');
  // The record leaves the list once it is imported, and the ledger is looked at after that.
  await page.waitForSelector('.bankReviewSummary', { state: 'detached' });
  await page.locator('[data-transaction_view="cashflow"]').press('Enter');
  const row = page.locator('#transactionContent > .rowContainer', { hasText: 'Nadia, for supper' });
  // The bank's 13.75 has no minus and so appears as money coming in.
  expect(await row.locator('.amount').textContent()).toBe('+ £13.75');
});
