/*
 * Looks for accessibility barriers on the screens that a linked bank brings: its account, the
 * review of a payment and the subscriptions. The made-up bank is linked and has reported a payment
 * before the first look, since the later screens need something to show.
 */
import { expect, onTestFinished, test } from 'vitest';
import { Application } from '../application.ts';
import { linkAccount, tellBanks } from '../steps/madeUpBanks.ts';
import { choose, ledgerShows } from '../steps/workspace.ts';
import { afterEscape, click, findBarriers } from './barriers.ts';

test('nothing keeps anybody from reviewing what a bank reports', async () => {
  const application = await Application.start({ demo: true, values: ['--theme', 'dark'] });
  // Registered right after the start, so the application is stopped even if a later step fails.
  onTestFinished(() => application.stop());
  const { page } = application;
  await ledgerShows(page);
  const account = await linkAccount(application);
  // The report names the account that linking returned, so linking has to come first.
  await tellBanks(application, { account, counterparty: 'NADIA KARIM', amount: '13.75' });
  const found = await findBarriers(page, [
    ['account of a bank', click('.bankSyncAccountManage')],
    [
      'review',
      afterEscape(async () => {
        // Escape has just been pressed; the choice below waits until the settings have really
        // gone.
        await page.locator('#settingsContainer').waitFor({ state: 'hidden' });
        await choose(page, '#reconciliationActivitySelect', 'bank');
        // A locator is strict when waited for, so more than one report in the list would be an
        // error here.
        await page.locator('.bankReviewSummary').waitFor();
      }),
    ],
    ['record', click('.bankReviewSummary')],
    ['subscriptions', click('#subscriptionsTab')],
    ['subscription', click('#subscriptionList [data-subscription-watch]')],
  ]);
  expect(found).toEqual({});
});
