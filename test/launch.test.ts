import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test, vi } from 'vitest';
import { isAlive } from '../scripts/setup/lock.mjs';
import { Application, type ApplicationOptions } from './application.ts';
import { choose, ledgerShows } from './steps/workspace.ts';

function newProfile(): string {
  const profile = mkdtempSync(join(tmpdir(), 'lumeto-launch-'));
  onTestFinished(() => rmSync(profile, { recursive: true, force: true, maxRetries: 5 }));
  return profile;
}

/** Ends with its test, also when that fails half way. */
function launch(options: ApplicationOptions): Application {
  const application = Application.launch(options);
  onTestFinished(() => application.stop());
  return application;
}

async function start(options: ApplicationOptions): Promise<Application> {
  const application = await Application.start(options);
  onTestFinished(() => application.stop());
  return application;
}

test('a second launch hands its address over to the first and ends', async () => {
  const profile = newProfile();
  const first = await start({ profile });
  await first.page.evaluate(() => window.reviewLink?.onOpen(() => Object.assign(window, { isReviewAsked: true })));

  const second = launch({ profile, values: ['lumeto://settings/review'] });
  expect(await second.ended()).toBe(0);
  await first.page.waitForFunction(() => 'isReviewAsked' in window);
  expect(await first.page.evaluate(() => window.reviewLink?.takePending())).toBe(true);
});

test('a start without a working browser ends with a word on it, and the next one works', async () => {
  const profile = newProfile();
  const broken = launch({ profile, env: { LUMETO_BROWSER: process.execPath } });
  expect(await broken.ended()).toBe(1);
  expect(broken.output).toContain('browser');

  await start({ profile });
});

test.each(['the application', 'its browser'])(
  'When %s is killed nothing of it goes on, and the next start works at once',
  async (victim) => {
    const profile = newProfile();
    const application = await start({ profile });
    // Its server starts once the sign-in page stands.
    await vi.waitFor(() => expect(application.serverPid).toBeDefined());
    const pids = [application.process.pid, application.browserPid, application.serverPid].map(Number);
    const [hostPid, browserPid] = pids;
    expect(pids.every((pid) => pid > 0 && isAlive(pid))).toBe(true);

    process.kill(victim === 'its browser' ? browserPid! : hostPid!, 'SIGKILL');
    await start({ profile });
    await vi.waitFor(() => expect(pids.filter(isAlive)).toEqual([]));
  },
);

test('a payment that got no answer is in the ledger once, though everything ends; what was half typed goes with the window', async () => {
  const options = { profile: newProfile(), demo: true };
  const { page, serverPid, process: host } = await start(options);
  await ledgerShows(page);
  await choose(page, '#selectLedger', 'spending');
  await page.fill('#merchantInput', 'Zorba');
  await page.fill('#inputAmount', '12,50');
  await choose(page, '#category', 'Eating Out');
  await choose(page, '#cardType', 'Monzo');
  process.kill(serverPid!, 'SIGSTOP');
  await page.click('#addToLedger');
  await page.fill('#merchantInput', 'Half typed');
  // The browser writes down what a page keeps every few seconds.
  await page.waitForTimeout(8000);
  process.kill(serverPid!, 'SIGKILL');
  process.kill(host.pid!, 'SIGKILL');

  const payments = (shown: Page) => shown.locator('#transactionContent > .rowContainer', { hasText: 'Zorba' }).count();
  for (const _start of [1, 2]) {
    const next = await start(options);
    await ledgerShows(next.page);
    await vi.waitFor(async () => expect(await payments(next.page)).toBe(1));
    expect(await next.page.locator('#merchantInput').isVisible()).toBe(false);
    await next.stop('SIGTERM');
  }
});

test('the system’s own way to close the window asks first, where settings are unsaved', async () => {
  const application = await start({ profile: newProfile(), demo: true });
  const { page } = application;
  await ledgerShows(page);
  await page.click('#settings');
  await page.click('.settingsOption[data-settings-tab="interface"]');
  await page.locator('#settingsPage input[type=checkbox]:visible').first().dispatchEvent('click');
  await page.locator('#saveSettings[data-shown=true]').waitFor();
  // The page tells its browser a moment after the click; no hand closes the window that soon.
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve)));
  // Without a listener the browser's driver would answer in place of the host, and let the window go.
  page.on('dialog', () => {});
  await page.close({ runBeforeUnload: true });
  await page.click('#discardSettingsChanges');
  expect(await application.ended()).toBe(0);
});
