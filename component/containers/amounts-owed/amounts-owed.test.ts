import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { loadContainers } from '#core/containers/containerHost';
import { EventBus } from '#core/eventBus';
import { FinancialState } from '#core/state/financialState';
import { isChanging } from '#core/state/fresh';
import { UserState } from '#core/state/userState';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import { addDays, dayOf, formatDay } from '#domain/dates';
import type { LedgerEntry } from '#domain/ledger/entry';
import '../../../ui/styles/main.css';
import { AmountsOwed } from './amounts-owed';
import { askAmountsOwed } from './askAmountsOwed';

const today = dayOf(new Date());
const bill: LedgerEntry = { ledger: 'CreditRepay', date: formatDay(today), amount: 800, name: 'Amex', category: '', card: 'Amex' };
const entry = (fields: Partial<LedgerEntry>): LedgerEntry => ({ ...bill, ...fields });
const opening = entry({ ledger: 'Income', amount: 5000, name: 'baseline', category: 'baseline', card: '' });
const field = (index: number) => document.getElementById(`amountOwed${index}`) as HTMLInputElement;

let sent: Record<string, unknown>[];
/** Of several with one key only the first is shown. */
let asked: Map<string | undefined, string>;
EventBus.subscribe('Notification:Show', ({ message = '', sourceKey }) => void asked.set(sourceKey, message));

beforeEach(async () => {
  document.documentElement.dataset.theme = 'dark';
  [sent, asked] = [[], new Map()];
  answerRequests((path, { body }) => {
    if (!path.startsWith('/insert/')) return { body: { success: false } };
    sent.push(JSON.parse(String(body)));
    return { body: { success: true, rowId: sent.length } };
  });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  Object.assign(UserState.CARDS, { CREDIT: ['Amex', 'Barclaycard', 'Visa'], DEBIT: ['Monzo'] });
  FinancialState.TRANSACTION.LIST = [opening];
  FinancialState.CREDIT.CARD_BALANCES = [];
  FinancialState.SERVER_LIABILITIES = 0;
  if (!document.getElementById('amountsOwed')) expect(await loadContainers([{ container: AmountsOwed }])).toBe(true);
});

afterEach(async () => {
  await vi.waitFor(() => expect(isChanging(['transactions'])).toBe(false));
  removeHost();
  vi.restoreAllMocks();
});

test('what all cards owe is said at once, counts at once, and what was left as it stood is no news', async () => {
  EventBus.emit('AmountsOwed:Open', undefined);
  await vi.waitFor(() => expect(document.activeElement?.id).toBe('amountOwed0'));
  await userEvent.keyboard('1.200,50{Tab}-30{Enter}');
  expect(FinancialState.SERVER_LIABILITIES).toBe(1200.5);
  const owed = { action: 'amount_owed', date: formatDay(today) };
  await vi.waitFor(() =>
    expect(sent).toMatchObject([
      { ...owed, card: 'Amex', amount: 1200.5 },
      { ...owed, card: 'Barclaycard', amount: -30 },
    ]),
  );
});

test('a bill that the bank may not show yet is named, and what can’t be read is refused', async () => {
  const owed = { category: 'baseline', date: formatDay(addDays(today, -4)) };
  FinancialState.TRANSACTION.LIST = [
    entry({ amount: 200, date: formatDay(addDays(today, 7)) }),
    entry({ date: formatDay(addDays(today, -2)) }),
    entry({ ...owed, amount: 850 }),
    opening,
  ];
  EventBus.emit('AmountsOwed:Open', undefined);
  expect(field(0).value).toBe('50.00');
  expect(document.querySelector('#amountsOwedCards .caption')?.textContent).toMatch(/^The £800\.00 you paid on /);
  await vi.waitFor(() => expect(document.activeElement?.id).toBe('amountOwed0'));
  await userEvent.keyboard('a lot{Enter}');
  await vi.waitFor(() => expect(field(0).ariaInvalid).toBe('true'));
  await userEvent.keyboard('{Escape}');
  expect(sent).toEqual([]);
});

/** Bills of £800.00 on each card, and what was bought there. */
const paidFor = (amount: number) =>
  ['Amex', 'Barclaycard', 'Visa'].flatMap((card) => [entry({ card }), entry({ card, ledger: 'Spending', amount })]);

test.each<[string, LedgerEntry[], number]>([
  ['begins with credit cards', [opening], 1],
  ['has told of each', ['Amex', 'Barclaycard', 'Visa'].map((card) => entry({ card, category: 'baseline' })), 0],
  ['has paid for years what was bought', paidFor(800), 0],
  ['has paid for years more than that', paidFor(700), 1],
])('whoever %s is asked what they owe: %#', async (_who, rows, count) => {
  FinancialState.TRANSACTION.LIST = [...rows, ...(rows[0] === opening ? [] : [{ ...opening, date: '01/02/2020' }])];
  await askAmountsOwed();
  expect([...asked.values()]).toEqual(Array(count).fill(expect.stringMatching(/^Enter what you owe/)));
});

test('whoever adds a credit card after years is asked once more', async () => {
  FinancialState.TRANSACTION.LIST = [...paidFor(700), { ...opening, date: '01/02/2020' }];
  await askAmountsOwed();
  FinancialState.TRANSACTION.LIST = [...paidFor(800), { ...opening, date: '01/02/2020' }];
  UserState.CARDS.CREDIT.push('Tesco Bank');
  const tell = () => EventBus.emit('Realtime:ResourcesChanged', { resources: ['cards'], source: 'server' });
  tell();
  await vi.waitFor(() => expect(asked.size).toBe(2));
  tell();
  expect(asked.size).toBe(2);
});
