import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { HalfTyped } from '#containers/shared-ui/unfinished/halfTyped';
import { startAnew } from '#containers/shared-ui/unfinished/testing/startAnew';
import { loadContainers } from '#core/containers/containerHost';
import { EventBus } from '#core/eventBus';
import { FinancialState } from '#core/state/financialState';
import { isChanging } from '#core/state/fresh';
import type { LedgerEntry } from '#domain/ledger/entry';
import { UserState } from '#core/state/userState';
import { answerRequests, removeHost, type ServerAnswer } from '#core/testing/fakeHost';
import { dayOf, formatDay } from '#domain/dates';
import '../../../ui/styles/main.css';
import { sayWhereItWent } from './entries/sayWhereItWent';
import { findRefundedCard } from './entries/refundedCard';
import { InputLedger } from './input-ledger';
import { ManualEntry } from './manual-entry/manual-entry';

type Body = Record<string, unknown>;

const today = () => formatDay(dayOf(new Date()));
const field = <E extends HTMLElement = HTMLInputElement>(id: string) => document.getElementById(id) as E;
const pick = (id: string, value: string) => field<HTMLElementTagNameMap['custom-select']>(id).selectValue(value);
const type = async (id: string, text: string) => {
  field(id).focus();
  await userEvent.keyboard(text);
};
/** On a slow computer the list of what was typed before may come first. */
const chooseListed = async (shop: string) => {
  await vi.waitFor(() => expect(document.querySelector('.merchantSuggestedActive')?.textContent).toContain(shop));
  await userEvent.keyboard('{Enter}');
};
const list = () => FinancialState.TRANSACTION.LIST;

const isOpen = () => field('closeManualEntries').checkVisibility() && !field('addToLedgerInputs').getAnimations().length;

let sent: { path: string; body: Body }[];
let answer: (path: string, body: Body) => ServerAnswer | Promise<ServerAnswer>;
let warnings: string[];
/** The server answers only then. */
let goOn: () => void;

beforeAll(async () => {
  document.documentElement.dataset.theme = 'dark';
  document.body.innerHTML = '<div class="main" style="position: fixed; inset: 100px 0 0"></div>';
  UserState.REGION = 'United Kingdom';
  UserState.CATEGORIES.SPENDING = ['Groceries', 'Gifts'];
  UserState.CATEGORIES.INCOME = ['Salary'];
  Object.assign(UserState.CARDS, { CREDIT: ['Amex', 'Barclaycard'], DEBIT: ['Monzo'] });
  FinancialState.SINKING_FUND.GOALS = { Holiday: 100 };
  answerRequests(() => ({ body: { success: false } }));
  expect(await loadContainers([{ container: InputLedger, children: [{ container: ManualEntry }] }])).toBe(true);
  HalfTyped.goOn();
  EventBus.subscribe('Notification:Show', ({ title, message }) => void warnings.push(`${title}: ${message}`));
});

beforeEach(() => {
  localStorage.setItem('userId', '7');
  [sent, warnings] = [[], []];
  let lastId = 0;
  answer = () => ({ body: { success: true, rowId: (lastId += 1) } });
  const whenAllowed = new Promise<void>((resolve) => (goOn = resolve));
  answerRequests(async (path, { body }) => {
    if (!path.startsWith('/insert/')) return { body: { success: false } };
    const request = { path, body: JSON.parse(String(body)) as Body };
    sent.push(request);
    await whenAllowed;
    return answer(path, request.body);
  });
  FinancialState.TRANSACTION.LIST = [];
  FinancialState.REST_EASY.ENTRY = [];
  FinancialState.SINKING_FUND.DEPOSITS = { Holiday: 30 };
  FinancialState.SERVER_DISPOSABLE = 100;
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(async () => {
  goOn();
  await vi.waitFor(() => expect(isChanging(['transactions', 'restEasy', 'loans'])).toBe(false));
  if (field('addToLedgerInputs').checkVisibility()) field('closeManualEntries').click();
  removeHost();
  vi.restoreAllMocks();
});

async function fillSpending(amount = '12,50'): Promise<void> {
  EventBus.emit('InputLedger:OpenManual', { mode: 'spending' });
  await userEvent.keyboard('Tesco');
  await type('inputAmount', amount);
  pick('category', 'Groceries');
  pick('cardType', 'Monzo');
  field('inputAmount').focus();
}

test.each<[string, () => void | Promise<void>, string, Body]>([
  ['spending', fillSpending, 'spending', { name: 'Tesco', category: 'Groceries', card: 'Monzo', isDpa: '0', sinkingFund: null }],
  [
    'income',
    async () => {
      await userEvent.keyboard('Studio{Tab}12.5');
      pick('category', 'Salary');
    },
    'income',
    { name: 'Studio', category: 'Salary', region: 'United Kingdom' },
  ],
  [
    'creditRepay',
    async () => {
      await userEvent.keyboard('12.5');
      document.querySelectorAll<HTMLElement>('.creditOutstandingCard')[1].click();
    },
    'credit',
    { card: 'Barclaycard', action: 'repayment' },
  ],
  [
    'restEasy',
    async () => {
      await userEvent.keyboard('12.5');
      pick('category', 'Interest');
      // Interest is never paid out.
      pick('cardType', 'Withdraw');
    },
    'restEasy',
    { name: 'Interest' },
  ],
])('a %s is stored and listed at once, and the form keeps its values', async (mode, fill, kind, body) => {
  EventBus.emit('InputLedger:OpenManual', { mode });
  await fill();
  field('inputAmount').focus();
  await userEvent.keyboard('{Enter}');
  const rows = mode === 'restEasy' ? FinancialState.REST_EASY.ENTRY : list();
  expect(rows).toMatchObject([{ amount: 12.5, date: today(), optimistic: true }]);
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  expect(sent[0]).toMatchObject({ path: `/insert/${kind}`, body: { amount: 12.5, date: today(), ...body } });
  goOn();
  await vi.waitFor(() => expect(isChanging(['transactions', 'restEasy'])).toBe(false));
  expect([field('inputAmount').value, warnings]).toEqual([expect.stringMatching(/^12[.,]50?$/), []]);
});

test('Tab goes round in the form, and Escape closes it', async () => {
  const opener = Object.assign(document.createElement('button'), { id: 'transactionContent' });
  document.body.append(opener);
  goOn();
  await fillSpending();
  field('addToLedger').focus();
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement?.id).toBe('manualEntryTitle');
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  expect(document.activeElement?.id).toBe('addToLedger');
  await userEvent.keyboard('{Escape}');
  await vi.waitFor(() => expect([document.activeElement, isOpen()]).toEqual([opener, false]));
  opener.remove();
});

test('a sinking fund pays the one entry that it was chosen for', async () => {
  goOn();
  await fillSpending();
  pick('sinkingFundSelect', 'Holiday');
  await userEvent.keyboard('{Enter}');
  field('closeManualEntries').click();
  await fillSpending();
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(sent.map(({ body }) => body.sinkingFund)).toEqual(['Holiday', null]));
});

test('a fund or category that another device has renamed is asked for again', async () => {
  const offerFunds = (goals: Record<string, number>) => {
    FinancialState.SINKING_FUND.GOALS = goals;
    EventBus.emit('SinkingFund:Change');
  };
  onTestFinished(() => {
    offerFunds({ Holiday: 100 });
    UserState.CATEGORIES.SPENDING = ['Groceries', 'Gifts'];
  });
  await fillSpending();
  pick('sinkingFundSelect', 'Holiday');
  offerFunds({ Summer: 100 });
  offerFunds({ Summer: 100, Winter: 100 });
  UserState.CATEGORIES.SPENDING = ['Food', 'Gifts'];
  await userEvent.keyboard('{Enter}');
  expect([field('sinkingFundSelect').value, field('category').value, sent]).toEqual(['', '', []]);
});

test('a bill that was begun for a card that another device removes is for no other card', async () => {
  onTestFinished(() => void (UserState.CARDS.CREDIT = ['Amex', 'Barclaycard']));
  EventBus.emit('InputLedger:OpenManual', { mode: 'creditRepay' });
  await userEvent.keyboard('200');
  UserState.CARDS.CREDIT = ['Barclaycard'];
  EventBus.emit('Transaction:RefreshCreditBalances');
  await userEvent.keyboard('{Enter}');
  expect([field('cardType').value, field('creditOutstandingCards').ariaInvalid, sent]).toEqual(['', 'true', []]);
  document.querySelector<HTMLElement>('.creditOutstandingCard')!.click();
  expect([field('cardType').value, field('creditOutstandingCards').ariaInvalid]).toEqual(['Barclaycard', null]);
});

test('whoever types the next purchase before the answer spreads it over no months, and no fund pays it', async () => {
  await fillSpending('27');
  pick('sinkingFundSelect', 'Holiday');
  field('useDpa').click();
  field('applyDpa').click();
  field('addToLedger').click();
  field('merchantInput').select();
  await type('merchantInput', 'Aldi');
  expect(field('inputAmount').value, 'what Tesco got').toBe('');
  await type('inputAmount', '27{Enter}');
  goOn();
  await vi.waitFor(() => expect(sent).toHaveLength(2));
  expect(sent.map(({ body: { name, isDpa, sinkingFund } }) => [name, isDpa, sinkingFund])).toEqual([
    ['Tesco', '3', 'Holiday'],
    ['Aldi', '0', null],
  ]);
});

test('while other things stand in the place of the ledger, the person reads that an entry is in it', async () => {
  goOn();
  const ledger = Object.assign(document.createElement('div'), { id: 'transactionContent', textContent: 'Tesco' });
  document.body.append(ledger);
  for (const isHidden of [false, true]) {
    ledger.hidden = isHidden;
    await fillSpending();
    await userEvent.keyboard('{Enter}');
    await vi.waitFor(() => expect(isChanging(['transactions'])).toBe(false));
    expect(warnings).toEqual(isHidden ? ['Entry Added: Tesco is in your ledger. "Transactions" shows it.'] : []);
    field('closeManualEntries').click();
  }
  ledger.remove();
});

test('a payment from before the opening balance is taken from the main account until the person corrects that', async () => {
  const says = (stored: Partial<LedgerEntry>) => () => ({ body: { success: true, rowId: 1, stored: [{ id: 1, ...stored }] } });
  answer = says({ inOpening: 'twice' });
  goOn();
  await fillSpending();
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(warnings).toEqual([expect.stringContaining('Your opening balance holds it already')]));
  expect(FinancialState.SERVER_DISPOSABLE).toBe(87.5);
  answer = () => ({ body: { success: false } });
  EventBus.emit('InputLedger:CorrectMainAccount');
  await vi.waitFor(() => expect(warnings.splice(1)).toEqual(['Main Account Not Corrected: Tesco still counts there.']));
  expect([FinancialState.SERVER_DISPOSABLE, sent.splice(1).length]).toEqual([87.5, 1]);
  answer = says({ inOpening: 'holds' });
  EventBus.emit('InputLedger:CorrectMainAccount');
  expect(FinancialState.SERVER_DISPOSABLE).toBe(100);
  await vi.waitFor(() => expect(isChanging(['transactions'])).toBe(false));
  expect(sent.splice(1)).toMatchObject([{ path: '/insert/edit', body: { id: 1, tag: 'Spending', updates: { inOpening: 'holds' } } }]);
  EventBus.emit('InputLedger:CorrectMainAccount');
  expect(sent, 'once').toHaveLength(1);
  const dpa = { parentId: 2 } as LedgerEntry['dpa'];
  FinancialState.TRANSACTION.LIST = [3, 2].map((id) => ({ ...list()[0], id, dpa, inOpening: 'twice' }));
  EventBus.emit('InputLedger:CorrectMainAccount');
  await vi.waitFor(() => expect(sent.splice(1)).toMatchObject([{ body: { id: 2 } }]));
});

test('a refused entry is taken out again, the person reads why, and what they typed is still there', async () => {
  answer = () => ({ body: { success: false, message: 'This card was removed.' } });
  await fillSpending();
  await userEvent.keyboard('{Enter}');
  expect([list().length, FinancialState.SERVER_DISPOSABLE]).toEqual([1, 87.5]);
  goOn();
  await vi.waitFor(() => expect(warnings).toEqual(['Transaction Not Added: Tesco, £12.50: This card was removed.']));
  expect([list().length, FinancialState.SERVER_DISPOSABLE, field('merchantInput').value]).toEqual([0, 100, 'Tesco']);
});

test('of an entry that is refused once its form is closed, the person reads which one it was, and no form opens', async () => {
  await fillSpending();
  field('spentDateInput').value = '02/01/2026';
  field('inputAmount').focus();
  await userEvent.keyboard('{Enter}');
  field('closeManualEntries').click();
  answer = () => ({ body: { success: false, message: 'Choose another card.' } });
  goOn();
  await vi.waitFor(() => expect(warnings).toEqual(['Transaction Not Added: Tesco, £12.50, 2nd Jan 2026: Choose another card.']));
  expect(isOpen()).toBe(false);
});

test('whatever is pressed twice or held pays once, a later press asks, the next one pays again, and a lost answer is asked for again', async () => {
  let answers = 0;
  answer = () => {
    answers += 1;
    if (answers === 2) throw new Error('connection lost');
    return { body: { success: true, rowId: answers } };
  };
  goOn();
  await fillSpending();
  let time = performance.now();
  vi.spyOn(performance, 'now').mockImplementation(() => time);
  await userEvent.dblClick(field('addToLedger'));
  field('inputAmount').dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', repeat: true, bubbles: true, cancelable: true }));
  await vi.waitFor(() => expect(isChanging(['transactions'])).toBe(false));
  field('inputAmount').focus();
  time += 400;
  await userEvent.keyboard('{Enter}');
  time += 600;
  await userEvent.click(field('addToLedger'));
  expect([list().length, warnings]).toEqual([1, [expect.stringMatching(/^Added Already/)]]);
  time += 600;
  await userEvent.click(field('addToLedger'));
  await vi.waitFor(() => expect(sent).toHaveLength(3));
  const keys = sent.map(({ body }) => body.entryKey);
  expect([keys[1] === keys[2], keys[0] === keys[1], list().length]).toEqual([true, false, 2]);
  await vi.waitFor(() => expect(field('manualEntryStatus').textContent).toBe('Tesco added 2 times as Groceries.'));
});

test('what is typed on after Enter is the next amount, and no longer one', async () => {
  await fillSpending('12');
  await userEvent.keyboard('{Enter}15');
  expect(field('inputAmount').value).toBe('15');
  const clickAndType = async (text: string) => {
    await userEvent.click(field('inputAmount'));
    await userEvent.keyboard(text);
    return field('inputAmount').value;
  };
  await userEvent.keyboard('{Enter}');
  expect(await clickAndType('8')).toBe('8');
  await userEvent.keyboard('{Enter}');
  field('category').focus();
  expect(await clickAndType('7')).toBe('7');
  // That one is in no ledger yet, and may be corrected.
  field('category').focus();
  expect(await clickAndType('5')).toHaveLength(2);
});

test('whoever heard that no answer came hears of the one that comes late, and pressing again then pays nothing', async () => {
  await fillSpending();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  field('addToLedger').click();
  await vi.advanceTimersByTimeAsync(16_000);
  vi.useRealTimers();
  expect([warnings, field('merchantInput').value]).toEqual([[expect.stringMatching(/^Change Not Confirmed: Tesco, £12.50/)], 'Tesco']);
  goOn();
  await vi.waitFor(() => expect(warnings.at(-1)).toBe('Entry Added: Tesco, £12.50: It is in your ledger now.'));
  const time = performance.now() + 1000;
  vi.spyOn(performance, 'now').mockImplementation(() => time);
  field('addToLedger').click();
  expect([sent.length, field('merchantInput').value]).toEqual([1, '']);
});

test('what is missing is marked, what can’t be read gets a word, and nothing is sent', async () => {
  EventBus.emit('InputLedger:OpenManual', { mode: 'income' });
  EventBus.emit('InputLedger:OpenManual', { mode: 'spending' });
  await userEvent.keyboard('{Enter}');
  expect(document.activeElement).toBe(field('merchantInput'));
  await vi.waitFor(() => expect(field('category').style.boxShadow).not.toBe(''));
  // Whoever listens hears it of the part that has the focus.
  const isSaid = () => field('category').shadowRoot!.querySelector('[role=combobox]')!.ariaInvalid;
  expect([isSaid(), pick('category', 'Groceries'), isSaid()]).toEqual(['true', undefined, null]);
  await fillSpending('1.234');
  await userEvent.keyboard('{Enter}');
  expect(document.querySelector('.field-note')?.textContent).toContain('can be read in two ways');
  await userEvent.clear(field('inputAmount'));
  await userEvent.keyboard('-15{Enter}');
  expect(document.querySelector('.field-note')?.textContent).toContain('a refund as Income');
  EventBus.emit('InputLedger:OpenManual', { mode: 'income' });
  expect([document.querySelector('.field-note'), field('inputAmount').ariaInvalid]).toEqual([null, null]);
  await fillSpending('4');
  await userEvent.clear(field('inputAmount'));
  await type('inputAmount', '40');
  pick('sinkingFundSelect', 'Holiday');
  field('inputAmount').focus();
  await userEvent.keyboard('{Enter}');
  expect(warnings).toEqual([expect.stringMatching(/^Sinking Fund Balance/)]);
  pick('cardType', 'Amex');
  expect([field('sinkingFundSelect').value, field('sinkingFundField').dataset.tooltipTitle]).toEqual(['none', 'Sinking Fund Unavailable']);
  expect([sent, list()]).toEqual([[], []]);
});

test('a date that can’t be read is never taken for today', async () => {
  await fillSpending();
  await type('spentDateInput', '1/1/20');
  field('inputAmount').focus();
  await userEvent.keyboard('{Enter}');
  expect([field('spentDateInput').shadowRoot!.querySelector('input')!.value, field('spentDateInput').value, sent]).toEqual([
    '1/1/20',
    '',
    [],
  ]);
  await type('spentDateInput', today());
});

test('what was typed goes with the date that the form shows, and a form opened anew begins with today', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 31, 23, 59) });
  const open = (mode: string) => EventBus.emit('InputLedger:OpenManual', { mode });
  const clickInto = () => (field('closeManualEntries').focus(), field('addToLedger').focus());
  open('spending');
  vi.setSystemTime(new Date(2027, 0, 1, 0, 1));
  clickInto();
  expect(field('spentDateInput').value).toBe('01/01/2027');
  await type('merchantInput', 'Tesco');
  vi.setSystemTime(new Date(2027, 0, 2, 0, 1));
  clickInto();
  expect(field('spentDateInput').value).toBe('01/01/2027');

  field('spentDateInput').value = '03/11/2026';
  open('income');
  expect(field('spentDateInput').value).toBe('03/11/2026');
  open('spending');
  field('closeManualEntries').click();
  open('spending');
  expect(field('spentDateInput').value).toBe('02/01/2027');
  vi.useRealTimers();
  field('closeManualEntries').click();
});

test('a form left open with what it has stored goes on with the new day, but not in the middle of a row of entries', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 31, 23, 59) });
  EventBus.emit('InputLedger:OpenManual', { mode: 'spending' });
  await fillSpending();
  goOn();
  field('addToLedger').click();
  await expect.poll(() => list()[0]?.id).toBe(1);
  const typedAt = async (...time: [date: number, hour: number, minute: number]) => {
    vi.setSystemTime(new Date(2027, 0, ...time));
    field('inputAmount').select();
    await userEvent.keyboard('7');
    return field('spentDateInput').value;
  };
  field('inputAmount').focus();
  expect(await typedAt(1, 0, 1)).toBe('31/12/2026');
  field('addToLedger').click();
  await expect.poll(() => list()[1]?.id).toBeDefined();
  field('inputAmount').focus();
  expect(await typedAt(1, 9, 0)).toBe('01/01/2027');
  vi.useRealTimers();
  field('closeManualEntries').click();
});

test('another kind of entry asks for its own category, and the same kind keeps it', async () => {
  EventBus.emit('InputLedger:OpenManual', { mode: 'spending' });
  pick('category', 'Groceries');
  EventBus.emit('Shortcut:ToggleTransInputs', 'income');
  expect([field('category').value, field('inputAmount').value]).toEqual(['', '']);
  pick('manualEntryTitle', 'spending');
  expect([field('category').value, field('manualEntryTitle').value, field('addToLedger').textContent]).toEqual([
    '',
    'spending',
    'Add Spending',
  ]);
  pick('category', 'Gifts');
  EventBus.emit('Shortcut:ToggleTransInputs', 'spending');
  await vi.waitFor(() => expect(field('addToLedgerInputs').checkVisibility()).toBe(false));
  EventBus.emit('InputLedger:OpenManual', { mode: 'spending' });
  expect(field('category').value).toBe('Gifts');
  UserState.CATEGORIES.SPENDING = [...UserState.CATEGORIES.SPENDING, 'Books'];
  field('category').focus();
  expect([field('category').value, field('category').textContent]).toEqual(['Gifts', expect.stringContaining('Books')]);
  const heard = () => ['category', 'cardType'].map((id) => field(id).shadowRoot!.querySelector('[role=combobox]')!.ariaLabel);
  EventBus.emit('InputLedger:OpenManual', { mode: 'restEasy' });
  expect(heard()).toEqual(['Movement', 'Flow']);
  EventBus.emit('InputLedger:OpenManual', { mode: 'spending' });
  expect(heard()).toEqual(['Category', 'Card']);
  expect(field('category').shadowRoot!.textContent).toContain('Select Category');
});

test('a shop chosen from the list changes nothing that was chosen by hand before', async () => {
  FinancialState.TRANSACTION.LIST = [
    { name: 'Tesco', amount: 5, region: 'United Kingdom', ledger: 'Spending', category: 'Gifts', card: 'Amex', date: '01/05/2026' },
  ];
  EventBus.emit('InputLedger:OpenManual', { mode: 'spending' });
  pick('cardType', 'Monzo');
  pick('sinkingFundSelect', 'Holiday');
  // Refused, for there is no amount yet: it is still the same entry.
  field('addToLedger').click();
  await type('merchantInput', 'tes');
  await chooseListed('Tesco');
  expect(['category', 'cardType', 'sinkingFundSelect'].map((id) => field(id).value)).toEqual(['Gifts', 'Monzo', 'Holiday']);
});

test('a shop whose category and card have left the settings doesn’t get those of the last purchase', async () => {
  const lidl = { name: 'Lidl', amount: 5, region: 'United Kingdom', ledger: 'Spending', card: 'Starling', date: '01/05/2026' } as const;
  FinancialState.TRANSACTION.LIST = [{ ...lidl, category: 'Food' }];
  goOn();
  await fillSpending();
  await userEvent.keyboard('{Enter}');
  field('merchantInput').select();
  await type('merchantInput', 'lid');
  await chooseListed('Lidl');
  expect(['category', 'cardType'].map((id) => field(id).value)).toEqual(['', '']);
});

test('a shop that gave money back brings the category that such an entry had last', async () => {
  const tesco = { name: 'Tesco', amount: 5, region: 'United Kingdom' };
  FinancialState.TRANSACTION.LIST = [
    { ...tesco, ledger: 'Income', category: 'Refund', date: '02/05/2026' },
    { ...tesco, ledger: 'Spending', category: 'Gifts', card: 'Amex', date: '01/05/2026' },
  ];
  for (const [mode, category] of [
    ['spending', 'Gifts'],
    ['income', 'Refund'],
  ]) {
    EventBus.emit('InputLedger:OpenManual', { mode });
    await userEvent.keyboard('tes');
    await chooseListed('Tesco');
    expect(field('category').value).toBe(category);
  }
  EventBus.emit('InputLedger:OpenManual', { mode: 'spending' });
  await userEvent.keyboard('tesco{Tab}');
  expect(field('category').value, 'typed in full').toBe('Gifts');
  field('merchantInput').select();
  await type('merchantInput', 'sainsburys{Tab}');
  expect(field('category').value, 'typed in full for the first time').toBe('Groceries');
  field('merchantInput').select();
  await type('merchantInput', 'gifts{Tab}');
  expect(field('category').value, 'called like a category').toBe('Gifts');
});

test('a credit card’s bill that is typed as spending is named, and a shop’s purchase isn’t', () => {
  UserState.CARDS.CREDIT.push('Tesco');
  const spending: LedgerEntry = {
    ledger: 'Spending',
    name: 'Tesco',
    category: 'Groceries',
    amount: 150,
    date: today(),
    region: 'United Kingdom',
  };
  FinancialState.TRANSACTION.LIST = [spending, { ...spending, name: 'Amex' }];
  for (const row of FinancialState.TRANSACTION.LIST) sayWhereItWent([row], {});
  expect(warnings).toEqual([expect.stringMatching(/Amex is your credit card\. If this paid its bill, /)]);
});

test('whoever begins to fill Rava Devi in the first week is asked whether the opening balance has that', () => {
  const saved = { name: 'Emergency Fund', amount: 500, date: today() };
  const asks = (rows: object[], counted: string) => {
    FinancialState.REST_EASY.ENTRY = rows as typeof FinancialState.REST_EASY.ENTRY;
    FinancialState.TRANSACTION.LIST = [{ ledger: 'Income', name: 'Baseline', category: 'Baseline', amount: 900, date: counted }];
    sayWhereItWent([{ ...saved, ledger: 'RestEasy', category: '' }], {});
    return warnings.splice(0).some((warning) => /^Is £500\.00 missing from your opening balance\?.*make it £1,400\.00/s.test(warning));
  };
  expect([asks([saved], today()), asks([saved, saved], today()), asks([saved], '01/01/2020')]).toEqual([true, false, false]);
});

test('what a linked bank has told of, and is typed again, is named', () => {
  const typed: LedgerEntry = { ledger: 'Spending', name: 'Rent', category: 'Rent', amount: 980, date: '01/03/2026' };
  const stamp = { bankImportId: 'a', accountLabel: 'Monzo', importedAt: '', importSource: 'automatic', userSeenAt: null };
  const isNamed = (told: Partial<LedgerEntry>, date = typed.date, row = typed) => {
    FinancialState.TRANSACTION.LIST = [row, { ...row, name: 'Smith Lettings', lumetoBankTransaction: stamp, date, ...told }];
    sayWhereItWent([{ ...row, date }], {});
    return warnings
      .splice(0)
      .join()
      .includes(`as ${told.name ?? 'Smith Lettings'}: if you mean that payment, delete the one`);
  };
  expect([isNamed({}), isNamed({ amount: 98 }), isNamed({ lumetoBankTransaction: undefined })]).toEqual([true, false, false]);
  const exact = { ...typed, amount: 979.6 };
  const namedOn = (date: string) => [typed, exact].map((row) => isNamed({ amount: 979.6, date }, typed.date, row));
  expect(['28/02/2026', '05/03/2026', '06/03/2026'].map(namedOn), 'without its pence and with them, dated by its booking').toEqual([
    [false, false],
    [true, true],
    [false, false],
  ]);
  expect(isNamed({ card: 'Monzo' }, typed.date, { ...typed, card: 'Cash' }), 'paid in cash').toBe(false);
  const shop = { ...typed, name: 'Nandos' };
  expect(isNamed({ card: 'Monzo', name: 'Nandos' }, typed.date, { ...shop, card: 'Cash' }), 'with the card of the last purchase').toBe(
    true,
  );
  expect([isNamed({ amount: 979.6 }, typed.date, shop), isNamed({}, typed.date, shop)], 'another shop’s').toEqual([false, true]);
  expect([isNamed({}, today()), isNamed({ amount: 979.6 }, today())], 'that one may be yet to come').toEqual([true, false]);
  const wages: LedgerEntry = { ...typed, ledger: 'Income', amount: 1900 };
  expect([isNamed({ amount: 1934.18 }, today(), wages), isNamed({ amount: 45 }, today(), wages)], 'wages come once').toEqual([true, false]);
});

test('a refund goes back onto the credit card that paid, and says so', async () => {
  goOn();
  const bought: LedgerEntry = { ledger: 'Spending', name: 'Zara', category: 'Clothes', amount: 80, card: 'Amex', date: '02/03/2026' };
  const dpa = { isDpa: true, specific: 1, installments: 2, start: bought.date, end: '02/04/2026', total: 80, parentId: 3 };
  FinancialState.TRANSACTION.LIST = [
    { ...bought, card: 'Monzo', amount: 5, date: '04/03/2026' },
    { ...bought, card: 'Monzo', amount: 85, date: '03/03/2026' },
    { ...bought, card: 'Monzo' },
    { ...bought, amount: 40, dpa },
  ];
  const cardOf = (amount: number, category = 'Refund', date = today()) => findRefundedCard({ name: 'ZARA', amount, category, date });
  expect([cardOf(80, 'Refund', bought.date), cardOf(81), cardOf(4), cardOf(80, 'Salary')]).toEqual(['Amex', '', '', '']);
  EventBus.emit('InputLedger:OpenManual', { mode: 'income' });
  await userEvent.keyboard('Zara{Tab}80');
  pick('category', 'Refund');
  field('addToLedger').click();
  await vi.waitFor(() => expect(field('manualEntryStatus').textContent).toBe('Zara added to Amex.'));
  expect([sent[0].body.card, FinancialState.SERVER_DISPOSABLE]).toEqual(['Amex', 100]);
  await type('inputAmount', '90');
  field('addToLedger').click();
  await vi.waitFor(() => expect(field('manualEntryStatus').textContent).toBe('Zara added to Main Account.'));
});

test('a cost is spread to the penny while one types, and any number of months leaves the page alive', async () => {
  await fillSpending('100');
  await type('spentDateInput', '31/01/2025');
  field('useDpa').click();
  const schedule = () => Array.from(document.querySelectorAll('#paymentSchedule .node'), ({ textContent }) => textContent);
  expect(schedule()).toEqual(['31/01/2025£33.34', '£33.33', '31/03/2025£33.33']);
  await userEvent.keyboard('2');
  expect(schedule()).toEqual(['31/01/2025£50.00', '28/02/2025£50.00']);
  await userEvent.keyboard('000');
  field('applyDpa').click();
  expect([schedule().length, warnings]).toEqual([200, [expect.stringMatching(/^DPA Duration Required/)]]);
  await userEvent.clear(field('dpaDurationInput'));
  await userEvent.keyboard('3{Enter}');
  expect(field('useDpa').textContent).toContain('Applied · 3 months');
  field('inputAmount').focus();
  await userEvent.keyboard('{Enter}');
  expect(list().map(({ amount, date }) => [amount, date])).toEqual([
    [33.33, '31/03/2025'],
    [33.33, '28/02/2025'],
    [33.34, '31/01/2025'],
  ]);
  goOn();
  await vi.waitFor(() => expect(field('useDpa').dataset.is_dpa).toBe('0'));
  expect(sent[0].body).toMatchObject({ amount: 100, date: '31/01/2025', isDpa: '3' });
});

test('once a loan payment is stored, nothing of it is left in the form', async () => {
  const loan = { id: 7, name: 'Car', startDate: '01/01/2025', status: 'active', isArchived: false };
  answerRequests((path) => ({ body: path === '/loans/engine' ? { success: true, loans: [loan] } : { success: true, rowId: 1 } }));
  EventBus.emit('InputLedger:OpenManual', { mode: 'loanRepay' });
  await vi.waitFor(() => expect(field('manualLoanSelect').value).toBe('7'));
  await type('inputAmount', '1.234');
  await type('manualLoanOverpayment', '25');
  expect(field('manualLoanTotalAmount').textContent).toBe('—');
  await userEvent.clear(field('inputAmount'));
  await type('inputAmount', '1000{Backspace}');
  expect(field('manualLoanTotalAmount').textContent).toBe('£125.00');
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(field('inputAmount').value).toBe(''));
  expect([field('loanBreakdownField').hidden, field('manualLoanTotalAmount').textContent]).toEqual([true, '—']);
});

test('what is half typed is back after a tour and after a new start, as long as the form stands open', async () => {
  await fillSpending();
  await type('transactionDescriptionInput', 'For Ann');
  field('spentDateInput').value = '02/01/2026';
  field('useDpa').click();
  field('applyDpa').click();
  const read = () => [
    ...['merchantInput', 'inputAmount', 'category', 'cardType', 'spentDateInput', 'transactionDescriptionInput'].map(
      (id) => field(id).value,
    ),
    field('useDpa').textContent,
  ];
  const begun = read();
  expect([begun[0], begun[5]]).toEqual(['Tesco', 'For Ann']);
  HalfTyped.interrupt();
  EventBus.emit('InputLedger:OpenManual', { mode: 'income' });
  pick('category', 'Salary');
  field('closeManualEntries').click();
  HalfTyped.goOn();
  expect([read(), field('addToLedgerInputs').checkVisibility()]).toEqual([begun, true]);
  await startAnew();
  expect([read(), field('addToLedgerInputs').checkVisibility()]).toEqual([begun, true]);

  const { SPENDING } = UserState.CATEGORIES;
  UserState.CATEGORIES.SPENDING = ['Gifts'];
  await startAnew();
  expect([field('merchantInput').value, field('category').value], 'the category is gone').toEqual(['Tesco', '']);
  UserState.CATEGORIES.SPENDING = SPENDING;
  await startAnew(() => localStorage.setItem('userId', '8'));
  expect(isOpen(), 'somebody else').toBe(false);
});

test('what was sent is never half typed again', async () => {
  await fillSpending('14,50');
  await userEvent.keyboard('{Enter}');
  await startAnew();
  expect(isOpen(), 'on its way').toBe(false);
  goOn();
  await fillSpending('14,50');
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(isChanging(['transactions'])).toBe(false));
  field('inputAmount').blur();
  expect(field('inputAmount').value, 'written anew').toBe('14.50');
  await startAnew();
  expect(isOpen(), 'stored').toBe(false);
});

test.each<[string, () => unknown]>([
  ['“Close”', () => field('closeManualEntries').click()],
  ['the form’s own shortcut', () => EventBus.emit('Shortcut:ToggleTransInputs', 'spending')],
  ['Escape', () => userEvent.keyboard('{Escape}')],
  ['another kind', () => EventBus.emit('Shortcut:ToggleTransInputs', 'income')],
])('%s ends what was half typed', async (_what, end) => {
  await fillSpending('850,20');
  await end();
  EventBus.emit('InputLedger:OpenManual', { mode: 'spending' });
  expect(['merchantInput', 'inputAmount'].map((id) => field(id).value)).toEqual(['', '']);
  field('closeManualEntries').click();
  await startAnew();
  expect(isOpen()).toBe(false);
});

test('below the settings the form takes no keys', async () => {
  await fillSpending();
  const main = document.querySelector<HTMLElement>('.main')!;
  main.inert = true;
  field('inputAmount').blur();
  await userEvent.keyboard('{Escape}');
  main.inert = false;
  await vi.waitFor(() => expect(isOpen()).toBe(true));
});

test('a loan payment that comes back waits for its loan, and others’ loans are gone', async () => {
  const loan = (id: number) => ({ id, name: 'Car', startDate: '01/01/2025', status: 'active', isArchived: false });
  let loans = [loan(7), loan(8)];
  localStorage.clear();
  answerRequests(() => ({ body: { success: true, loans } }));
  EventBus.emit('InputLedger:OpenManual', { mode: 'loanRepay' });
  await vi.waitFor(() => expect(field('manualLoanSelect').children).toHaveLength(3));
  pick('manualLoanSelect', '8');
  await type('inputAmount', '100');
  HalfTyped.interrupt();

  loans = [loan(9001)];
  localStorage.clear();
  EventBus.emit('InputLedger:OpenManual', { mode: 'loanRepay' });
  await vi.waitFor(() => expect(field('manualLoanSelect').value).toBe('9001'));
  field('closeManualEntries').click();
  loans = [loan(7), loan(8)];
  localStorage.clear();
  HalfTyped.goOn();
  await vi.waitFor(() => expect(field('manualLoanSelect').value).toBe('8'));
  expect([field('inputAmount').value, field('manualLoanSelect').children.length]).toEqual(['100', 3]);

  const offer = async (...ids: number[]) => {
    loans = ids.map(loan);
    localStorage.clear();
    EventBus.emit('Loans:Change');
    await vi.waitFor(() => expect(field('manualLoanSelect').children).toHaveLength(1 + ids.length));
  };
  await offer(7);
  expect(field('manualLoanSelect').value, 'it was typed for another loan').toBe('');

  await offer(7, 8);
  field('inputAmount').value = '';
  pick('manualLoanSelect', '8');
  await offer(7);
  expect(field('manualLoanSelect').value, 'it is about to be typed for another loan').toBe('');

  await offer(7, 8);
  pick('manualLoanSelect', '8');
  await type('inputAmount', '100');
  HalfTyped.interrupt();
  EventBus.emit('InputLedger:OpenManual', { mode: 'loanRepay' });
  await offer();
  field('closeManualEntries').click();
  loans = [loan(7)];
  localStorage.clear();
  HalfTyped.goOn();
  await vi.waitFor(() => expect(field('manualLoanSelect').children).toHaveLength(2));
  expect([field('inputAmount').value, field('manualLoanSelect').value], 'its loan went while the page was closed').toEqual(['100', '']);
});
