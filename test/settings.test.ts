import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Application } from './application.ts';
import { ada, setUp, signUp } from './steps/newUser.ts';
import { workspaceShows } from './steps/workspace.ts';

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
  });
}

async function signUpByCode(): Promise<void> {
  await signUp(page);
  await page.waitForSelector('#verificationDigit0:focus');
  await page.keyboard.type(await codeFor(ada.email));
  await page.keyboard.press('Enter');
}

const openTab = (id: string) => page.click(`.settingsOption[data-settings-tab="${id}"]`);

async function save(): Promise<void> {
  await page.click('#saveSettings');
  await page.waitForSelector('loader-container', { state: 'attached' });
  await workspaceShows(page);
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
  await signUpByCode();
  await setUp(page);

  await page.click('#settings');
  await page.fill('#settingsAccountUsername', 'ada_l');
  await page.fill('#settingsAccountEmail', 'lovelace@example.com');
  await page.fill('#settingsAccountCurrentPassword', ada.password);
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
  await page.fill('#userPassword', ada.password);
  await page.click('#login');
  await workspaceShows(page);
  await page.click('#settings');
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#settingsAccountEmail')?.value === 'lovelace@example.com');
  expect(await page.inputValue('#settingsAccountUsername')).toBe('ada_l');
  expect(await page.isChecked('#toggleLoans')).toBe(false);
  expect(await page.locator('#flexibleCategoryList .userCatType').allTextContents()).toContain('Pet Food');

  await page.click('#settingsDeleteAccount');
  await page.fill('#settingsDeleteAccountPassword', ada.password);
  await page.fill('#settingsDeleteAccountConfirmInput', 'DELETE');
  await page.click('#settingsDeleteAccountSubmit');
  await page.waitForSelector('auth-container .isActive .input', { state: 'visible' });
  expect(await page.evaluate(() => Object.keys(localStorage).filter((key) => key.startsWith('cache.') || key === 'username'))).toEqual([]);
});
