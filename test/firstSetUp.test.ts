import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Application } from './application.ts';
import { askServer } from './steps/askServer.mjs';
import { signUp } from './steps/newUser.ts';

let application: Application;
let page: Page;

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
  await signUp(page);
  await page.waitForSelector('#nextOnboardPage:focus');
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
  await choose('#OB_bankInstitution', 'Practice');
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
  expect(await askServer(page, 'GET /api/financial/summary')).toMatchObject({ disposable: 3799.5, netWorth: 5000 });
  expect(await askServer(page, 'GET /account')).toMatchObject({ hasSeenIntro: true });
  expect((await askServer(page, 'GET /api/bank-sync/status')).accounts).toMatchObject([
    { configuredCard: 'Monzo', connectionActive: true },
  ]);
});
