import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { EventBus } from '#core/eventBus';
import { changeLedger } from '#core/ledger/changeLedger';
import { VirtualListRegistry } from '#core/lists/virtualListRegistry';
import { FinancialState } from '#core/state/financialState';
import { clearResourceCaches } from '#core/state/storage';
import { forgetApplied, noteApplied } from '#core/state/storeVersions';
import { UserState } from '#core/state/userState';
import { allAnswered, answerRequests, removeHost } from '#core/testing/fakeHost';
import type { LedgerEntry } from '#domain/ledger/entry';
import { ledgerTotals } from '#domain/ledger/totals';
import type { ApiReply } from '#domain/reply';
import '../../../ui/styles/main.css';
import { Transaction } from './transaction';
import './transaction.css';
import page from './transaction.html?raw';

const year = new Date().getFullYear();
const row = (id: number, fields: Partial<LedgerEntry> = {}): LedgerEntry => ({
  id,
  ledger: 'Spending',
  date: `${String(28 - Math.floor(id / 4)).padStart(2, '0')}/01/${year}`,
  amount: id,
  name: `Shop ${id}`,
  category: 'Groceries',
  ...fields,
});
const ledger = (): LedgerEntry[] => [
  row(1, { name: 'Tesco' }),
  row(2, { name: 'Tesco' }),
  ...Array.from({ length: 80 }, (_, index) => row(index + 3)),
];

let serverRows: LedgerEntry[];
/** The server answers ledger queries once this has settled. */
let serverReady: Promise<unknown>;
/** Ledger queries that wait for their answer. */
let pending: number;
let isDown: boolean;
let container: Transaction;

beforeEach(() => {
  document.documentElement.dataset.theme = 'dark';
  document.body.innerHTML = `<input id="monthSelectSpending" value="1"><input id="selectYear" value="${year}"><input id="searchSpending">
    <div style="height: 600px">${page}</div>`;
  VirtualListRegistry.ID = {};
  clearResourceCaches();
  forgetApplied();
  noteApplied(['transactions'], { transactions: 1 });
  FinancialState.TRANSACTION.LIST = ledger();
  serverRows = ledger();
  serverReady = Promise.resolve();
  isDown = false;
  pending = 0;
  answerRequests(async (path) => {
    if (!path.startsWith('/api/transaction/process')) return { body: { success: false } };
    pending++;
    await serverReady;
    pending--;
    if (isDown) throw new Error('The server is away');
    const globalTotals = ledgerTotals(serverRows, UserState.CARDS, UserState.CATEGORIES.SPENDING_BUCKETS);
    return { body: { success: true, data: serverRows, globalTotals, credit: { entries: [], cardBalances: [] } } };
  });
  container = new Transaction(document.body);
});
afterEach(() => {
  container.onDestroy();
  removeHost();
});

const $ = <E extends HTMLElement>(selector: string) => document.querySelector<E>(selector)!;
const rowOf = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('#transactionContent > .rowContainer')].find(
    (one) => one.querySelector('.editName')?.textContent === name,
  );
const headline = () => $('#transactionSummaryMeta').textContent;
const menu = () => $('.transactionDetachedOverlay.rowDropDownMenu:not([inert])');
const click = (element: Element, detail = 1) => element.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail }));
const frame = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
const updated = () =>
  new Promise<void>((resolve) => {
    const stop = EventBus.subscribe('Financial:TotalsUpdated', (payload) => {
      if (payload?.localOnly) return;
      stop();
      resolve();
    });
  });

function start(): void {
  EventBus.emit('Loader:RevealStart', { startsAt: 0, startsAtPerformance: 0 });
  container.onInit();
}

test('what the page holds is listed at once, and stays put when the server’s copy arrives', async () => {
  let answer = () => {};
  serverReady = new Promise<void>((resolve) => (answer = resolve));
  start();
  await vi.waitFor(() => expect(headline()).toBe('82 matching entries'));

  $('.transactionGroupSummary').click();
  rowOf('Shop 5')!.querySelector<HTMLElement>('.rowTexts')!.click();
  await vi.waitFor(() => expect(getComputedStyle(rowOf('Shop 5')!.querySelector('.transactionDropdown')!).overflow).toBe('visible'));
  const scroller = $('#transactionListScroll');
  scroller.scrollTop = 100;
  await frame();
  const [shop, top] = [rowOf('Shop 5')!, rowOf('Shop 5')!.getBoundingClientRect().top];
  click(shop.querySelector('.rowDropDownMenuIcon')!);

  const done = updated();
  // One payment has come in above, and one in the open group has changed.
  serverRows = [row(100, { date: `31/01/${year}` }), row(1, { name: 'Tesco', amount: 9 }), ...ledger().slice(1)];
  answer();
  await done;
  expect(headline()).toBe('83 matching entries');
  expect(rowOf('Shop 5')).toBe(shop);
  expect(shop.getBoundingClientRect().top).toBeCloseTo(top, 0);
  await frame();
  expect(menu()).not.toBeNull();
  scroller.scrollTop = 0;
  await vi.waitFor(() => expect(rowOf('Shop 100')).toBeDefined());
  await vi.waitFor(() => expect(menu()).toBeNull());
  expect(rowOf('Tesco')).toHaveProperty('open', true);
  expect(rowOf('Tesco')!.querySelector('.amount')?.textContent).toBe('- £11.00');
  expect([...document.querySelectorAll('.idList')].map((number) => number.textContent).slice(0, 5)).toEqual(['1', '2', '2', '3', '4']);
});

test('a row that is being edited keeps its element when the ledger is drawn anew', async () => {
  start();
  await vi.waitFor(() => expect(rowOf('Shop 3')).toBeDefined());
  const edited = rowOf('Shop 3')!;
  edited.classList.add('editingContainer');
  FinancialState.TRANSACTION.LIST = ledger().map((entry) => ({ ...entry, category: 'Food' }));
  EventBus.emit('Financial:SpendingList', { localOnly: true });
  expect(rowOf('Shop 3')).toBe(edited);
  expect(rowOf('Shop 4')!.textContent).toContain('Food');
});

test('a search lists its rows as it is typed, and one that finds nothing leads on', async () => {
  serverReady = new Promise(() => {});
  start();
  const search = $<HTMLInputElement>('#searchSpending');
  for (const [text, found] of [
    ['shop 7', '11 matching entries'],
    ['shop 77', '1 matching entry'],
    ['nobody', 'No matching entries'],
  ]) {
    search.value = text;
    EventBus.emit('Spending:Search');
    // A space behind the word asks for the same before the sums are there.
    search.value += ' ';
    EventBus.emit('Spending:Search');
    await vi.waitFor(() => expect(headline()).toBe(found), { interval: 5 });
  }
  expect($('.transactionEmptyState').textContent).toContain('No Transactions Found');
  $('[data-transaction-empty-action="clear"]').click();
  expect(search.value).toBe('');
});

test('a search that overtakes another view keeps its own rows, also where there were none to fade', async () => {
  // Only what can be seen fades.
  $('#transactionListScroll').style.width = '400px';
  serverReady = new Promise(() => {});
  const search = $<HTMLInputElement>('#searchSpending');
  search.value = 'nobody';
  start();
  await vi.waitFor(() => expect(headline()).toBe('No matching entries'));
  search.value = '';
  EventBus.emit('FinancialMonth:Change');
  search.value = 'shop 7';
  EventBus.emit('Spending:Search');
  for (let count = 0; count < 5; count++) await frame();
  expect(headline()).toBe('11 matching entries');
});

test('of a long list the rows in view come first, and what comes in meanwhile is counted with the rest', async () => {
  const two = (part: number) => String(part).padStart(2, '0');
  const dates = Array.from({ length: 336 }, (_, index) => `${two(28 - (index % 28))}/${two(12 - Math.floor(index / 28))}/${year}`);
  const rows = dates.flatMap((date, day) => [1, 2, 3].map((place) => row(day * 3 + place, { date })));
  FinancialState.TRANSACTION.LIST = rows;
  serverReady = new Promise(() => {});
  $<HTMLInputElement>('#monthSelectSpending').value = '0';
  start();
  await vi.waitFor(() => expect(headline()).toBe('1,008 matching entries'));
  const search = (text: string): void => {
    $<HTMLInputElement>('#searchSpending').value = text;
    EventBus.emit('Spending:Search');
  };
  const names = () => [...document.querySelectorAll('#transactionContent .editName')].map(({ textContent }) => textContent!);
  const scroller = $('#transactionListScroll');
  const lastRow = async () => {
    scroller.scrollTop = scroller.scrollHeight;
    await frame();
    return [names().at(-1), [...document.querySelectorAll('.idList')].at(-1)!.textContent];
  };

  search('shop 2');
  search('shop');
  expect(names().slice(0, 3)).toEqual(['Shop 1', 'Shop 2', 'Shop 3']);
  FinancialState.TRANSACTION.LIST = [row(5000, { name: 'Shop, new', date: `31/12/${year}` }), ...rows.slice(0, -1)];
  EventBus.emit('Financial:SpendingList', { localOnly: true });
  expect([names()[0], headline()]).toEqual(['Shop, new', '1,008 matching entries']);
  for (let count = 0; count < 4; count++) await frame();
  expect([names()[0], headline()]).toEqual(['Shop, new', '1,008 matching entries']);
  await vi.waitFor(async () => expect(await lastRow()).toEqual(['Shop 1007', '1008']));

  search('');
  expect([names()[0], scroller.scrollTop]).toEqual(['Shop, new', 0]);
  // News that ask for the same view anew take over from the search before it has listed the rest.
  EventBus.emit('Financial:SpendingList');
  await vi.waitFor(async () => expect(await lastRow()).toEqual(['Shop 1007', '1008']));
  search('shop');
  search('shop 100');
  await new Promise((resolve) => setTimeout(resolve));
  expect(names().slice(0, 3)).toEqual(['Shop 100', 'Shop 1000', 'Shop 1001']);
  await vi.waitFor(() => expect(headline()).toBe('9 matching entries'));
});

test('a ledger that can’t be read says so, and shows once it can', async () => {
  forgetApplied();
  FinancialState.TRANSACTION.LIST = [];
  isDown = true;
  start();
  await vi.waitFor(() => expect($('.transactionEmptyState')?.textContent).toContain('Transactions Unavailable'));
  isDown = false;
  $('[data-transaction-empty-action="retry"]').click();
  await vi.waitFor(() => expect(headline()).toBe('82 matching entries'));
});

test('an answer from before a deletion doesn’t bring the row back', async () => {
  start();
  await updated();
  let answer = () => {};
  serverReady = new Promise<void>((resolve) => (answer = resolve));
  $<HTMLInputElement>('#monthSelectSpending').value = '0';
  const listed = vi.fn();
  const stop = EventBus.subscribe('Financial:TotalsUpdated', listed);
  EventBus.emit('FinancialMonth:Change');
  await vi.waitFor(() => expect([pending, listed.mock.calls.length]).toEqual([1, 1]));
  stop();
  let confirm = (_reply: ApiReply): void => {};
  const change = changeLedger({
    take: [FinancialState.TRANSACTION.LIST[4]],
    send: () => new Promise<ApiReply>((resolve) => (confirm = resolve)),
    warn: { title: '', message: '' },
  });
  expect(headline()).toBe('81 matching entries');
  answer();
  await allAnswered();
  expect(headline()).toBe('81 matching entries');

  serverRows = ledger().filter(({ name }) => name !== 'Shop 5');
  const isUpToDate = updated();
  confirm({ success: true });
  await Promise.all([change, isUpToDate]);
  expect(headline()).toBe('81 matching entries');
  expect(rowOf('Shop 5')).toBeUndefined();
});

test('while somebody reviews what the bank reports, the figures follow and the rows wait', async () => {
  start();
  await updated();
  serverRows = [row(99, { name: 'New', date: row(1).date }), ...serverRows];
  FinancialState.TRANSACTION.LIST = serverRows;
  const confirmed = updated();
  EventBus.emit('Financial:SpendingList', { rowsWait: true });
  await confirmed;
  expect(rowOf('New')).toBeUndefined();
  EventBus.emit('Financial:SpendingList', { localOnly: true });
  expect(rowOf('New')).toBeDefined();
});

test.each(['cashflow', 'subscriptions'])('what the review has decided is told once %s shows, and at once from then on', async (view) => {
  const told = vi.fn();
  onTestFinished(EventBus.subscribe('Financial:SpendingList', told));
  const decide = () => EventBus.emit('Realtime:ResourcesChanged', { source: 'bank_sync_action', resources: ['transactions'] });
  start();
  EventBus.emit('BankSync:OpenActivity');
  decide();
  expect(told).not.toHaveBeenCalled();
  $(`[data-transaction_view="${view}"]`).click();
  await vi.waitFor(() => expect(told).toHaveBeenCalledOnce());
  decide();
  expect(told).toHaveBeenCalledTimes(2);
});

test('a row opens its details and its menu, each closed by what closes it', async () => {
  start();
  await vi.waitFor(() => expect(rowOf('Shop 5')).toBeDefined());
  const shop = rowOf('Shop 5')!;
  const details = shop.querySelector<HTMLElement>('.transactionDropdown')!;
  const icon = shop.querySelector<HTMLElement>('.rowDropDownMenuIcon')!;

  click(icon);
  click(icon, 2);
  expect([...menu().children].map((item) => item.textContent?.trim())).toEqual(['View Details', 'Track Subscription', 'Edit', 'Delete']);
  click(document.body);
  expect(menu()).toBeNull();

  // By keyboard the menu takes the focus, and gives it back.
  icon.focus();
  icon.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  expect(document.activeElement?.textContent).toBe('View Details');
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  expect(document.activeElement).toBe(icon);
  await userEvent.keyboard('{Enter}{Tab}');
  expect(menu(), 'whoever types a payment there must not come upon "Delete"').toBeNull();
  icon.focus();
  await userEvent.keyboard('{Enter}8');
  expect([menu(), document.activeElement]).toEqual([null, icon]);

  click(icon);
  click(menu().querySelector('.transactionDropdownToggle span')!);
  expect(menu()).toBeNull();
  expect(details.style.display).toBe('block');
  click(icon);
  expect(menu().textContent).toContain('Close Details');
  click(details.querySelector('.txDetailsData')!);
  expect(details.style.display).toBe('block');
  click(shop.querySelector('.editName')!);
  await vi.waitFor(() => expect(details.style.display).toBe('none'));
});

test('whoever deletes a row by keyboard goes on from the one that takes its place', async () => {
  start();
  await vi.waitFor(() => expect(rowOf('Shop 5')).toBeDefined());
  rowOf('Shop 5')!.querySelector<HTMLElement>('.rowDropDownMenuIcon')!.focus();
  await userEvent.keyboard('{Enter}{ArrowUp}');
  expect(document.activeElement?.textContent).toContain('Delete');
  await userEvent.keyboard('{Enter}');
  expect([rowOf('Shop 5') === undefined, document.activeElement?.textContent]).toEqual([false, 'Delete for Good?']);
  (document.activeElement as HTMLElement).click();
  expect(rowOf('Shop 5')).toBeUndefined();
  expect(document.activeElement?.ariaLabel).toBe('Actions for Shop 6');
});

test('whoever tracks a subscription by keyboard goes on from its row', async () => {
  start();
  await vi.waitFor(() => expect(rowOf('Shop 5')).toBeDefined());
  rowOf('Shop 5')!.querySelector<HTMLElement>('.rowDropDownMenuIcon')!.focus();
  await userEvent.keyboard('{Enter}{ArrowDown}');
  expect(document.activeElement?.textContent).toBe('Track Subscription');
  (document.activeElement as HTMLElement).click();
  expect(document.activeElement?.ariaLabel).toBe('Actions for Shop 5');
  await allAnswered();
  expect(document.activeElement?.ariaLabel).toBe('Actions for Shop 5');
});

test('a badge that goes leaves the focus to its row', async () => {
  const { TRANSACTION } = FinancialState;
  TRANSACTION.SUBSCRIPTION_FLAGS = { 5: { isTracked: true, label: 'SUB', state: 'tracked', tone: 'tracked' } };
  start();
  await vi.waitFor(() => expect(rowOf('Shop 5')?.querySelector('.subscriptionIndicator')).toBeTruthy());
  rowOf('Shop 5')!.querySelector<HTMLElement>('.subscriptionIndicator')!.focus();
  TRANSACTION.SUBSCRIPTION_FLAGS = {};
  EventBus.emit('Financial:SpendingList', { localOnly: true });
  expect(document.activeElement?.ariaLabel).toBe('Actions for Shop 5');
});

test('Tab leads through a subscription’s card and on from its row, and letters leave the subscription alone', async () => {
  const { TRANSACTION } = FinancialState;
  TRANSACTION.SUBSCRIPTION_FLAGS = { 5: { isTracked: true, label: 'SUB', state: 'tracked', tone: 'tracked' } };
  onTestFinished(() => void (TRANSACTION.SUBSCRIPTION_FLAGS = {}));
  start();
  await vi.waitFor(() => expect(rowOf('Shop 5')?.querySelector('.subscriptionIndicator')).toBeTruthy());
  const badge = rowOf('Shop 5')!.querySelector<HTMLElement>('.subscriptionIndicator')!;
  const focused = () => document.activeElement?.ariaLabel ?? document.activeElement?.textContent;
  badge.focus();
  await userEvent.keyboard('{Enter}{Tab}');
  expect(focused()).toBe('Untrack');
  await userEvent.keyboard('{Tab}');
  expect([focused(), badge.ariaExpanded]).toEqual(['Actions for Shop 5', 'false']);
  badge.focus();
  await userEvent.keyboard('{Enter}Aldi');
  expect(document.activeElement).toBe(badge);
});

test('the second of two clicks on a menu leaves the row below it alone', async () => {
  start();
  await vi.waitFor(() => expect(rowOf('Shop 5')).toBeDefined());
  const press = (name: string, detail: number) => {
    for (const type of ['mousedown', 'click'])
      rowOf(name)!
        .querySelector('.editName')!
        .dispatchEvent(new MouseEvent(type, { bubbles: true, detail }));
    return rowOf(name)!.querySelector<HTMLElement>('.transactionDropdown')!.style.display;
  };
  expect(press('Shop 5', 2)).not.toBe('block');
  expect(press('Shop 5', 1)).toBe('block');
});

test('Tab goes on from where the list was scrolled to', async () => {
  start();
  await vi.waitFor(() => expect(rowOf('Shop 5')).toBeDefined());
  const scroller = $('#transactionListScroll');
  scroller.scrollTop = 700;
  await frame();
  $('#transactionContent').focus();
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement?.matches('.rowDropDownMenuIcon')).toBe(true);
  expect(scroller.scrollTop).toBeGreaterThan(600);
});

test('a trade is asked for when it is first looked at, again after a failure, and its purchases turn like pages', async () => {
  const rows = [{ label: 'Symbol', value: 'VWRL' }];
  const purchases = [1, 2].map((number) => ({ label: `Purchase ${number}: Fees`, value: `£${number}` }));
  FinancialState.TRANSACTION.LIST = serverRows = [row(1, { brokerage: { id: 'b1', rows } })];
  start();
  await vi.waitFor(() => expect(rowOf('Shop 1')).toBeDefined());
  click(rowOf('Shop 1')!.querySelector('.editName')!);
  const asked: string[] = [];
  let reply: object = { success: false };
  answerRequests((path) => {
    asked.push(path);
    return { body: reply };
  });
  const toggle = $('.brokerageTradeToggle');
  const status = () => $('.brokerageDetailStatus')?.textContent;
  click(toggle);
  expect(status()).toBe('Loading trade details…');
  await vi.waitFor(() => expect(status()).toBe(''));
  reply = { success: true, brokerage: { id: 'b1', rows: [...rows, ...purchases] } };
  for (const _look of ['closed', 'open', 'closed', 'open']) click(toggle);
  await vi.waitFor(() => expect($('.brokeragePurchaseCount')?.textContent).toBe('1 of 2'));
  expect(asked).toEqual(['/api/snaptrade/activity/b1/details', '/api/snaptrade/activity/b1/details']);

  const [previous, next] = document.querySelectorAll('.brokeragePurchaseArrow');
  click(previous);
  expect($('.brokeragePurchaseCount').textContent).toBe('1 of 2');
  click(next);
  expect($('.brokeragePurchaseCount').textContent).toBe('2 of 2');
  expect($('.brokeragePurchasePage:not([hidden])').textContent).toContain('£2');
  expect(next.getAttribute('aria-disabled')).toBe('true');
});
