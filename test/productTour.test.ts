import { afterEach, expect, test } from 'vitest';
import { Application } from './application.ts';
import { choose, ledgerShows } from './steps/workspace.ts';

let application: Application;

afterEach(() => application.stop());

test('a short tour shows a made-up household, and gives the workspace back as it was', async () => {
  application = await Application.start({ demo: true });
  const { page } = application;
  // Without their numbers: new from a bank, a row has a mark in the place of its own until it was seen.
  const rows = async () => (await page.locator('#transactionContent :is(.rowTexts, .amount)').allInnerTexts()).join('\n');
  const otherRows = () => page.locator('#transactionContent > .rowContainer:not([data-name="row_Tesco"])').count();
  // Replies are kept as they come, the long ones once the page is idle.
  const kept = () =>
    page.evaluate(() =>
      Object.keys(localStorage)
        .filter((key) => !/^(qem|cache)\./.test(key))
        .sort(),
    );
  await ledgerShows(page);

  await page.click('#showRestEasyBtn');
  await page.click('#toolbarSearchToggle');
  await page.fill('#searchSpending', 'tesco');
  await expect.poll(otherRows).toBe(0);
  await choose(page, '#selectLedger', 'income');
  await page.fill('#inputAmount', '850.20');
  const [rowsBefore, keptBefore] = [await rows(), await kept()];
  expect(rowsBefore).toContain('Tesco');

  await page.click('#settings');
  await page.click('.settingsOption[data-settings-tab="help"]');
  await page.click('.helpTourButton[data-tour-scope="mainAccount"]');
  await page.waitForSelector('#productTourNext:focus');
  expect(await page.textContent('#productTourTitle')).toBe('Main Account');
  expect(await otherRows()).toBeGreaterThan(0);

  await page.keyboard.press('ArrowRight');
  await expect.poll(() => page.textContent('#productTourTitle')).toBe('End of Main Account Tour');
  await page.click('#productTourNext');
  await page.waitForSelector('#productTourContainer[data-tour-state="hidden"]', { state: 'attached' });
  expect([await rows(), await kept()]).toEqual([rowsBefore, keptBefore]);
  expect([await page.inputValue('#searchSpending'), await page.inputValue('#inputAmount')]).toEqual(['tesco', '850.20']);
  expect(await page.isVisible('#restEasyGraphPanel')).toBe(true);
});
