/*
 * Looks for accessibility barriers in the panels that open over the workspace, and in the settings
 * with the places reached from them. openPanel waits until the focus is inside a panel, so that
 * neither the look nor the next Escape comes too early.
 */
import { expect, test } from 'vitest';
import { afterEscape, click, findBarriers, openPanel, openWorkspace, type Screens } from './barriers.ts';

test('nothing keeps anybody from what opens over the workspace', async () => {
  // The documentation presses Escape twice, as both the monthly report and its list of months are
  // open by then.
  const found = await findBarriers(await openWorkspace(), [
    ['notifications', openPanel('#openNotifications', '#notificationHistory')],
    ['recent changes', afterEscape(openPanel('#openRecentChanges', '#recentChangesContainer'))],
    ['monthly report', afterEscape(openPanel('#openMonthlyReport', '#monthlyReportContainer'))],
    ['months with a report', click('#monthlyReportPickerToggle')],
    ['documentation', afterEscape(afterEscape(openPanel('#openDocs', '#docsSideContainer')))],
  ]);
  expect(found).toEqual({});
});

test('nothing keeps anybody from the settings and what they lead to', async () => {
  // The tabs are counted from 0 but named from 1, so the first is 'settings tab 1' and the eighth
  // has index 7.
  const found = await findBarriers(await openWorkspace(), [
    ['settings', openPanel('#settings', '#settingsContainer')],
    ...Array.from({ length: 8 }, (_, tab): Screens[number] => [
      `settings tab ${tab + 1}`,
      (page) => page.locator('.settingsOption').nth(tab).click(),
    ]),
    ['release notes', openPanel('#settingsAppVersion', '#changelogContainer')],
    [
      'product tour',
      afterEscape(async (page) => {
        // The Escape before this puts the release notes away; the settings beneath must still be
        // open for the tab to be clicked.
        await page.click('.settingsOption[data-settings-tab="help"]');
        await page.click('.helpTourButton[data-tour-scope="mainAccount"]');
        // The tour is ready to be looked at once its button has the focus.
        await page.waitForSelector('#productTourNext:focus');
      }),
    ],
  ]);
  expect(found).toEqual({});
});
