import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { settings } from '#settings';
import { Application } from './application.ts';

const password = 'Difference1';
let profile: string;
let application: Application;
let page: Page;

async function start(): Promise<void> {
  application = await Application.start({ profile, env: { LUMETO_VERIFY_EMAIL: '1' } });
  page = application.page;
  await page.emulateMedia({ colorScheme: null, reducedMotion: 'reduce' });
}

/** From the newest message to this address. */
function codeFor(address: string): Promise<string> {
  const outbox = join(profile, 'server', 'outbox');
  return vi.waitFor(() => {
    const messages = readdirSync(outbox).map((name) => readFileSync(join(outbox, name), 'utf8'));
    const message = messages.findLast((text) => text.includes(address));
    return /\b\d{5}\b/.exec(message ?? '')![0];
  }, 10_000);
}

async function workspaceShows(): Promise<void> {
  await page.waitForSelector('body.inWorkspace');
  await page.waitForSelector('loader-container', { state: 'detached' });
}

async function signUp(email: string): Promise<void> {
  for (const [id, text] of Object.entries({ newUsername: 'ada', newEmail: email, newPassword: password })) await page.fill(`#${id}`, text);
  await page.check('#termsAgreement');
  await page.click('#signup');
  await page.waitForSelector('#verificationDigit0:focus');
  await page.keyboard.type(await codeFor(email));
  await page.keyboard.press('Enter');
  await page.waitForSelector('body.inWorkspace');
}

/** Answers the set-up's questions without its pages. */
async function setUp(): Promise<void> {
  const cards = { DEBIT: ['Monzo'], CREDIT: [] };
  const answers = { region: 'United Kingdom', baseline: '100.00', reserve: '0.00', year: 2026, cards, bankMappings: [] };
  for (const [path, body] of Object.entries({ '/onboarded': answers, '/intro/seen': {} })) {
    const request = { url: `https://${settings.apiHost}${path}`, method: 'POST', body: JSON.stringify(body) };
    const headers = "{ 'Content-Type': 'application/json', 'X-CSRF-Token': localStorage.getItem('csrfToken') }";
    await page.evaluate(`network.lumetoRequest({ ...${JSON.stringify(request)}, headers: ${headers} })`);
  }
  await page.reload();
  await workspaceShows();
}

const openTab = (id: string) => page.click(`.settingsOption[data-settings-tab="${id}"]`);

async function save(): Promise<void> {
  await page.click('#saveSettings');
  await page.waitForSelector('loader-container', { state: 'attached' });
  await workspaceShows();
}

beforeEach(async () => {
  profile = mkdtempSync(join(tmpdir(), 'lumeto-test-'));
  await start();
});

afterEach(async () => {
  await application.stop();
  rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
});

test('what is saved in the settings is found again after a restart, until the account is deleted', async () => {
  await signUp('ada@example.com');
  await setUp();

  await page.click('#settings');
  await page.fill('#settingsAccountUsername', 'ada_l');
  await page.fill('#settingsAccountEmail', 'lovelace@example.com');
  await page.fill('#settingsAccountCurrentPassword', password);
  await openTab('interface');
  await page.uncheck('#toggleLoans');
  await openTab('categories');
  await page.fill('#categoryNameInput', 'pet food');
  await page.keyboard.press('Enter');
  expect(await page.isVisible('#saveSettings')).toBe(false);

  await openTab('account');
  await page.click('#settingsAccountVerifyEmail');
  await page.waitForSelector('#settingsEmailVerificationDigit0:focus');
  const code = await codeFor('lovelace@example.com');
  await page.evaluate((text) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', `Your code: ${text}`);
    document.activeElement!.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  }, code);
  await page.waitForSelector('#settingsEmailVerificationPopup', { state: 'hidden' });
  await save();

  await application.stop();
  await start();
  await page.fill('#userEmail', 'lovelace@example.com');
  await page.fill('#userPassword', password);
  await page.click('#login');
  await workspaceShows();
  await page.click('#settings');
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#settingsAccountEmail')!.value === 'lovelace@example.com');
  expect(await page.inputValue('#settingsAccountUsername')).toBe('ada_l');
  expect(await page.isChecked('#toggleLoans')).toBe(false);
  expect(await page.locator('#flexibleCategoryList .userCatType').allTextContents()).toContain('Pet Food');

  await page.click('#settingsDeleteAccount');
  await page.fill('#settingsDeleteAccountPassword', password);
  await page.fill('#settingsDeleteAccountConfirmInput', 'DELETE');
  await page.click('#settingsDeleteAccountSubmit');
  await page.waitForSelector('auth-container .isActive .input', { state: 'visible' });
  expect(await page.evaluate(() => Object.keys(localStorage).filter((key) => key.startsWith('cache.') || key === 'username'))).toEqual([]);
});
