import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EventBus } from '#core/eventBus';
import { UserState } from '#core/state/userState';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import { normaliseEntry } from './changeEntry';
import { getBulkChangeGroups } from './changeSets';
import { RecentChanges } from './recent-changes';
import page from './recent-changes.html?raw';

const entry = (fields: object = {}) => ({
  id: 1,
  title: 'Added spending: Tesco',
  summary: 'Groceries',
  amount: 5,
  entityType: 'spending',
  operation: 'created',
  timestamp: '2026-03-05T14:07:00',
  metadata: {},
  ...fields,
});

let container: RecentChanges;
let entries: object[];
let asked: string[];

const text = (selector: string) => [...document.querySelectorAll(selector)].map((each) => each.textContent!.replace(/\s+/g, ' ').trim());
const open = () => EventBus.emit('RecentChanges:Open');

beforeEach(() => {
  UserState.REGION = 'United Kingdom';
  entries = [entry()];
  asked = [];
  answerRequests((path) => {
    asked.push(path);
    const offset = Number(new URL(path, 'https://x').searchParams.get('offset'));
    return { body: { success: true, entries, pagination: { hasNext: offset === 0, offset } } };
  });
  document.body.innerHTML = page;
  container = new RecentChanges(document.body);
  container.onInit();
});

afterEach(() => {
  container.onDestroy();
  removeHost();
  UserState.RESOURCE_VERSIONS = {};
});

test('an entry says what was done to what, when, and how the amount changed', async () => {
  entries = [
    entry({ operation: 'updated', title: 'Edited spending: Tesco', metadata: { before: { amount: 5 }, after: { amount: '7.5' } } }),
    entry({
      title: 'Took from Rava Devi: <b>Car</b>',
      operation: 'taken',
      entityType: 'rest_easy',
      timestamp: '2026-03-04T09:00:00',
      summary: 'Car - 04/03/2026',
    }),
    entry({ title: 'Opening', entityType: 'loan_repayment', amount: null, timestamp: 'soon' }),
  ];
  open();
  await vi.waitFor(() => expect(text('.recentChangeTitle')).toEqual(['Tesco', '<b>Car</b>', 'Opening']));
  expect(text('.recentChangeEyebrow')).toEqual(['Spending', 'Rava Devi', 'Loan Repayment']);
  expect(text('.recentChangeMeta')).toEqual(['14:07 - Groceries', '09:00 - Car', 'Just now - Groceries']);
  expect(text('.recentChangeBadge')).toEqual(['Edited', 'Taken', 'Added']);
  expect(text('.recentChangeAmount')).toEqual(['£5.00£7.50', '£5.00']);
  expect(text('.recentChangesDateDivider')).toEqual(['5th Mar 2026', '4th Mar 2026', 'Unknown date']);
});

test('pages turn one by one, and only what may have changed is asked for again', async () => {
  open();
  await vi.waitFor(() => expect(text('#recentChangesPageStatus')).toEqual(['Page 1 - Changes 1-1']));
  document.getElementById('recentChangesNext')!.click();
  await vi.waitFor(() => expect(text('#recentChangesPageStatus')).toEqual(['Page 2 - Changes 51-51']));
  EventBus.emit('RecentChanges:Record', { title: '', meta: '', amount: 1 });
  await vi.waitFor(() => expect(asked).toHaveLength(3));
  expect(asked.at(-1)).toContain('offset=50');
  await vi.waitFor(() => expect(text('#recentChangesPageStatus')).toEqual(['Page 2 - Changes 51-51']));

  EventBus.emit('RecentChanges:Toggle');
  open();
  expect(asked).toHaveLength(3);
  EventBus.emit('RecentChanges:Toggle');
  UserState.RESOURCE_VERSIONS = { transactions: 9 };
  open();
  await vi.waitFor(() => expect(asked.at(-1)).toContain('offset=0'));
});

test.each([
  [{ operation: 'bulk_deleted' }, 'bulk', 'Bulk Deleted'],
  [{ operation: 'target_updated' }, 'edit', 'Edited'],
  [{ operation: 'created', entityType: 'spending' }, 'neutral', 'Added'],
  [{ operation: 'created', entityType: 'income' }, 'inflow', 'Added'],
  [{ operation: 'created', entityType: 'rest_easy' }, 'reserve', 'Added'],
  [{ operation: 'created', entityType: 'card' }, 'neutral', 'Added'],
])('%j has the tone %s', async (fields, tone, label) => {
  entries = [entry(fields)];
  open();
  await vi.waitFor(() => expect(text(`.recentChangeRow--${tone} .recentChangeBadge`)).toEqual([label]));
});

test('a bulk change is told by merchant, as the server grouped it or from the rows themselves', () => {
  const changeRows = [
    { field: 'amount', merchant: 'Tesco', groupKey: 'a', count: 3, before: '5', after: 6 },
    { field: 'category', merchant: 'Tesco', groupKey: 'a', count: 9, before: null, after: 'Food' },
    { field: ' ', merchant: 'Lidl' },
    { field: 'overpayment', before: '', after: '5.00' },
  ];
  const change = (field: string, label: string, before: string, after: string) => ({ field, label, before, after });
  expect(getBulkChangeGroups({ changeRows })).toEqual([
    {
      merchant: 'Tesco',
      count: 3,
      changes: [change('category', 'Category', 'None', 'Food'), change('amount', 'Amount', '£5.00', '£6.00')],
    },
    { merchant: 'Transaction', count: 1, changes: [change('overpayment', 'Overpayment', 'None', '£5.00')] },
  ]);
  const row = { name: 'Tesco', category: 'Home', sinking_fund: 'Car' };
  const updates = { category: 'Food', sinkingFund: 'Car' };
  expect(getBulkChangeGroups({ updates, rows: [row, row, { ...row, category: 'Food' }], affectedCount: 40 })).toEqual([
    { merchant: 'Tesco', count: 40, changes: [change('category', 'Category', 'Home', 'Food')] },
  ]);
  expect(normaliseEntry('text')).toBeNull();
});
