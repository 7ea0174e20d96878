import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Application } from './application.ts';
import { approveAt, linkBank, tellBanks } from './madeUpBanks.ts';

let application: Application;
let page: Page;

beforeAll(async () => {
  application = await Application.start({ demo: true });
  page = application.page;
  await page.waitForSelector('loader-container', { state: 'detached' });
});

afterAll(() => application.stop());

test('a bank is linked from the settings, loses its access, and comes back with what was missed', async () => {
  const account = await linkBank(application);
  await tellBanks(application, { account, mood: 'ended' });
  await page.getByText('Access expired').waitFor();
  await tellBanks(application, { account, counterparty: 'MISSED', amount: '-4.20' });
  await approveAt(page, '.reconnectConnection');
  await page.click('.recoverBankActivity');
  await page.waitForSelector('#bankRecoveryReview:focus');
  await page.keyboard.press('Enter');
  await page.waitForSelector('.recoverBankActivity', { state: 'detached' });

  const url = 'https://api.lumeto.localhost/api/bank-sync/status';
  const { accounts } = await page.evaluate(
    async (address) => JSON.parse((await window.network!.lumetoRequest({ url: address })).body),
    url,
  );
  expect(accounts).toMatchObject([{ connectionActive: true, counts: { needs_review: expect.any(Number) } }]);
});
