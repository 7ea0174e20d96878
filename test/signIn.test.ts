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

async function start(env: Record<string, string> = {}): Promise<Page> {
  application = await Application.start({ profile, env });
  await application.page.emulateMedia({ colorScheme: null, reducedMotion: 'reduce' });
  return application.page;
}

async function signIn(page: Page, password: string): Promise<void> {
  await page.fill('#userEmail', ada.email);
  await page.fill('#userPassword', password);
  await page.click('#login');
}

async function signOut(page: Page): Promise<void> {
  await page.click('#logout');
  await page.waitForSelector('auth-container .isActive .input', { state: 'visible' });
}

const cookies = async (page: Page) => (await page.context().cookies()).map(({ name }) => name).sort();
const message = (page: Page) => page.locator('#signupErrorAlert[data-state=open]').textContent();

/** The newest code that has arrived by mail, if it isn't this one. */
function nextCode(before = ''): Promise<string> {
  const outbox = join(profile, 'server', 'outbox');
  return vi.waitFor(() => {
    const newest = readdirSync(outbox).sort().at(-1) ?? '';
    const [code] = /\b\d{5}\b/.exec(readFileSync(join(outbox, newest), 'utf8')) ?? [''];
    // A message that is still being written has none.
    expect(['', before]).not.toContain(code);
    return code;
  });
}

beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'lumeto-sign-in-'));
});

afterEach(async () => {
  await application.stop();
  rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
});

test('a trusted device opens the workspace without a password, until the user signs out', async () => {
  let page = await start();
  await signUp(page);
  await setUp(page);
  expect(await cookies(page)).toEqual(['lumeto_auth']);
  await signOut(page);

  await page.check('#rememberMe');
  await signIn(page, ada.password);
  await workspaceShows(page);
  await page.reload();
  await workspaceShows(page);
  await application.stop();

  page = await start();
  await workspaceShows(page);
  await signOut(page);
  expect(await cookies(page)).toEqual([]);
  // The next page has begun to count its own use, under a new hash; the wizard, left midway here, keeps its answers.
  expect(await page.evaluate('Object.keys(localStorage).filter((key) => !/^(qem|onboarding.draft)\\./.test(key))')).toEqual([]);
  await application.stop();

  page = await start();
  await page.waitForSelector('auth-container .isActive .input', { state: 'visible' });
  expect(await page.textContent('#signupErrorAlert')).toBe('');
});

test('codes by mail prove an address and replace a forgotten password', async () => {
  const page = await start({ LUMETO_VERIFY_EMAIL: '1' });
  await signUp(page);
  await page.waitForSelector('#verificationDigit0:focus');
  const code = await nextCode();
  await page.keyboard.type(code === '00000' ? '11111' : '00000');
  await page.keyboard.press('Enter');
  expect(await message(page)).toContain('not correct');
  await page.waitForSelector('#verificationDigit0:focus');
  await page.keyboard.type(code);
  await page.keyboard.press('Enter');
  await setUp(page);
  await signOut(page);

  await page.click('#forgotPage');
  await page.fill('#forgotEmail', ada.email);
  await page.keyboard.press('Enter');
  await page.waitForSelector('#verificationDigit0:focus');
  await page.keyboard.type(await nextCode(code));
  await page.keyboard.press('Enter');
  await page.fill('#resetPasswordInput', 'Difference2');
  await page.keyboard.press('Enter');
  await page.waitForSelector('#userPassword:focus');
  await signIn(page, ada.password);
  await page.getByText('Incorrect email or password.').waitFor();
  await signIn(page, 'Difference2');
  await workspaceShows(page);
});

test('without the server the window is covered, and freed when it answers again', async () => {
  const page = await start();
  await signUp(page);
  await setUp(page);

  const server = application.serverPid!;
  // Again and again: when the shell that began the tests ends, the system wakes what is stopped.
  const cover = async () => {
    process.kill(server, 'SIGSTOP');
    await page.evaluate("window.dispatchEvent(new Event('offline'))");
    return page.locator('#noConnectionBlocker:focus').count();
  };
  await expect.poll(cover).toBe(1);
  process.kill(server, 'SIGCONT');
  await page.waitForSelector('#noConnectionBlocker', { state: 'hidden' });
  await signOut(page);
});
