import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { FinancialSummary } from '#domain/summary';
import { Application } from './application.ts';
import { askServer } from './steps/askServer.mjs';
import { showAllYears, workspaceShows } from './steps/workspace.ts';

let application: Application;

beforeAll(async () => {
  application = await Application.start({ demo: true, values: ['--size', '1440x900'] });
  await application.page.emulateMedia({ colorScheme: null, reducedMotion: 'reduce' });
  await workspaceShows(application.page);
  await unlinkBrokerages();
  await showAllYears(application.page);
});
afterAll(() => application?.stop());

const ids = {
  netWorth: 'netWorthValue',
  assets: 'netWorthAssets',
  liabilities: 'netWorthLiabilities',
  main: 'disposableValue',
  reserve: 'restEasyReserveValue',
};
type Figures = Record<keyof typeof ids, number>;

/** The overview's figures in pence. */
const shown = () =>
  application.page.evaluate((elements) => {
    const pence = (id: string) => Math.round(Number(document.getElementById(id)?.textContent?.replace(/[^\d.-]/g, '')) * 100);
    return Object.fromEntries(Object.entries(elements).map(([name, id]) => [name, pence(id)])) as Figures;
  }, ids);

const fromServer = async () => {
  const { page } = application;
  const summary: FinancialSummary = await askServer(page, 'GET /api/financial/summary');
  const { totals } = await askServer(page, 'GET /restEasy/engine');
  const { sinkingFunds } = await askServer(page, 'GET /api/sinking-funds');
  const funds = Object.values<number>(sinkingFunds.DEPOSITS).reduce((sum, deposit) => sum + deposit, 0);
  const { netWorth, disposable, breakdown } = summary;
  const figures = {
    netWorth,
    assets: breakdown.assets,
    liabilities: breakdown.liabilities,
    main: disposable,
    reserve: totals.reserve + funds,
  };
  return Object.fromEntries(Object.entries(figures).map(([name, amount]) => [name, Math.round(Number(amount) * 100)])) as Figures;
};

/** The prices of shares move at every half hour, and the figures with them. */
async function unlinkBrokerages(): Promise<void> {
  const agree = () => vi.waitFor(async () => expect(await shown()).toEqual(await fromServer()));
  await agree();
  const { connections } = await askServer(application.page, 'GET /api/snaptrade/connections');
  for (const { id } of connections) await askServer(application.page, `DELETE /api/snaptrade/connections/${id}`);
  await agree();
}

/** Scrolls to the first row of a kind and presses its Delete; gives the amount, of a spread purchase the whole. */
const deleteRow = (kind: Record<string, string>) =>
  application.page.evaluate(async (wanted) => {
    const scroller = document.getElementById('transactionListScroll');
    for (let top = 0; scroller && top < scroller.scrollHeight; top += 300) {
      scroller.scrollTop = top;
      await new Promise((resolve) => setTimeout(resolve, 50));
      for (const icon of scroller.querySelectorAll<HTMLElement>('.rowDropDownMenuIcon')) {
        icon.click();
        const button = document.querySelector<HTMLElement>('.transactionDetachedOverlay:not([inert]) .deleteSpendingRow');
        const { amount, dpa_total: total, ...row } = button?.dataset ?? {};
        if (!button || Object.entries(wanted).some(([key, value]) => (row[key] ?? '') !== value)) continue;
        // It asks first.
        button.click();
        button.click();
        return Math.round(Number(total || amount) * 100);
      }
    }
    throw new Error(`No row of ${JSON.stringify(wanted)}`);
  }, kind);

const spending = { flow: 'Spending', is_dpa: '', sinkingFund: '' };

/** By how much each figure moves, in parts of the row's amount. */
test.each<[string, Record<string, string>, Partial<Figures>]>([
  ['a payment by debit card', { ...spending, card: 'Monzo' }, { netWorth: 1, assets: 1, main: 1 }],
  ['a payment by credit card', { ...spending, card: 'American Express' }, { netWorth: 1, liabilities: -1 }],
  ['a payment out of a sinking fund', { flow: 'Spending', sinkingFund: 'Holiday' }, { netWorth: 1, assets: 1, reserve: 1 }],
  ['a purchase spread over months', { flow: 'Spending', is_dpa: 'true', card: 'Demo Current' }, { netWorth: 1, assets: 1, main: 1 }],
  ['income', { flow: 'Income' }, { netWorth: -1, assets: -1, main: -1 }],
  ['a credit card repayment', { flow: 'CreditRepay', credit_action: 'repayment' }, { assets: 1, liabilities: 1, main: 1 }],
  ['money put aside', { flow: 'RestEasy', name: 'Emergency Fund' }, { main: 1, reserve: -1 }],
  ['interest', { flow: 'RestEasy', name: 'Interest' }, { netWorth: -1, assets: -1, reserve: -1 }],
])('deleting %s moves each figure by exactly its amount, before the server has answered and after', async (_what, kind, parts) => {
  const before = await shown();
  expect(before).toEqual(await fromServer());
  const server = application.serverPid!;
  process.kill(server, 'SIGSTOP');
  let expected: object;
  try {
    const amount = await deleteRow(kind);
    expected = Object.fromEntries(
      Object.entries(before).map(([name, pence]) => [name, pence + amount * (parts[name as keyof Figures] ?? 0)]),
    );
    await expect.poll(shown).toEqual(expected);
  } finally {
    process.kill(server, 'SIGCONT');
  }
  await expect.poll(fromServer).toEqual(expected);
  // The figures are read once more a second after a change.
  await pause(1300);
  expect(await shown()).toEqual(expected);
});

test('a loan payment moves the figures as soon as the server has worked the loan out anew', async () => {
  const before = await shown();
  const amount = await deleteRow({ flow: 'LoanRepay' });
  await expect.poll(async () => (await shown()).main).toBe(before.main + amount);
  await expect.poll(shown).toEqual(await fromServer());
});
