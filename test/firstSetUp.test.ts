import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Application } from './application.ts';

let application: Application;
let page: Page;

async function signUp(): Promise<void> {
  await page.fill('#newUsername', 'ada');
  await page.fill('#newEmail', 'ada@example.com');
  await page.fill('#newPassword', 'Difference1');
  await page.check('#termsAgreement');
  await page.click('#signup');
  await page.waitForSelector('#nextOnboardPage:focus');
}

/** By the keys alone: the select has the focus once there is something to choose. */
async function choose(select: string, words: string): Promise<void> {
  await page.waitForSelector(`${select}.is-focused`);
  await page.keyboard.press('Enter');
  await page.keyboard.type(words);
  await page.keyboard.press('Enter');
}

/** The page that the application opens for the bank or the brokerage. */
async function openedBy(button: string): Promise<Page> {
  const [opened] = await Promise.all([page.context().waitForEvent('page'), page.click(button)]);
  return opened;
}

beforeEach(async () => {
  application = await Application.start();
  page = application.page;
});

afterEach(() => application.stop());

test('a new user sets up an account, links a bank and lands in the workspace', async () => {
  await signUp();
  await page.keyboard.press('Enter');
  await choose('#OB_region', 'United King');
  await page.click('#nextOnboardPage');
  await page.keyboard.type('5000');
  await page.keyboard.press('Tab');
  await page.keyboard.type('1200.5');
  await page.keyboard.press('Enter');

  await page.fill('#OB_bankName', 'Monzo');
  for (const key of ['Shift+Tab', 'Enter', 'End', 'Enter', 'Tab', 'Enter']) await page.keyboard.press(key);

  await page.click('.OB_connectBankAccount');
  await choose('#OB_bankInstitution', 'Monzo');
  const consent = await openedBy('#OB_openBankingConnect');
  await consent.click('button[value=approve]');
  await page.waitForSelector('.OB_connectBankAccount[data-connection-state=connected]');

  await page.click('#nextOnboardPage');
  await page.getByRole('button', { name: 'Finish' }).click();
  await page.waitForSelector('loader-container', { state: 'attached' });
  await page.waitForSelector('loader-container', { state: 'detached' });
  expect(await page.locator('on-boarding-container').count()).toBe(0);
  await page.getByText('5,000.00').first().waitFor();
  await page.waitForSelector('#introStartTourButton:focus');
  await page.click('#introSkipButton');
  await page.waitForSelector('#introContainer', { state: 'hidden' });
  const read = (path: string) =>
    page.evaluate(async (url) => JSON.parse((await window.network!.lumetoRequest({ url })).body), `https://api.lumeto.localhost${path}`);
  expect(await read('/api/financial/summary')).toMatchObject({ disposable: 3799.5, netWorth: 5000 });
  expect(await read('/account')).toMatchObject({ hasSeenIntro: true });
  expect((await read('/api/bank-sync/status')).accounts).toMatchObject([{ configuredCard: 'Monzo', connectionActive: true }]);
});
