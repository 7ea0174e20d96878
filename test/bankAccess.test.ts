/*
 * Follows one bank link through its life in the running demo: linked, expired, approved again and
 * caught up. The made-up bank is told what to do from outside, while the page is watched for the
 * consequences, and at the end the server is asked for its own view.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Application } from './application.ts';
import { askServer } from './steps/askServer.mjs';
import { approveAt } from './steps/linkBank.mjs';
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

test('a bank is linked from the settings, loses its access, and comes back with what was missed', async () => {
  const account = await linkAccount(application);
  await tellBanks(application, { account, mood: 'ended' });
  // The page must have noticed the end of access before the payment is reported, so that the
  // payment falls into the gap.
  await page.getByText('Access expired').waitFor();
  await tellBanks(application, { account, counterparty: 'MISSED', amount: '-4.20' });
  await approveAt(page, '.reconnectConnection');
  await page.click('.recoverBankActivity');
  await page.waitForSelector('#bankRecoveryReview:focus');
  // The key goes to whatever has the focus, hence the wait for the review to take it.
  await page.keyboard.press('Enter');
  await page.waitForSelector('.recoverBankActivity', { state: 'detached' });

  const { accounts } = await askServer(page, 'GET /api/bank-sync/status');
  // The array has to match in length too, so exactly one account may be linked. Of the count, it
  // is asked that it be a number.
  expect(accounts).toMatchObject([{ connectionActive: true, counts: { needs_review: expect.any(Number) } }]);
});
