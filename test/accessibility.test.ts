/*
 * Drives the running application through its screens in two tests, one for signing up and one for
 * the signed-in workspace, and has axe-core look at each screen on the way. A screen is a name
 * with a function that opens it from wherever the one before has left the page, so the order of
 * the lists matters. findBarriers puts axe into the page once, then opens and examines the screens
 * in turn. Both tests put their application into the one module variable, from which findBarriers
 * takes the page and afterEach stops it.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type axe from 'axe-core';
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { Application } from './application.ts';

/**
 * Names the method that the evaluate callbacks call on the page's select elements, as a plain
 * HTMLElement has none of that name.
 */
type Select = HTMLElement & { selectValue(value: string): void };
/**
 * An array of pairs keeps the order in which the screens are opened. Entries made with map are
 * annotated Screens[number], or TypeScript would widen them to plain arrays.
 */
type Screens = [name: string, open: (page: Page) => Promise<unknown>][];

/**
 * Resolved from this file's own location, so the working directory does not matter. It is kept as
 * source text because it runs in the page and not here.
 */
const axeScript = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');
let application: Application;

// The promise is handed back to Vitest, so the next test begins after the process has ended and
// its temporary profile is gone.
afterEach(() => application.stop());

/** What keeps people from using what is on the screen now. Colours and texts on their way are given time to arrive. */
async function barriers(page: Page, isLastLook = false): Promise<string[]> {
  // The callback runs in the page, where findBarriers must have evaluated the axe script before.
  // The cast merely tells TypeScript of that global.
  const { violations } = await page.evaluate(() => (window as unknown as { axe: typeof axe }).axe.run({ resultTypes: ['violations'] }));
  // Minor and moderate findings are dropped here and never fail a test.
  const grave = violations.filter(({ impact }) => impact === 'serious' || impact === 'critical');
  // A first look that finds nothing grave returns at once. Otherwise a second look follows a
  // second later, and its result counts whatever it is, so there are two looks at most.
  if (grave.length > 0 && !isLastLook) {
    await page.waitForTimeout(1000);
    return barriers(page, true);
  }
  // One line for each element concerned: a rule broken by two elements gives two. A target may
  // hold nested lists of selectors, so ['#a', ['#b', '.c']] is flattened to '#a #b .c'.
  return grave.flatMap(({ id, nodes }) => nodes.map(({ target }) => `${id} at ${target.flat().join(' ')}`));
}

/** One after the other, each from where the one before has left the page. */
async function findBarriers(screens: Screens): Promise<Record<string, string[]>> {
  const { page } = application;
  // This defines axe on the window of the present document. An opener that loaded a new document
  // would lose it, and the next look would fail.
  await page.evaluate(axeScript);
  const found: Record<string, string[]> = {};
  for (const [name, open] of screens) {
    await open(page);
    const here = await barriers(page);
    // Screens without barriers get no key, which is why the tests can compare with an empty
    // object. Names have to differ, as a repeated one would overwrite the earlier result.
    if (here.length > 0) found[name] = here;
  }
  return found;
}

test('nothing keeps anybody from signing up and setting up', async () => {
  // Without demo the launch adds --signed-out, so the sign-up form is what comes first.
  application = await Application.start({ values: ['--theme', 'dark'] });
  await application.page.waitForSelector('#newUsername');
  const next = (page: Page) => page.click('#nextOnboardPage');
  const found = await findBarriers([
    ['sign in', (page) => page.click('#loginPage')],
    ['forgotten password', (page) => page.click('#forgotPage')],
    [
      'welcome',
      async (page) => {
        await page.click('#signupPage');
        await page.fill('#newUsername', 'ada');
        await page.fill('#newEmail', "ada.o'neil@example.com");
        await page.fill('#newPassword', 'Difference1');
        await page.check('#termsAgreement');
        await page.click('#signup');
        // The focus on the button shows that the sign-up has gone through and the first page of
        // the setup is ready to be looked at.
        await page.waitForSelector('#nextOnboardPage:focus');
      },
    ],
    ['region', next],
    [
      'balances',
      async (page) => {
        await page.locator('#OB_region').evaluate((select: Select) => select.selectValue('Germany'));
        await next(page);
        // With a message at the field.
        await page.fill('#OB_baseline', '12,3456');
        // Filling a field leaves the focus in it; Tab moves on, as a person would, before the look
        // at the message.
        await page.press('#OB_baseline', 'Tab');
      },
    ],
    [
      'accounts',
      async (page) => {
        // Replaces the amount with four decimals by one with two before going on.
        await page.fill('#OB_baseline', '850,20');
        await next(page);
        await page.fill('#OB_bankName', 'Monzo');
        await page.locator('#OB_typeOfCard').evaluate((select: Select) => select.selectValue('DEBIT'));
        await page.click('#OB_addBankAccount');
      },
    ],
    ['bank picker', (page) => page.click('.OB_connectBankAccount')],
    [
      'brokerage',
      async (page) => {
        // The picker opened by the entry before is closed first, so that the button for the next
        // page can be used.
        await page.click('#OB_closeBankPicker');
        await next(page);
      },
    ],
  ]);
  expect(found).toEqual({});
});

test('nothing keeps anybody from using the workspace', async () => {
  application = await Application.start({ demo: true, values: ['--theme', 'light'] });
  const { page } = application;
  await page.waitForSelector('#transactionContent > .rowContainer');
  // Rows may be there while the loader still is, so both are waited for.
  await page.waitForSelector('loader-container', { state: 'detached' });
  // Returns a function, so nothing is clicked until the screen's turn comes. Taking the first
  // match avoids Playwright's error when a selector fits several elements.
  const click = (selector: string) => (): Promise<void> => page.locator(selector).first().click();
  /** Leaves what was open before. */
  const then = (open: () => Promise<unknown>) => async () => {
    // Nested calls press Escape once each: then(then(x)) presses it twice and then runs x, for
    // when two things lie open.
    await page.keyboard.press('Escape');
    await open();
  };
  // The kind is passed along as an argument, because the callback runs in the page and cannot see
  // variables from here.
  const enter = (kind: string) => () => page.locator('#selectLedger').evaluate((select: Select, value) => select.selectValue(value), kind);
  // Many entries stand on the one before: the new fund needs the sinking funds open, and the
  // numbered tabs need the settings. Moving an entry means checking its neighbours and the number
  // of Escapes.
  const found = await findBarriers([
    ['workspace', () => Promise.resolve()],
    ['row details', click('.rowContainer:not(.transactionGroupRow) .editName')],
    ...['showRestEasyBtn', 'showGaussianBtn', 'showDayGraphBtn', 'showCashflowBtn'].map((id): Screens[number] => [id, click(`#${id}`)]),
    ['line switched off', click('.customLegendItems')],
    ['filters', click('#toolbarFilterToggle')],
    ['open select', click('#filterSpendingCategories')],
    ['notifications', then(then(click('#openNotifications')))],
    ['recent changes', then(click('#openRecentChanges'))],
    ['monthly report', then(click('#openMonthlyReport'))],
    ['months with a report', click('#monthlyReportPickerToggle')],
    ['bulk edit', then(then(enter('bulkEdit')))],
    [
      'bulk deletion with its rows',
      async () => {
        await page.locator('#bulkEditAction').evaluate((select: Select) => select.selectValue('delete'));
        await page.click('#bulkEditSelectionListToggle');
      },
    ],
    ['documentation', then(click('#openDocs'))],
    ...['spending', 'income', 'creditRepay', 'loanRepay', 'restEasy'].map((kind): Screens[number] => [kind, then(enter(kind))]),
    ['sinking funds', then(click('#showSinkingFunContainer'))],
    ['new fund', click('#newSinkFund')],
    ['menu of a fund', then(click('.toggleGoalDropdown'))],
    ['fund being edited', click('.editSinkingFund')],
    ['budget preview', then(click('#showBudgetsContainer'))],
    ['budgets', click('#expandBudgetsIcon')],
    ['settings', then(click('#settings'))],
    ...Array.from({ length: 8 }, (_, tab): Screens[number] => [
      `settings tab ${tab + 1}`,
      () => page.locator('.settingsOption').nth(tab).click(),
    ]),
    ['release notes', click('#settingsAppVersion')],
    [
      'product tour',
      then(async () => {
        await page.click('.settingsOption[data-settings-tab="help"]');
        await page.click('.helpTourButton[data-tour-scope="mainAccount"]');
        await page.waitForSelector('#productTourNext:focus');
      }),
    ],
  ]);
  expect(found).toEqual({});
});
