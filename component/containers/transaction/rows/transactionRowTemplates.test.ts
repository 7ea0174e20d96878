import { beforeEach, expect, test } from 'vitest';
import { EventBus } from '#core/eventBus';
import type { Markup } from '#core/markup';
import { UserState } from '#core/state/userState';
import type { LedgerEntry } from '#domain/ledger/entry';
import { offeredActions } from './rowActions';
import type { TransactionRow } from './rowData';
import { RowMarkup } from './rowParts';
import { TransactionRowTemplates as rows } from './transactionRowTemplates';

beforeEach(() => {
  for (const action of ['edit', 'track', 'report'] as const) offeredActions.add(action);
  UserState.BANKS.CONNECTED = [];
  UserState.MERCHANT_ICONS = {};
  UserState.INTERFACE.MERCHANT_ICON = true;
});

/** Of a row also what it holds until it is opened. */
function draw(markup: Markup): HTMLElement {
  const holder = document.createElement('div');
  holder.innerHTML = markup.text;
  const places = { menu: '.rowDropDownMenu', details: '.transactionDetails', rows: '.transactionGroupRowsInner' };
  for (const [part, write] of markup instanceof RowMarkup ? Object.entries(markup.contents) : [])
    holder.querySelector(places[part as keyof typeof places])!.innerHTML = write().text;
  return holder;
}

const text = (root: ParentNode, selector: string): string[] =>
  [...root.querySelectorAll(selector)].map((element) => element.textContent!.trim());
const menuOf = (root: ParentNode): string[] => text(root, '.rowDropDownMenu button');
const detailsOf = (root: ParentNode): Record<string, string> =>
  Object.fromEntries(
    [...root.querySelectorAll('.transactionDetails .transactionDetail:not(.loanPaymentEditOnly)')].map((line) => [
      text(line, '.txDetailsLabel')[0],
      text(line, '.txDetailsData')[0],
    ]),
  );

const spending = (fields: Partial<TransactionRow> = {}): TransactionRow => ({
  id: 12,
  ledger: 'Spending',
  index: 'spending_12',
  displayIndex: 3,
  isSpending: true,
  date: '03/04/2025',
  amount: 12,
  name: 'Tesco',
  category: 'Groceries',
  card: 'Current',
  region: 'United Kingdom',
  ...fields,
});

const dpa = { isDpa: true, specific: 2, installments: 6, start: '03/03/2025', end: '03/08/2025', total: 72, parentId: 11 };
const brokerage = { id: 'b1', rows: [{ label: 'Symbol', value: 'VWRL' }] };
const tracked = { label: 'SUB', state: 'tracked', isTracked: true, tone: 'tracked' } as const;

test('a row carries its key everywhere, and nothing that was typed becomes markup', () => {
  const row = draw(rows.transactRow(spending({ name: '"><img src=x onerror=alert(1)>', description: "50% off <b>'now'</b>" })));
  expect(row.children).toHaveLength(1);
  expect(row.querySelectorAll('img, b')).toHaveLength(0);
  expect((row.firstElementChild as HTMLElement).dataset.index).toBe('row_spending_12');
  for (const name of [
    'transaction_menu_id',
    'transaction_menu',
    'transaction_id',
    'transaction_dropdown',
    'transaction_details',
    'merchant_icon',
  ])
    expect(row.querySelector(`[data-${name}="spending_12"]`), name).not.toBeNull();
  const edit = row.querySelector<HTMLElement>('.editRow')!;
  expect(decodeURIComponent(edit.dataset.description!)).toBe("50% off <b>'now'</b>");
  expect(text(row, '.idList')).toEqual(['3']);
});

const opening = { isSpending: false, name: 'Baseline', category: 'baseline' };

test.each<[string, Partial<TransactionRow>, string[], string]>([
  ['an ordinary purchase', {}, ['View Details', 'Track Subscription', 'Edit', 'Delete'], '- £12.00'],
  ['a tracked payment', { subscription: tracked }, ['View Details', 'Cancel', 'Untrack', 'Edit', 'Delete'], '- £12.00'],
  ['an instalment', { dpa }, ['View Details', 'Delete All'], '- £12.00'],
  ['a row on its way', { optimistic: true, id: undefined }, ['View Details'], '- £12.00'],
  ['a brokerage income', { isSpending: false, brokerage, amount: 1500 }, ['View Details', 'Edit'], '+ £1,500.00'],
  ['the opening balance', { ...opening }, ['View Details', 'Edit'], '+ £12.00'],
  ['an overdrawn one', { ...opening, amount: -12 }, ['View Details', 'Edit'], '- £12.00'],
])('%s offers what can be done with it', (_what, fields, menu, amount) => {
  const row = draw(rows.transactRow(spending(fields)));
  expect(menuOf(row)).toEqual(menu);
  expect(text(row, '.amount')).toEqual([amount]);
  expect(row.querySelector('.amount.positive') !== null).toBe(amount.startsWith('+'));
});

test('money back names the credit card that got it: the main account has nothing of it', () => {
  const row = draw(rows.transactRow(spending({ ledger: 'Income', isSpending: false, category: 'Refund', card: 'Amex' })));
  expect(text(row, '.rowCaption')).toEqual(['Refund · Amex']);
  expect(detailsOf(row)).toMatchObject({ Ledger: 'Income', Card: 'Amex' });
});

test('deleting an instalment names the whole purchase', () => {
  const button = draw(rows.transactRow(spending({ dpa }))).querySelector<HTMLElement>('.deleteSpendingRow')!;
  expect({ ...button.dataset }).toMatchObject({ is_dpa: 'true', dpa_total: '72', db_id: '11', flow: 'Spending', sinkingFund: '' });
});

test('a reserve withdrawal shows its direction by words and arrow, not by a sign', () => {
  const row = draw(rows.restEasyRow({ index: 'rest_5', id: 5, amount: -50, name: 'Emergency Fund', date: '03/04/2025' }));
  expect((row.firstElementChild as HTMLElement).dataset).toMatchObject({ amount: 'row_-50', name: 'row_Rava Devi' });
  expect(text(row, '.amount')).toEqual(['£50.00']);
  expect(row.querySelector('.icon-arrow-down')).not.toBeNull();
  expect(detailsOf(row)).toMatchObject({ Movement: 'Emergency withdrawn', Flow: 'Withdraw' });
  expect(rows.restEasyMovementLabel('Holiday', 5)).toBe('Holiday added');
});

test.each<[string, Partial<LedgerEntry>, object, string[]]>([
  [
    'a plain overpayment',
    { overpaymentAmount: 300, scheduledAmount: 0 },
    { 'Payment type': 'Standalone overpayment', Overpayment: '£300.00' },
    ['Repayment', 'Method'],
  ],
  ['a payment with more than was due', { overpaymentAmount: 50 }, { Repayment: '£250.00', Overpayment: '£50.00' }, ['Payment type']],
  ['a payment of a finished loan', { isArchived: true }, { Status: 'Finished · Archived' }, ['Overpayment']],
  [
    'a payment by the bank',
    { source: 'bank_sync', paymentRail: 'standing_order' },
    { Source: 'Bank sync', Method: 'Standing Order' },
    ['Status'],
  ],
])('%s says how it divides', (_what, fields, shown, missing) => {
  const row = draw(rows.loanPaymentRow({ index: 'loan_7', id: 7, loanId: 2, amount: 300, date: '03/04/2025', name: 'Car', ...fields }));
  expect(detailsOf(row)).toMatchObject({ Loan: 'Car · #2', ...shown });
  expect(missing.filter((label) => label in detailsOf(row))).toEqual([]);
  expect(menuOf(row)).toEqual(['View Details', 'Edit', 'Delete']);
});

test('a payment whose loan is unknown can only be read', () => {
  const row = draw(rows.loanPaymentRow({ index: 'loan_7', id: 7, amount: 300, date: '03/04/2025', isLoanLifecycleUnavailable: true }));
  expect(menuOf(row)).toEqual(['View Details']);
  expect(detailsOf(row).Status).toBe('Loan details unavailable · Read only');
});

test('a group adds up its rows and passes on what is new in them', () => {
  const imported = (id: string, unseen: boolean) => ({
    bankImportId: id,
    accountLabel: 'Monzo',
    importedAt: '',
    importSource: 'automatic',
    userSeenAt: null,
    unseen,
  });
  const items = [10, 20, 12.5].map((amount, position) =>
    spending({ amount, index: `spending_${position}`, bankImport: imported(`i${position}`, position > 0) }),
  );
  const group = draw(
    rows.transactionGroupRow(
      items.map((transaction) => ({ transaction })),
      4,
    ),
  ).firstElementChild as HTMLElement;
  expect(group.dataset).toMatchObject({
    index: 'row_group_03/04/2025_spending_0',
    amount: 'row_42.5',
    transactionGroupSize: '3',
    bankAutoImportIds: 'i1,i2',
  });
  expect(text(group, ':scope > summary .transactionGroupIndicator, :scope > summary .amount')).toEqual(['Group 3', '- £42.50']);
  expect(group.querySelectorAll('.transactionGroupRowsInner > .rowContainer')).toHaveLength(3);
  expect(group.classList).toContain('bankAutoImportUnseen');
  expect(rows.transactionGroupRow([], 1).text).toBe('');

  const advance = { credit: { index: 'creditrepay_1', amount: 5, name: 'Amex', date: '03/04/2025', action: 'cash_advance' as const } };
  expect(text(draw(rows.transactionGroupRow([advance, advance], 1)), 'summary .amount')).toEqual(['+ £10.00']);
});

test('totals leave out what did not happen; the reserve is no part of the net', () => {
  const totals = { day_i: 0, day_s: 12, day_r: 5, month_i: 1000, month_s: 1200, month_r: -100 };
  expect(text(draw(rows.daily(totals, '03/04/2025')), '.totalDayFigures span')).toEqual(['+ £5.00', '- £12.00']);
  const month = draw(rows.month(2, totals, { showYear: true, year: 2025 }));
  expect(text(month, '.totalMonthName, .totalMonthMetricValue')).toEqual([
    'March 2025',
    '+ £1,000.00',
    '- £1,200.00',
    '- £100.00',
    '- £200.00',
  ]);
  expect(month.querySelector('.totalMonthMetricnegative:last-child')).not.toBeNull();
});

test('an account that was overdrawn at first took money out of its first day and month', () => {
  const totals = { day_i: -850, day_s: 0, day_r: 0, month_i: -850, month_s: 20, month_r: 0 };
  expect(text(draw(rows.daily(totals, '03/04/2025')), '.totalDayFigures span')).toEqual(['- £850.00']);
  expect(text(draw(rows.month(2, totals)), '.totalMonthMetricValue')).toEqual(['- £850.00', '- £20.00', '£0.00', '- £870.00']);
});

test('an empty period names itself and offers the next step', () => {
  expect(rows.emptyPeriodTitle({ months: [3], years: [2025] })).toBe('No Transactions In March 2025');
  expect(rows.emptyPeriodTitle({ months: [3], years: [1] })).toBe('No Transactions In March');
  for (const months of [[0], [3, 4]])
    expect(rows.emptyPeriodTitle({ months, month: 3, years: [2025] })).toBe('No Transactions In This View');
  const steps = (hasMore = false) => text(draw(rows.emptyPeriodState({ months: [3], hasMore })), 'button');
  expect([steps(true), steps()]).toEqual([['Show All Months'], []]);
  EventBus.set('Loader:Active', true);
  expect(steps(true), 'the other areas are still being loaded').toEqual(['Manual Entry', 'Link Bank', 'Import CSV']);
  EventBus.set('Loader:Active', false);

  for (const name of ['input-ledger-container', 'settings-container', 'bulk-import-container']) {
    if (!customElements.get(name)) customElements.define(name, class extends HTMLElement {});
    document.body.append(document.createElement(name));
  }
  expect(steps()).toEqual(['Manual Entry', 'Link Bank', 'Import CSV']);
});

test('a payment after cancelling is reported, with what to do about it', () => {
  const flag = {
    ...tracked,
    state: 'alert',
    isTracked: false,
    merchant: 'A merchant with a very long name',
    lastSeenDate: '03/04/2025',
  } as const;
  const badge = draw(rows.subscriptionIndicator(flag, spending()));
  expect(text(badge, '.hoverTitle, .subscriptionHoverBadge, .subscriptionHoverWarning')).toEqual([
    'A merchant with a very ...',
    'Warning',
    'A charge was detected after cancellation.',
  ]);
  expect(text(badge, '.hoverStat:last-child')).toEqual(['Latest charge03/04/2025']);
  expect(text(badge, '.trackSubscription')).toEqual(['Track', 'Untrack']);
  expect(rows.subscriptionIndicator({}, spending()).text).toBe('');
});

test('purchases behind a sale are paged in the order in which they are recorded', () => {
  const history = draw(
    rows.brokeragePurchaseHistory([
      { label: 'Purchase 2: Fees', value: '£1' },
      { label: 'Purchase 1: Trade date', value: '01/02/2024' },
      { label: 'Symbol', value: 'VWRL' },
    ]),
  );
  expect(text(history, '.brokeragePurchaseCount')).toEqual(['1 of 2']);
  expect(
    [...history.querySelectorAll<HTMLElement>('.brokeragePurchasePage')].map((page) => [
      page.hidden,
      ...text(page, '.txDetailsLabel, .txDetailsData'),
    ]),
  ).toEqual([
    [false, 'Purchase date', 'Not recorded', 'Fees', '£1'],
    [true, 'Purchase date', '01/02/2024', 'Fees', 'Not recorded'],
  ]);
  const noteOnly = draw(rows.brokeragePurchaseHistory([{ label: 'Purchase history', value: 'Bought before the account was linked.' }]));
  expect(noteOnly.querySelector('.brokeragePurchaseNote')).not.toBeNull();
  expect(noteOnly.querySelector('[role=group]')).toBeNull();
  expect(rows.brokeragePurchaseHistory([{ label: 'Symbol', value: 'VWRL' }]).text).toBe('');
});

test('a merchant shows its own icon, a chosen one, or its letter', () => {
  const hash = 'a'.repeat(32);
  UserState.MERCHANT_ICONS = { tesco: { hash } };
  expect(draw(rows.merchantIcons('Tesco ', 'k')).querySelector('img')?.src).toContain(`/merchants/${hash}.webp`);
  UserState.INTERFACE.MERCHANT_ICON = false;
  expect(text(draw(rows.merchantIcons('tesco', 'k')), '.merchantNoIcon')).toEqual(['T']);
  expect(draw(rows.merchantIcons('tesco', 'k', '', 'B'.repeat(32))).querySelector('img')?.src).toContain('b'.repeat(32));
});
