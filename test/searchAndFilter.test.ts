import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { Application } from './application.ts';
import { ledgerShows } from './steps/workspace.ts';

let application: Application;

interface Shown {
  rows: string[];
  /** In pence. */
  sum: number;
  headline: number;
  count: string;
}

/** The list and what stands above it. */
function readLedger(): Promise<Shown> {
  return application.page.evaluate(() => {
    const pence = (text: string) => Math.round(Number(text.replaceAll(/[^\d.]/g, '')) * 100);
    const textOf = (name: string) => document.getElementById(`transactionSummary${name}`)!.textContent;
    const rows = Array.from(document.querySelectorAll<HTMLElement>('#transactionContent > .rowContainer'), (row) => row.innerText);
    const amounts = rows.map((row) => pence(row.split('£').at(-1)!));
    return { rows, sum: amounts.reduce((sum, amount) => sum + amount, 0), headline: pence(textOf('HeadlineValue')), count: textOf('Meta') };
  });
}

/** As soon as the figure has counted to its end. */
async function expectLedger(check: (shown: Shown) => void): Promise<void> {
  await vi.waitFor(async () => check(await readLedger()), { interval: 50 });
}

beforeAll(async () => {
  // Tall enough for the rows of a whole year: the list only holds those in view.
  application = await Application.start({ demo: true, values: ['--size', '1440x2000'] });
  await ledgerShows(application.page);
});

afterAll(() => application.stop());

test('a search, filters and months narrow the ledger, and one button brings everything back', async () => {
  const { page } = application;
  const { count: everything } = await readLedger();

  await page.click('#toolbarSearchToggle');
  await page.waitForSelector('#searchSpending:focus');
  // The rent is paid once a month, on its first day.
  await page.keyboard.type('oakwood');
  await expectLedger(({ rows, sum, headline }) => {
    expect(rows).toHaveLength(1);
    expect(rows[0]).toContain('Oakwood Lettings');
    expect(headline).toBe(sum);
  });

  // On by keyboard, past the searched fields and the filters, to the months: all of them, with a payment in each.
  do await page.keyboard.press('Tab');
  while (!(await page.evaluate(() => document.activeElement?.id === 'monthSelectSpending')));
  for (const key of ['Enter', 'Home', 'Enter', 'Escape']) await page.keyboard.press(key);
  const months = await page.evaluate(() => new Date().getMonth() + 1);
  await expectLedger(({ rows, sum, headline, count }) => {
    expect(count).toContain(String(rows.length));
    expect(rows).toHaveLength(months);
    expect(headline).toBe(sum);
  });

  await page.click('#toolbarFilterToggle');
  await page.waitForFunction(() => document.activeElement?.id === 'filterSpendingCategories');
  await page.keyboard.press('Enter');
  await page.keyboard.type('grocer');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  expect(await page.innerText('#toolbarFilterToggle')).toMatch(/^1\s*filter$/);
  await expectLedger(({ rows, count }) => expect([rows, count]).toEqual([[], 'No matching entries']));

  await page.click('#restFilterOptions');
  await expectLedger(({ count }) => expect(count).toBe(everything));
  expect(await page.innerText('#toolbarSearchToggle')).toBe('Search');
});
