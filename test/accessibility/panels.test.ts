import { expect, test } from 'vitest';
import { click, findBarriers, openWorkspace, afterEscape, type Screens } from './barriers.ts';

test('nothing keeps anybody from what opens over the workspace', async () => {
  const found = await findBarriers(await openWorkspace(), [
    ['notifications', click('#openNotifications')],
    ['recent changes', afterEscape(click('#openRecentChanges'))],
    ['monthly report', afterEscape(click('#openMonthlyReport'))],
    ['months with a report', click('#monthlyReportPickerToggle')],
    ['documentation', afterEscape(afterEscape(click('#openDocs')))],
    ['settings', afterEscape(click('#settings'))],
    ...Array.from({ length: 8 }, (_, tab): Screens[number] => [
      `settings tab ${tab + 1}`,
      (page) => page.locator('.settingsOption').nth(tab).click(),
    ]),
    ['release notes', click('#settingsAppVersion')],
    [
      'product tour',
      afterEscape(async (page) => {
        await page.click('.settingsOption[data-settings-tab="help"]');
        await page.click('.helpTourButton[data-tour-scope="mainAccount"]');
        await page.waitForSelector('#productTourNext:focus');
      }),
    ],
  ]);
  expect(found).toEqual({});
});
