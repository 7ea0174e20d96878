import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { Application } from './application.ts';
import { choose, ledgerShows } from './steps/workspace.ts';

let application: Application;

const pence = (text: string) => Math.round(Number(text.replaceAll(/[^\d.-]/g, '')) * 100);
/** The amounts after a word of the ledger's headings, such as "Out - £12.50". */
const amountAfter = (word: string, text: string) => pence(new RegExp(`${word} [+-] £([\\d,.]+)`).exec(text)?.[1] ?? 'none');

/** The ledger's last heading of its kind, which may have to be scrolled to. */
const lastHeading = (selector: string) =>
  application.page.evaluate((wanted) => {
    const list = document.getElementById('transactionListScroll')!;
    list.scrollTop = list.scrollHeight;
    return [...list.querySelectorAll<HTMLElement>(wanted)].at(-1)?.innerText.replaceAll(/\s+/g, ' ') ?? '';
  }, selector);

beforeAll(async () => {
  application = await Application.start({ demo: true, values: ['--size', '1440x900'] });
  const { page } = application;
  await ledgerShows(page);
  // The present year may have just begun.
  await choose(page, '#selectYear', '1');
});
afterAll(() => application?.stop());

test('with purchases by their instalments, a month comes to what the ledger says of it', async () => {
  const { page } = application;
  await page.check('#includeCashFlowDpaAllocations');
  await vi.waitFor(async () => {
    // It lets go when the instalments make another month the strongest.
    const card = page.locator('#cashFlowInsight4');
    if ((await card.getAttribute('aria-pressed')) !== 'true') await card.click();
    const [net, heading] = [pence(await page.innerText('#cashFlowInsight4Value')), await lastHeading('.totalMonthAmount')];
    expect(await page.innerText('#cashFlowInsight4Hint')).toContain(heading.split(' ')[0]);
    expect(amountAfter('In', heading) - amountAfter('Out', heading)).toBe(net);
  });
});

test('a day of the heat map leads to its rows, under the same figure', async () => {
  const { page } = application;
  await page.click('#showDayGraphBtn');
  await page.waitForFunction(() => document.getElementById('dayTotalGraph')?.ariaLabel?.includes('Most on'));
  await page.focus('#dayTotalGraph');
  const day = () => page.getAttribute('#dayTotalGraph', 'aria-label');
  await vi.waitFor(async () => {
    await page.keyboard.press('ArrowRight');
    expect(await day()).toMatch(/^\d\d\/.*: £(?!0\.00)/);
  });
  const spent = pence((await day())!.split('£')[1]);
  await page.keyboard.press('Enter');
  await vi.waitFor(async () => expect(pence((await lastHeading('.totalDayAmount')).split('- £').at(-1)!)).toBe(spent));
});
