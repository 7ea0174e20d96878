import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Application } from './application.ts';

let application: Application;
let page: Page;

/** Tells the made-up banks what to do, from outside the application. */
async function tellBanks(words: Record<string, string>): Promise<string> {
  const [address = ''] = /http:\S+\/banks/.exec(application.output) ?? [];
  const reply = await fetch(address, { method: 'POST', body: new URLSearchParams(words) });
  return reply.text();
}

async function approveAt(button: string): Promise<void> {
  const [consent] = await Promise.all([page.context().waitForEvent('page'), page.click(button)]);
  await consent.click('button[value=approve]');
  await page.waitForSelector('#bankConnectionPopup', { state: 'hidden' });
}

beforeAll(async () => {
  application = await Application.start({ demo: true });
  page = application.page;
  await page.waitForSelector('loader-container', { state: 'detached' });
});

afterAll(() => application.stop());

test('a bank is linked from the settings, loses its access, and comes back with what was missed', async () => {
  await page.click('#settings');
  await page.click('[data-settings-tab="connected-accounts"]');
  await page.waitForSelector('#bankInstitution:not([disabled])');
  await page.click('#bankInstitution');
  await page.keyboard.type('Monzo');
  await page.keyboard.press('Enter');
  await approveAt('#openBankingConnect');
  await page.getByText('Monzo Bank Limited account').waitFor();

  const [, account = ''] = /name="account" value="([^"]+)/.exec(await tellBanks({ days: '0' })) ?? [];
  await tellBanks({ account, mood: 'ended' });
  await page.getByText('Access expired').waitFor();
  await tellBanks({ account, counterparty: 'MISSED', amount: '-4.20' });
  await approveAt('.reconnectConnection');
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
