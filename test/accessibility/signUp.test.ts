/*
 * Goes through signing in, signing up and the setup after it as somebody new, looking for
 * accessibility barriers at each stop. The screens form one continuous path, so a step that fails
 * to move on holds up all those after it.
 */
import { expect, onTestFinished, test } from 'vitest';
import { Application } from '../application.ts';
import { signUp } from '../steps/newUser.ts';
import { choose } from '../steps/workspace.ts';
import { click, findBarriers } from './barriers.ts';

test('nothing keeps anybody from signing up and setting up', async () => {
  const application = await Application.start({ values: ['--theme', 'dark'] });
  onTestFinished(() => application.stop());
  // The start waits for a loaded page, not for this form, so the form is awaited here.
  await application.page.waitForSelector('#newUsername');
  // An opener like any other: it serves as the region's entry and is also called inside longer
  // steps.
  const next = click('#nextOnboardPage');
  const found = await findBarriers(application.page, [
    ['sign in', click('#loginPage')],
    ['forgotten password', click('#forgotPage')],
    [
      'welcome',
      async (page) => {
        await page.click('#signupPage');
        await signUp(page);
        await page.waitForSelector('#nextOnboardPage:focus');
      },
    ],
    ['region', next],
    [
      'balances',
      async (page) => {
        // The region is chosen before its page is left. The amounts typed afterwards have a comma
        // before their decimals.
        await choose(page, '#OB_region', 'Germany');
        await next(page);
        // With a message at the field.
        await page.fill('#OB_baseline', '12,3456');
        await page.press('#OB_baseline', 'Tab');
      },
    ],
    [
      'accounts',
      async (page) => {
        // Takes the place of the amount that brought up the message, so that the setup can go on.
        await page.fill('#OB_baseline', '850,20');
        await next(page);
        await page.fill('#OB_bankName', 'Monzo');
        await choose(page, '#OB_typeOfCard', 'DEBIT');
        await page.click('#OB_addBankAccount');
      },
    ],
    ['bank picker', click('.OB_connectBankAccount')],
    [
      'brokerage',
      async (page) => {
        await page.click('#OB_closeBankPicker');
        await next(page);
      },
    ],
  ]);
  expect(found).toEqual({});
});
