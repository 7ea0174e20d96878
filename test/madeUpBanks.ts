import type { Page } from 'playwright-core';
import type { Application } from './application.ts';

/** Tells the made-up banks what to do, from outside the application; answers with their page. */
export async function tellBanks(application: Application, words?: Record<string, string>): Promise<string> {
  const [address = ''] = /http:\S+\/banks/.exec(application.output) ?? [];
  const reply = await fetch(address, words && { method: 'POST', body: new URLSearchParams(words) });
  return reply.text();
}

export async function approveAt(page: Page, button: string): Promise<void> {
  const [consent] = await Promise.all([page.context().waitForEvent('page'), page.click(button)]);
  await consent.click('button[value=approve]');
  await page.waitForSelector('#bankConnectionPopup', { state: 'hidden' });
}

/** Links a bank in the settings, which stay open, and answers with its account. */
export async function linkBank(application: Application): Promise<string> {
  const { page } = application;
  await page.click('#settings');
  await page.click('[data-settings-tab="connected-accounts"]');
  await page.waitForSelector('#bankInstitution:not([disabled])');
  await page.click('#bankInstitution');
  await page.keyboard.type('Monzo');
  await page.keyboard.press('Enter');
  await approveAt(page, '#openBankingConnect');
  await page.getByText('Monzo Bank Limited account').waitFor();
  const [, account = ''] = /name="account" value="([^"]+)/.exec(await tellBanks(application)) ?? [];
  return account;
}
