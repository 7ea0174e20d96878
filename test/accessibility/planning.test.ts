/*
 * Looks for accessibility barriers in the sinking funds, the budgets and the loans, in one run
 * through a single workspace. Escape stands before the screens that need the earlier one closed;
 * the others build on what is open.
 */
import { expect, test } from 'vitest';
import { click, findBarriers, openWorkspace, afterEscape } from './barriers.ts';

test('nothing keeps anybody from planning', async () => {
  const found = await findBarriers(await openWorkspace(), [
    ['sinking funds', click('#showSinkingFunContainer')],
    ['new fund', click('#newSinkFund')],
    ['menu of a fund', afterEscape(click('.toggleGoalDropdown'))],
    ['fund being edited', click('.editSinkingFund')],
    ['budget preview', afterEscape(click('#showBudgetsContainer'))],
    ['budgets', click('#expandBudgetsIcon')],
    [
      'loans',
      async (page) => {
        // The three clicks depend on their order: each one brings up what the next is aimed at.
        await page.click('#toolbarCollapseFiscal');
        await page.click('#showLoansContainer');
        await page.click('#expandLoanContainerIcon');
      },
    ],
  ]);
  expect(found).toEqual({});
});
