import type { Page } from 'playwright-core';

type Select = HTMLElement & { selectValue(value: string): void };

/** Somebody is signed in, and the loader has let go of the workspace. */
export async function workspaceShows(page: Page): Promise<void> {
  await page.waitForFunction(() => document.body.matches('.inWorkspace') && !document.querySelector('loader-container'));
}

/** The ledger has its first rows as well, which a new user's has not. */
export async function ledgerShows(page: Page): Promise<void> {
  await workspaceShows(page);
  await page.waitForSelector('#transactionContent > .rowContainer');
}

/** Chooses in one of Lumeto's own selects. */
export async function choose(page: Page, select: string, value: string): Promise<void> {
  await page.locator(select).evaluate((element: Select, chosen) => element.selectValue(chosen), value);
}

/** The present month and year may have just begun. */
export async function showAllYears(page: Page): Promise<void> {
  await choose(page, '#monthSelectSpending', '0');
  await choose(page, '#selectYear', '1');
}
