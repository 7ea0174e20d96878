/*
 * Checks that entering the sandbox shows the demo household and that leaving it brings back the
 * user's own data. A fake host answers requests and notes their paths, so the tests can also tell
 * what was asked. The user's data is filled in before each test with values unlike the
 * household's, and a picture of stores, lists and storage is compared before and after.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { EventBus } from '#core/eventBus';
import { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import { readFresh } from '#core/state/fresh';
import { getKnown } from '#core/state/knownLists';
import { getStored, setStored } from '#core/state/storage';
import { fillBudgets, fillCards, fillConfig, fillTransactions } from '#core/state/storeFill';
import { UserState } from '#core/state/userState';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import { exampleSnapshot } from './testing/exampleSnapshot';
import { TourSandbox } from './tourSandbox';

const service = new LumetoService();
const own = { id: 1, ledger: 'Spending', date: '01/02/2026', amount: 3, name: 'Own tea', category: 'Tea', card: 'Own card' } as const;

let sandbox: TourSandbox;
let asked: string[];
/**
 * A test replaces this to hold the summary's answer back until it chooses.
 */
let answerSummary: () => Promise<void>;

beforeEach(() => {
  sandbox = new TourSandbox();
  asked = [];
  answerSummary = async () => {};
  answerRequests(async (path) => {
    asked.push(path);
    if (path === '/api/product-tour') return { body: { success: true, tour: exampleSnapshot() } };
    if (path === '/api/financial/summary') await answerSummary();
    // The two figures tell the sides apart: 1 is the summary of the user's own money, and the
    // nested 2 is what a question about the household would yield.
    return { body: { success: true, netWorth: 1, result: { success: true, netWorth: 2 } } };
  });
  fillConfig({ region: 'France', interface: { Budgets: false }, catIncome: ['Wages'], deskAppearance: 'dark' });
  fillCards({ DEBIT: ['Own card'], CREDIT: [] });
  fillBudgets({ 2026: { Tea: { amount: 5, categories: ['Tea'], onPreview: true } } } as never);
  fillTransactions({ transaction: [{ ...own }], years: ['2026'] });
  FinancialState.SERVER_NET_WORTH = 12;
  localStorage.setItem('cache.financialSummary', 'own');
});

afterEach(() => {
  // Runs even when a test has failed halfway, so the household does not linger in the global
  // stores for the next one.
  sandbox.leave();
  removeHost();
  localStorage.clear();
});

/**
 * The stores are turned into text at once, so later changes inside them cannot alter a picture
 * already taken.
 */
const picture = () =>
  structuredClone({
    user: JSON.stringify(UserState),
    money: JSON.stringify(FinancialState),
    cards: getKnown('cards'),
    config: getKnown('config'),
    stored: { ...localStorage },
    tour: EventBus.get('ProductTour:Connections') ?? null,
  });

test('the whole workspace shows the household, and is exactly as before afterwards', async () => {
  // The live objects are held beside the picture, because a picture compares contents only and
  // cannot show that an object is still the same one.
  const [before, rows, { TRANSACTION, SINKING_FUND }, { CARDS }] = [picture(), FinancialState.TRANSACTION.LIST, FinancialState, UserState];
  const reads = { ...LumetoService.reads };
  const { getHeatmap } = LumetoService.reads;
  // Added after the picture was taken, to see that members unknown beforehand are kept as well. It
  // has to be deleted again before the pictures are compared.
  Object.assign(UserState, { addedLater: { deep: [1] } });
  await sandbox.load('full');
  // Loading alone must leave the user's money untouched; only entering swaps it.
  expect(picture().money).toEqual(before.money);

  sandbox.enter();
  // Entering twice must not take the household for the user's own data.
  sandbox.enter();
  expect(sandbox.isSeeded).toBe(true);
  expect([UserState.CURRENCY, UserState.CARDS.ALL, UserState.INTERFACE.BUDGETS]).toEqual(['£', ['American Express', 'Demo Current'], true]);
  expect([FinancialState.SERVER_NET_WORTH, FinancialState.TRANSACTION.LIST[0].name]).toEqual([26_610.62, 'Pret A Manger']);
  expect([TRANSACTION === FinancialState.TRANSACTION, CARDS === UserState.CARDS]).toEqual([true, true]);
  expect(UserState.CONFIG.deskAppearance).toBe('dark');
  expect(UserState.BANKS.CONNECTED.map(({ name }) => name)).toEqual(['Demo Current']);
  expect((await service.getBrokerageActivity()).activities).toEqual([]);

  // What areas do to the stores meanwhile, also inside of what they hold.
  setStored('ui.budget', 'of the tour');
  localStorage.removeItem('nothing');
  (UserState as unknown as { addedLater: { deep: number[] } }).addedLater.deep.push(2);
  // Changes made deep inside a group, not just to its top members, have to be gone after leaving.
  FinancialState.SPENDING.MONTHLY_TOTALS[3] = 99;
  FinancialState.TRANSACTION.LIST = [];
  SINKING_FUND.GOALS.Tour = 1;
  Object.assign(FinancialState.LOANS, { LIST: [], extra: 1 });
  UserState.HAS_SEEN_INTRO = true;
  // The loans were emptied two steps earlier, and this call has to bring the household's one loan
  // back.
  sandbox.syncTourPresentationState();
  expect(FinancialState.LOANS.LIST).toHaveLength(1);

  sandbox.leave();
  sandbox.leave();
  expect((UserState as unknown as { addedLater: unknown }).addedLater).toEqual({ deep: [1] });
  Reflect.deleteProperty(UserState, 'addedLater');
  // This flag is meant to outlast the tour, unlike the rest. It is set back by hand so that the
  // pictures can match.
  expect(UserState.HAS_SEEN_INTRO).toBe(true);
  UserState.HAS_SEEN_INTRO = false;
  expect(picture()).toEqual(before);
  // `toBe` asks for the very same array, not for an equal copy.
  expect(FinancialState.TRANSACTION.LIST).toBe(rows);
  expect({ ...LumetoService.reads }).toEqual(reads);
  expect(LumetoService.reads.getHeatmap).toBe(getHeatmap);
  expect([getStored('ui.budget'), sandbox.isSeeded]).toEqual([null, false]);
});

test('each answer reaches the side that asked for it', async () => {
  await sandbox.load('netWorth');
  const ask = () => readFresh(['transactions'], () => service.getFinancialSummary());
  let goOn = () => {};
  answerSummary = () => new Promise((resolve) => (goOn = resolve));
  localStorage.clear();

  const fromBefore = ask();
  // Waits until the request is really on its way, so that the tour begins while the answer is
  // outstanding. The late answer of 1 must then give way to the household's 26,610.62.
  await expect.poll(() => asked).toContain('/api/financial/summary');
  sandbox.enter();
  goOn();
  expect((await fromBefore).netWorth).toBe(26_610.62);

  const duringTour = readFresh(['transactions'], async () => {
    const reply = await service.getFinancialSummary();
    // The short pause keeps this read open past `leave`, so what it fetched during the tour must
    // be replaced by the user's own figure.
    await new Promise((resolve) => setTimeout(resolve, 5));
    return reply;
  });
  sandbox.leave();
  answerSummary = async () => {};
  expect((await duringTour).netWorth).toBe(1);
});

test('what nobody can be shown an example of stays the own', async () => {
  const before = picture();
  await sandbox.load('documentation');
  sandbox.enter();
  // This kind of tour needs no household: nothing is requested, seeded or changed.
  expect([asked, sandbox.isSeeded, picture()]).toEqual([[], false, before]);
  sandbox.leave();

  await sandbox.load('monthlyReport');
  sandbox.enter();
  // Here only the report's reads are swapped, so the stores stay as they were and the summary
  // still gives the user's 1.
  expect(picture()).toEqual(before);
  expect((await service.getMonthlyReport(2026, 11)).report).toBeDefined();
  expect((await service.getFinancialSummary()).netWorth).toBe(1);
  sandbox.leave();
});

test('a household is asked for once, and each question about it once', async () => {
  await Promise.all([sandbox.prefetch(), sandbox.load('full'), sandbox.load('full')]);
  sandbox.enter();
  // Forgets the requests made while loading, so that only questions asked inside the tour are
  // counted.
  asked = [];
  await service.getFinancialSummary();
  await service.getBudgetInsights([12], [2026]);
  await Promise.all([service.getHeatmap([2025], '£'), service.getHeatmap([2025], '£')]);
  await service.getComputedLoans(7);
  sandbox.leave();
  // The summary and the budgets of the opening month come from the snapshot. The two equal heatmap
  // questions share one request, and loan 7 makes the second.
  expect(asked).toEqual(['/api/product-tour/query', '/api/product-tour/query']);

  answerRequests(() => ({ body: { success: false } }));
  // A refusal must pass silently here, whereas `load` has to reject with a message.
  await new TourSandbox().prefetch();
  await expect(new TourSandbox().load('full')).rejects.toThrow('Please try again');
});
