import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type axe from 'axe-core';
import type { Page } from 'playwright-core';
import { onTestFinished } from 'vitest';
import { Application } from '../application.ts';
import { choose, ledgerShows } from '../steps/workspace.ts';

/** What there is to look at, and how to get there from the screen before. */
export type Screens = [name: string, open: (page: Page) => Promise<unknown>][];

const axeScript = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

/** What keeps people from using what is on the screen now. Colours and texts on their way are given time to arrive. */
async function barriers(page: Page, isLastLook = false): Promise<string[]> {
  const { violations } = await page.evaluate(() => (window as unknown as { axe: typeof axe }).axe.run({ resultTypes: ['violations'] }));
  const grave = violations.filter(({ impact }) => impact === 'serious' || impact === 'critical');
  if (grave.length > 0 && !isLastLook) {
    await page.waitForTimeout(1000);
    return barriers(page, true);
  }
  return grave.flatMap(({ id, nodes }) => nodes.map(({ target }) => `${id} at ${target.flat().join(' ')}`));
}

/** By the name of the screen; those without barriers are left out. */
export async function findBarriers(page: Page, screens: Screens): Promise<Record<string, string[]>> {
  await page.evaluate(axeScript);
  const found: Record<string, string[]> = {};
  for (const [name, open] of screens) {
    await open(page);
    const here = await barriers(page);
    if (here.length > 0) found[name] = here;
  }
  return found;
}

export async function openWorkspace(): Promise<Page> {
  const application = await Application.start({ demo: true, values: ['--theme', 'light'] });
  onTestFinished(() => application.stop());
  await ledgerShows(application.page);
  return application.page;
}

export const click = (selector: string) => (page: Page) => page.locator(selector).first().click();

/** Looks at the panel, and closes it again, only once it has come and taken the keys over. */
export const openPanel = (button: string, panel: string) => async (page: Page) => {
  await page.click(button);
  await page.waitForSelector(`${panel}:focus-within`);
};

export const enter = (kind: string) => (page: Page) => choose(page, '#selectLedger', kind);

/** Leaves first what was open before. */
export const afterEscape = (open: (page: Page) => Promise<unknown>) => async (page: Page) => {
  await page.keyboard.press('Escape');
  await open(page);
};
