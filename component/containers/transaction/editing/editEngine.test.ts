import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { HalfTyped } from '#containers/shared-ui/unfinished/halfTyped';
import { startAnew } from '#containers/shared-ui/unfinished/testing/startAnew';
import { formatLongDate } from '#core/dates';
import { EventBus } from '#core/eventBus';
import { VirtualListRegistry } from '#core/lists/virtualListRegistry';
import { FinancialState } from '#core/state/financialState';
import { forgetApplied, noteApplied } from '#core/state/storeVersions';
import { UserState } from '#core/state/userState';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import type { LedgerEntry } from '#domain/ledger/entry';
import type { ApiReply } from '#domain/reply';
import '../../../../ui/styles/main.css';
import { Transaction } from '../transaction';
import '../transaction.css';
import page from '../transaction.html?raw';

const year = new Date().getFullYear();
const row = (id: number, fields: Partial<LedgerEntry> = {}): LedgerEntry => ({
  id,
  ledger: 'Spending',
  date: `${String(28 - Math.floor(id / 4)).padStart(2, '0')}/01/${year}`,
  amount: 40,
  name: `Shop ${id}`,
  category: 'Groceries',
  card: 'Monzo',
  region: 'United Kingdom',
  ...fields,
});

const loan = (id: number) => ({ id, name: 'Car', startDate: '', status: 'active', isArchived: false, completedDate: null });

let container: Transaction;
let sent: Record<string, unknown>[];
let answerEdit: () => Promise<ApiReply>;
let warnings: string[];
let stopListening: () => void;

beforeEach(async () => {
  document.documentElement.dataset.theme = 'dark';
  document.body.innerHTML = `<input id="monthSelectSpending" value="1"><input id="selectYear" value="${year}"><input id="searchSpending">
    <div style="height: 700px">${page}</div>`;
  VirtualListRegistry.ID = {};
  forgetApplied();
  noteApplied(['transactions'], { transactions: 1 });
  Object.assign(UserState, { REGION: 'United Kingdom' });
  Object.assign(UserState.CARDS, { CREDIT: ['Amex'], DEBIT: ['Monzo'] });
  UserState.CATEGORIES.SPENDING = ['Groceries', 'Gifts'];
  Object.assign(FinancialState.SINKING_FUND, { GOALS: { Holiday: 500 }, DEPOSITS: { Holiday: 10 } });
  FinancialState.SERVER_DISPOSABLE = 100;
  FinancialState.TRANSACTION.LIST = Array.from({ length: 90 }, (_, index) => row(index + 1));
  [sent, warnings] = [[], []];
  answerEdit = async () => ({ success: true });
  answerRequests(async (path, options) => {
    if (path === '/loans/engine') return { body: { success: true, loans: [loan(7), loan(8)], repayments: [] } };
    if (path !== '/insert/edit') return { body: { success: false } };
    sent.push(JSON.parse(String(options.body)));
    return { body: await answerEdit() };
  });
  stopListening = EventBus.subscribe('Notification:Show', ({ title, message }) => void warnings.push(`${title}: ${message}`));
  HalfTyped.goOn();
  container = new Transaction(document.body);
  EventBus.emit('Loader:RevealStart', { startsAt: 0, startsAtPerformance: 0 });
  container.onInit();
  await vi.waitFor(() => expect(rowOf('Shop 3')).toBeDefined());
});
/** As a new start of the page does. */
function startContainer(): void {
  container.onDestroy();
  container = new Transaction(document.body);
  container.onInit();
}
afterEach(() => {
  container.onDestroy();
  stopListening();
  removeHost();
});

const $ = <E extends HTMLElement = HTMLInputElement>(selector: string) => document.querySelector<E>(selector)!;
const rowOf = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('#transactionContent .rowContainer:not(details)')].find(
    (one) => one.querySelector('.editName')?.textContent === name,
  );
const amountOf = (name: string) => rowOf(name)?.querySelector('.amount')?.textContent;

async function edit(name: string): Promise<void> {
  const button = () => $('.transactionDetachedOverlay:not([inert]) .editRow');
  // The menu offers no edit before the server has stored the last one.
  await vi.waitFor(() => {
    rowOf(name)!.querySelector<HTMLElement>('.rowDropDownMenuIcon')!.click();
    expect(button()).toBeTruthy();
  });
  button().click();
  await vi.waitFor(() => expect(document.activeElement?.closest('.editingContainer')).toBeTruthy());
}

function type(selector: string, text: string): void {
  $(selector).focus();
  $(selector).value = text;
  $(selector).dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'insertFromPaste' }));
}

function news(list: LedgerEntry[]): void {
  FinancialState.TRANSACTION.LIST = list;
  EventBus.emit('Financial:SpendingList', { localOnly: true });
}

test('an edit shows at once, sends what was changed alone, and a refusal takes it back and says why', async () => {
  await edit('Shop 3');
  type('#editAmount', '850,20');
  // Meanwhile another device has filed it anew.
  news(FinancialState.TRANSACTION.LIST.map((entry) => (entry.id === 3 ? { ...entry, category: 'Gifts' } : entry)));
  let refuse = () => {};
  answerEdit = () => new Promise((resolve) => (refuse = () => resolve({ success: false, message: 'Too much.' })));
  $('#saveTransactionEdit').click();
  expect([amountOf('Shop 3'), FinancialState.SERVER_DISPOSABLE]).toEqual(['- £850.20', -710.2]);
  expect(rowOf('Shop 3')!.textContent).toContain('Gifts');
  await vi.waitFor(() => expect(sent).toEqual([{ id: 3, tag: 'Spending', updates: { amount: '850.2' } }]));
  refuse();
  await vi.waitFor(() => expect(warnings).toEqual(['Edit Failed: Shop 3: Too much.']));
  expect([amountOf('Shop 3'), FinancialState.SERVER_DISPOSABLE]).toEqual(['- £40.00', 100]);
  await vi.waitFor(() => expect($('#editAmount').value, 'ready for another try').toBe('850.20'));
  answerEdit = async () => ({ success: true });
  $('#saveTransactionEdit').click();
  expect(amountOf('Shop 3')).toBe('- £850.20');
});

test('an old payment counts at once when it gets a day after the opening balance, and no more when it has its own again', async () => {
  const { LIST } = FinancialState.TRANSACTION;
  const opening = row(200, { ledger: 'Income', name: 'baseline', category: 'baseline', date: row(4).date });
  news([
    ...LIST.slice(0, 3),
    opening,
    ...LIST.slice(3).map((entry) => (entry.id === 8 ? { ...entry, inOpening: 'holds' as const } : entry)),
  ]);
  for (const [date, disposable] of [
    [row(3).date, 60],
    [row(8).date, 100],
  ] as const) {
    await edit('Shop 8');
    $('#editDate').value = date;
    $('#saveTransactionEdit').click();
    expect(FinancialState.SERVER_DISPOSABLE).toBe(disposable);
  }
  answerEdit = async () => ({ success: true, stored: [{ inOpening: 'twice' }] }) as ApiReply;
  await edit('Shop 3');
  $('#editDate').value = row(8).date;
  $('#saveTransactionEdit').click();
  await vi.waitFor(() => expect(warnings.at(-1)).toMatch(/^Entry Edited: .*your main account counts it twice until/));
});

test('what is being typed outlives news, new neighbours of its name, and scrolling away', async () => {
  await edit('Shop 3');
  type('#editName', 'Half a na');
  news([row(200, { name: 'Shop 3', date: row(3).date }), ...FinancialState.TRANSACTION.LIST]);
  expect([$('#editName').value, document.activeElement?.id]).toEqual(['Half a na', 'editName']);
  const scroller = $('#transactionListScroll');
  scroller.scrollTop = scroller.scrollHeight;
  await vi.waitFor(() => expect($('#editName')).toBeNull());
  scroller.scrollTop = 0;
  await vi.waitFor(() => expect($('#editName')?.value).toBe('Half a na'));
  type('#editName', 'Half a name');
  expect($('#editName').value).toBe('Half a name');
  await userEvent.keyboard('{Escape}');
  expect([$('.rowEditor'), sent, $('.transactionGroupIndicator').textContent]).toEqual([null, [], 'Group 2']);
});

test('another row opens only once the changes to this one are saved or called off, also those that are refused late', async () => {
  const choose = (name: string) => {
    rowOf(name)!.querySelector<HTMLElement>('.rowDropDownMenuIcon')!.click();
    $('.transactionDetachedOverlay:not([inert]) .editRow').click();
  };
  const edited = () => document.querySelector('.editingContainer .editName')?.textContent;
  await edit('Shop 3');
  choose('Shop 5');
  expect([edited(), warnings], 'nothing was typed').toEqual(['Shop 5', []]);
  await vi.waitFor(() => expect(document.activeElement?.id).toBe('editAmount'));
  type('#editAmount', '4x');
  choose('Shop 3');
  expect([edited(), $('#editAmount').value, warnings]).toEqual([
    'Shop 5',
    '4x',
    ['Unsaved Changes: Save or cancel your changes to Shop 5 first.'],
  ]);
  await vi.waitFor(() => expect(document.activeElement?.id).toBe('editAmount'));
  type('#editAmount', '45');
  let refuse = () => {};
  answerEdit = () => new Promise((resolve) => (refuse = () => resolve({ success: false, message: 'Too much.' })));
  $('#saveTransactionEdit').click();
  choose('Shop 3');
  type('#editAmount', '33');
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  refuse();
  await vi.waitFor(() => expect(warnings.at(-1)).toBe('Edit Failed: Shop 5: Too much.'));
  expect([edited(), $('#editAmount').value]).toEqual(['Shop 3', '33']);
  $('#cancelTransactionEdit').click();
  expect([edited(), $('#editAmount').value]).toEqual(['Shop 5', '45']);
  // It was made after all.
  news(FinancialState.TRANSACTION.LIST.map((entry) => (entry.id === 5 ? { ...entry, amount: 45 } : entry)));
  await vi.waitFor(() => expect($('.rowEditor')).toBeNull());
});

test('a tour that begins in the middle of an edit gives it back as it was', async () => {
  await edit('Shop 3');
  type('#editName', 'Half a name');
  const own = FinancialState.TRANSACTION.LIST;
  HalfTyped.interrupt();
  // One of the examples has taken the row's place, and its number.
  news([row(3, { name: 'Example' }), row(203)]);
  const inTour = [$('.rowEditor'), rowOf('Example')?.isConnected];
  news([row(204, { name: 'Other example' })]);
  news(own);
  HalfTyped.goOn();
  expect(inTour).toEqual([null, true]);
  expect([$('#editName').value, warnings]).toEqual(['Half a name', []]);
});

test('what had been typed in a row is there again after the workspace has started anew', async () => {
  const date = row(3).date;
  const list = [row(200, { name: 'Shop 85', date: row(85).date }), ...FinancialState.TRANSACTION.LIST];
  news(list);
  const scroller = $('#transactionListScroll');
  scroller.scrollTop = scroller.scrollHeight;
  await vi.waitFor(() => expect(rowOf('Shop 84')).toBeDefined());
  document.querySelector<HTMLElement>('.transactionGroupSummary')!.click();
  await edit('Shop 85');
  const id = document.querySelector<HTMLElement>('.editingContainer')!.dataset.index;
  type('#editAmount', '850,20');
  $('#editDate').value = date;
  await startAnew(() => {
    startContainer();
    scroller.scrollTop = 0;
  });
  expect([document.querySelector<HTMLElement>('.editingContainer')?.dataset.index, $('#editAmount').value]).toEqual([id, '850.20']);
  EventBus.emit('Shortcut:SaveEdit');
  await vi.waitFor(() => expect(sent).toEqual([expect.objectContaining({ updates: { amount: '850.2', date } })]));
});

test('what another device changes in a row that is being edited shows, and isn’t undone, also after a new start', async () => {
  const changeElsewhere = (updates: Partial<LedgerEntry>) =>
    news(FinancialState.TRANSACTION.LIST.map((entry) => (entry.id === 3 ? { ...entry, ...updates } : entry)));
  await edit('Shop 3');
  type('#editName', 'Half a name');
  changeElsewhere({ amount: 77.5 });
  expect([$('#editAmount').value, $('#editName').value]).toEqual(['77.50', 'Half a name']);
  await startAnew(() => {
    changeElsewhere({ amount: 88 });
    startContainer();
  });
  await vi.waitFor(() => expect([$('#editAmount')?.value, $('#editName')?.value]).toEqual(['88', 'Half a name']));
  EventBus.emit('Shortcut:SaveEdit');
  await vi.waitFor(() => expect(sent).toEqual([{ id: 3, tag: 'Spending', updates: { name: 'Half a name' } }]));
});

test('what had been typed in a row waits while another month is on screen, and nothing else is saved for it', async () => {
  await edit('Shop 3');
  type('#editAmount', '850,20');
  const startElsewhere = () =>
    startAnew(() => {
      startContainer();
      news(FinancialState.TRANSACTION.LIST);
    });
  $('#monthSelectSpending').value = '2';
  await startElsewhere();
  EventBus.emit('Shortcut:SaveEdit');
  const place = `Shop 3 is in your ledger under ${formatLongDate(row(3).date)}, which the months on screen leave out.`;
  expect(warnings).toEqual([
    `Unsaved Changes: Your changes to Shop 3 aren’t saved yet. ${place}`,
    `Unsaved Changes: Save or cancel your changes to Shop 3 first. ${place}`,
  ]);
  await startElsewhere();
  $('#monthSelectSpending').value = '1';
  news(FinancialState.TRANSACTION.LIST);
  await vi.waitFor(() => expect($('#editAmount')?.value).toBe('850.20'));
  EventBus.emit('Shortcut:SaveEdit');
  await vi.waitFor(() => expect(sent).toEqual([{ id: 3, tag: 'Spending', updates: { amount: '850.2' } }]));
});

test('a row that is scrolled out of view is saved by its keys, and Tab goes on from its last field', async () => {
  const scroller = $('#transactionListScroll');
  const scrollAway = async () => {
    scroller.scrollTop = scroller.scrollHeight;
    await vi.waitFor(() => expect($('#editName')).toBeNull());
  };
  await edit('Shop 3');
  type('#editName', 'Half a name');
  await userEvent.keyboard('{Tab}');
  const next = document.activeElement;
  $('#editName').focus();
  await scrollAway();
  await userEvent.keyboard('{Tab}');
  expect([document.activeElement, $('#editName').value]).toEqual([next, 'Half a name']);
  await scrollAway();
  EventBus.emit('Shortcut:SaveEdit');
  await vi.waitFor(() => expect(sent).toEqual([{ id: 3, tag: 'Spending', updates: { name: 'Half a name' } }]));
});

test('a double click selects what was typed in a field, and nothing in the rest of the row', async () => {
  await edit('Shop 3');
  const selects = (element: Element) => element.dispatchEvent(new MouseEvent('mousedown', { detail: 2, bubbles: true, cancelable: true }));
  expect([$('#editAmount'), $('#editName'), rowOf('Shop 5')!.querySelector('.editName')!].map(selects)).toEqual([true, true, false]);
});

test('whoever saves by keyboard goes on at the row, at the one in its place, or at what could not be saved', async () => {
  const place = () => document.activeElement?.ariaLabel;
  const frame = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
  await edit('Shop 3');
  type('#editAmount', '45');
  await userEvent.keyboard('{Enter}');
  await frame();
  expect(place()).toBe('Actions for Shop 3');
  // Out of the month on screen.
  await edit('Shop 3');
  $('#editDate').value = `03/02/${year}`;
  $('#editAmount').focus();
  await userEvent.keyboard('{Enter}');
  await frame();
  expect([rowOf('Shop 3'), place()]).toEqual([undefined, expect.stringMatching('^Actions for Shop')]);

  await edit('Shop 5');
  type('#editAmount', '55');
  answerEdit = () => Promise.reject(new Error('connection lost'));
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect($('.rowEditor')).toBeTruthy());
  await frame();
  expect(document.activeElement?.id).toBe('editAmount');
  news(FinancialState.TRANSACTION.LIST.map((entry) => (entry.id === 5 ? { ...entry, amount: 55 } : entry)));
  await vi.waitFor(() => expect($('.rowEditor')).toBeNull());
  await frame();
  expect(place()).toBe('Actions for Shop 5');

  news([row(6, { ledger: 'LoanRepay', name: 'Boat', loanId: 8, overpaymentAmount: 15 })]);
  await edit('Boat');
  type('#editOverpayment', '20');
  answerEdit = async () => {
    await frame();
    return { success: true };
  };
  $('#saveTransactionEdit').focus();
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect($('.rowEditor')).toBeNull());
  await frame();
  expect(place()).toBe('Actions for Boat');
});

test('Escape leads back to the row, also from the amount', async () => {
  await edit('Shop 3');
  $('#editAmount').focus();
  await userEvent.keyboard('{Escape}');
  await vi.waitFor(() => expect(document.activeElement?.ariaLabel).toBe('Actions for Shop 3'));
});

test('a row that is deleted elsewhere says so to whoever is editing it', async () => {
  await edit('Shop 3');
  news(FinancialState.TRANSACTION.LIST.filter(({ id }) => id !== 3));
  expect(warnings).toEqual(['Edit Failed: Shop 3 was deleted elsewhere and is no longer in your ledger.']);
  expect($('.rowEditor')).toBeNull();
});

test('a fund pays no more than it holds, and nothing on a credit card', async () => {
  await edit('Shop 3');
  const fund = $('#editSinkingFund');
  fund.value = 'Holiday';
  $('#saveTransactionEdit').click();
  await vi.waitFor(() => expect(warnings[0]).toMatch(/^Sinking Fund Balance/));
  $('#editCard').value = 'Amex';
  $('#editCard').dispatchEvent(new Event('change'));
  expect([fund.value, fund.closest<HTMLElement>('.field')!.hidden]).toEqual(['none', true]);
  type('#editAmount', '');
  $('#saveTransactionEdit').click();
  expect([sent, document.activeElement?.id]).toEqual([[], 'editAmount']);
});

test('Enter in the date saves the row, and on its calendar button opens the calendar', async () => {
  await edit('Shop 3');
  const date = $<HTMLElementTagNameMap['custom-date']>('#editDate');
  date.focus();
  await userEvent.keyboard('{Tab}{Enter}');
  expect([date.isPanelOpen(), sent]).toEqual([true, []]);
  date.closePanel({ restoreFocus: true });
  date.value = row(50).date;
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(sent).toEqual([{ id: 3, tag: 'Spending', updates: { date: row(50).date } }]));
});

test('a date counts as it stands in its field, also before one has left that', async () => {
  await edit('Shop 3');
  $('custom-date').focus();
  await userEvent.keyboard('{Control>}a{/Control}31/02');
  EventBus.emit('Shortcut:SaveEdit');
  expect([sent, $('.rowEditor')]).toEqual([[], expect.anything()]);
  await userEvent.keyboard('{Control>}a{/Control}2/1/2020');
  EventBus.emit('Shortcut:SaveEdit');
  await vi.waitFor(() => expect(sent).toEqual([{ id: 3, tag: 'Spending', updates: { date: '02/01/2020' } }]));
});

test('an emptied date moves the payment to no other day', async () => {
  await edit('Shop 3');
  $('custom-date').focus();
  await userEvent.keyboard('{Control>}a{/Control}{Delete}{Tab}');
  $('#saveTransactionEdit').click();
  expect([sent, $('#editDate').value, $('.rowEditor')]).toEqual([[], '', expect.anything()]);
});

test('a corrected name brings its category along, and moves no payment to another card', async () => {
  news([row(3), row(50, { name: 'Waterstones', category: 'Gifts', card: 'Amex' })]);
  await edit('Shop 3');
  $('#editName').select();
  await userEvent.keyboard('waters');
  await vi.waitFor(() => expect($('.merchantSuggested')).not.toBeNull());
  await userEvent.keyboard('{Enter}');
  $('#saveTransactionEdit').click();
  await vi.waitFor(() => expect(sent).toEqual([{ id: 3, tag: 'Spending', updates: { name: 'Waterstones', category: 'Gifts' } }]));
});

test('an open loan payment undoes nothing that another device has changed in it', async () => {
  const boat = { ledger: 'LoanRepay', name: 'Boat', loanId: 8, overpaymentAmount: 15 } as const;
  news([row(6, boat)]);
  await edit('Boat');
  type('#editOverpayment', '20');
  const date = row(50).date;
  news([row(6, { ...boat, amount: 115, date })]);
  expect([$('#editAmount').value, $('#editOverpayment').value, $('#editDate').value]).toEqual(['100', '20', date]);
  $('#saveTransactionEdit').click();
  await vi.waitFor(() => expect(sent).toEqual([{ id: 6, tag: 'LoanRepay', updates: { amount: 120, overpaymentAmount: 20 } }]));
});

test('a payment of a loan is sent once, however often it is saved before the answer', async () => {
  news([row(6, { ledger: 'LoanRepay', name: 'Boat', loanId: 8, overpaymentAmount: 15 })]);
  await edit('Boat');
  type('#editOverpayment', '20');
  let accept = () => {};
  answerEdit = () => new Promise((resolve) => (accept = () => resolve({ success: true })));
  $('#editOverpayment').focus();
  await userEvent.keyboard('{Enter}{Enter}{Escape}');
  EventBus.emit('Shortcut:SaveEdit');
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  expect($('#editOverpayment').value).toBe('20');
  accept();
  await vi.waitFor(() => expect($('.rowEditor')).toBeNull());
  expect(sent).toEqual([{ id: 6, tag: 'LoanRepay', updates: { amount: 45, overpaymentAmount: 20 } }]);
  // Made, but never answered.
  await edit('Boat');
  type('#editOverpayment', '30');
  answerEdit = () => Promise.reject(new Error('connection lost'));
  $('#saveTransactionEdit').click();
  await vi.waitFor(() => expect(warnings).toEqual([expect.stringMatching('^Change Not Confirmed')]));
  expect($('#editOverpayment').value).toBe('30');
  news([row(6, { ledger: 'LoanRepay', name: 'Boat', loanId: 8, amount: 55, overpaymentAmount: 30 })]);
  await vi.waitFor(() => expect($('.rowEditor')).toBeNull());
});

test('every kind of row opens the fields that it lets one change', async () => {
  const bank = { bankImportId: 'b', accountLabel: '', importedAt: '', importSource: '', userSeenAt: '' };
  const brokerage = { id: 'x', rows: [{ label: 'Movement', value: 'Fee' }] };
  news([
    row(1, { ledger: 'Income', name: 'baseline', category: 'baseline' }),
    row(2, { ledger: 'Income', name: 'Shell', category: 'Dividends', brokerage }),
    row(3, { name: 'Broker', brokerage }),
    row(4, { ledger: 'CreditRepay', name: 'Closed card', card: 'Closed card', action: 'repayment' }),
    row(5, { ledger: 'LoanRepay', name: 'Car', loanId: 7, lumetoBankTransaction: bank }),
    row(6, { ledger: 'LoanRepay', name: 'Boat', loanId: 8, amount: 40, overpaymentAmount: 15 }),
    row(7, { ledger: 'Income', name: 'Zara', category: 'Refund', card: '' }),
  ]);
  const fields: Record<string, string[]> = {};
  for (const name of ['Baseline', 'Shell', 'Broker', 'Closed card', 'Car', 'Boat', 'Zara']) {
    await edit(name);
    const controls = document.querySelectorAll<HTMLInputElement>('.editingContainer :is(input, textarea, custom-select, custom-date)');
    fields[name] = [...controls].map(({ id, value }) => `${id}=${value}`);
  }
  expect(fields).toEqual({
    Baseline: ['editAmount=40', `editWhatYouHadOn=${row(1).date}`],
    Shell: ['editCategory=Dividends', `editDate=${row(2).date}`],
    Broker: ['editCategory=Fee', `editDate=${row(3).date}`, 'editDescription='],
    'Closed card': ['editAmount=40', 'editCard=Closed card', `editDate=${row(4).date}`],
    Car: ['editLoan=7', 'editOverpayment=0', `editDate=${row(5).date}`],
    Boat: ['editAmount=25', 'editLoan=8', 'editOverpayment=15', `editDate=${row(6).date}`],
    Zara: [
      'editAmount=40',
      'editName=Zara',
      'editCategory=Refund',
      'editPaidInto=none',
      'editRegion=United Kingdom',
      `editDate=${row(7).date}`,
    ],
  });
});

test('what was invested by then is added to the opening balance with a press of Save', async () => {
  news([row(1, { ledger: 'Income', name: 'baseline', category: 'baseline' }), row(2)]);
  EventBus.set('BrokerageCapital:AtOpening', [{ place: 'Alpaca', amount: 60.1 }]);
  const restored = vi.fn();
  const stop = [
    EventBus.subscribe('ToolBar:ShowDays', ([day]) => void ($('#searchSpending').value = day)),
    EventBus.subscribe('ToolBar:ProductTourRestore', restored),
  ];
  const open = async () => {
    EventBus.emit('Transaction:EditOpening', { place: 'Alpaca' });
    await vi.waitFor(() => expect(document.activeElement).toBe($('#editAmount')));
    expect([$('#editAmount').value, $('#editNowWith').value]).toEqual(['100.10', '£60.10 at Alpaca']);
  };
  await open();
  $('#cancelTransactionEdit').click();
  expect([amountOf('Baseline'), sent]).toEqual(['+ £40.00', []]);
  expect(restored, 'the ledger shows what it did before').toHaveBeenCalledOnce();
  await open();
  $('#saveTransactionEdit').click();
  await vi.waitFor(() => expect(sent).toEqual([{ id: 1, tag: 'Income', updates: { amount: '100.1' } }]));
  expect(restored).toHaveBeenCalledTimes(2);
  for (const each of stop) each();
});

test('the opening balance alone may be set below zero', async () => {
  news([row(1, { ledger: 'Income', name: 'baseline', category: 'baseline' }), row(2)]);
  await edit('Baseline');
  type('#editAmount', '-1.200,50');
  $('#saveTransactionEdit').click();
  expect([amountOf('Baseline'), FinancialState.SERVER_DISPOSABLE]).toEqual(['- £1,200.50', -1140.5]);
  await vi.waitFor(() => expect(sent).toEqual([{ id: 1, tag: 'Income', updates: { amount: '-1200.5' } }]));
  await edit('Shop 2');
  type('#editAmount', '-5');
  $('#saveTransactionEdit').click();
  expect(sent).toHaveLength(1);
});
