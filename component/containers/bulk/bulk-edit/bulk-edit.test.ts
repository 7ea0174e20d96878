import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CustomSelect } from '#containers/shared-ui/select/customSelect';
import { startAnew } from '#containers/shared-ui/unfinished/testing/startAnew';
import { EventBus } from '#core/eventBus';
import { FinancialState } from '#core/state/financialState';
import type { MerchantResolver, MerchantSuggestion } from '#core/merchants/merchantResolver';
import { forgetApplied, noteApplied } from '#core/state/storeVersions';
import { UserState } from '#core/state/userState';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import { LEDGER_MOVED_ON } from '#domain/ledger/bulk';
import type { LedgerEntry } from '#domain/ledger/entry';
import { BulkEdit } from './bulk-edit';
import { BulkForm } from './bulkForm';
import page from './bulk-edit.html?raw';

const row: LedgerEntry = { id: 1, ledger: 'Spending', date: '10/03/2026', amount: 5, name: 'Costa', category: 'Coffee', card: 'Amex' };
const rows = [row, { ...row, id: 2, amount: 7, name: 'Shell', card: 'Current' }];

let container: BulkEdit;
let sent: Record<string, unknown>[];
/** What the server says to each request, and the ledger that is read after it. */
let replies: { reply: object; ledger?: LedgerEntry[] }[];
let version: number;

const byId = <Type extends HTMLElement>(id: string) => document.getElementById(id) as Type;
const choose = (id: string, value: string) => byId<CustomSelect>(id).selectValue(value);
const status = () => byId('bulkEditStatus').textContent;
const submit = () => byId<HTMLButtonElement>('bulkEditSubmit');

beforeEach(() => {
  localStorage.clear();
  UserState.REGION = null;
  UserState.CARDS.CREDIT = ['Amex'];
  UserState.CARDS.DEBIT = ['Current'];
  FinancialState.TRANSACTION.LIST = rows;
  version = 7;
  noteApplied(['transactions'], { transactions: version });
  sent = [];
  replies = [{ reply: { success: true } }];
  answerRequests((path, { body }) => {
    if (!path.endsWith('/bulk')) return {};
    sent.push(JSON.parse(String(body)));
    const { reply, ledger } = replies.shift()!;
    // The page's own coordinator would read it again.
    const unsubscribe = EventBus.subscribe('Realtime:HydrateRequested', () => {
      unsubscribe();
      FinancialState.TRANSACTION.LIST = ledger ?? FinancialState.TRANSACTION.LIST;
      noteApplied(['transactions'], { transactions: ++version });
      setTimeout(() => EventBus.emit('Realtime:ResourcesChanged', { resources: ['transactions'], source: '' }), 10);
    });
    return { body: reply };
  });
  document.body.innerHTML = page;
  container = new BulkEdit(document.body);
  container.onInit();
});

afterEach(() => {
  container.onDestroy();
  removeHost();
  forgetApplied();
});

test('shows exactly the rows that it sends, with the ledger that they come from', async () => {
  container.open({ ledger: 'Spending', name: ' costa' });
  expect(byId('bulkEditPreviewCount').textContent).toBe('1 spending transaction selected');
  expect([status(), submit().disabled]).toEqual(['Choose at least one field to update.', true]);
  choose('bulkEditNewCard', 'Current');
  submit().click();
  await vi.waitFor(() => expect(status()).toBe('Bulk edit applied.'));
  expect(sent).toEqual([{ ledger: 'Spending', operation: 'update', ids: [1], chosenFrom: 7, updates: { card: 'Current' } }]);
});

test('a new name that is taken from the list brings its category, and moves no payment to another card', () => {
  UserState.CATEGORIES.SPENDING = ['Coffee', 'Books'];
  let take: (suggestion: MerchantSuggestion) => void = () => {};
  const merchants = {
    attach: ({ onSelect }: { onSelect: typeof take }) => (take = onSelect),
    clearLookup() {},
    getLocalMerchant: () => ({ category: 'Books', card: 'Current' }),
    resolveSelectValue: (_select: string, ...texts: string[]) => texts.find(Boolean),
  } as unknown as MerchantResolver;
  const form = new BulkForm(merchants, () => {});
  form.attach();
  form.reset();
  take({ name: 'Waterstones', card: 'Current' } as MerchantSuggestion);
  expect(form.readChange().updates).toEqual({ category: 'Books' });
});

test('the ledger has the change while it is sent, every instalment of it, and a refusal takes it back', async () => {
  const dpa = { isDpa: true, installments: 2, start: '10/02/2026', end: '10/03/2026', total: 10, parentId: 3 };
  const purchase = [4, 3].map((id, index) => ({ ...row, id, name: 'IKEA', dpa: { ...dpa, specific: 2 - index } }));
  FinancialState.TRANSACTION.LIST = [...rows, ...purchase];
  replies = [{ reply: { success: false, message: 'Not today.' } }, { reply: { success: true } }];
  const categories = () => FinancialState.TRANSACTION.LIST.map(({ category }) => category);
  const shown: string[][] = [];
  const unsubscribe = EventBus.subscribe('Financial:SpendingList', () => shown.push(categories()));
  UserState.CATEGORIES.SPENDING = ['Coffee', 'Home'];
  container.open({ ledger: 'Spending', name: 'IKEA' });
  expect(byId('bulkEditPreviewCount').textContent).toBe('1 spending transaction selected');
  choose('bulkEditNewCategory', 'Home');
  submit().click();
  await vi.waitFor(() => expect(status()).toBe('Not today.'));
  expect([shown[0], categories()]).toEqual([
    ['Coffee', 'Coffee', 'Home', 'Home'],
    ['Coffee', 'Coffee', 'Coffee', 'Coffee'],
  ]);
  submit().click();
  await vi.waitFor(() => expect(status()).toBe('Bulk edit applied.'));
  expect(categories()).toEqual(['Coffee', 'Coffee', 'Home', 'Home']);
  expect(FinancialState.TRANSACTION.FILTER_OPTIONS.Spending.categories).toEqual(['Coffee', 'Home']);
  unsubscribe();
});

test('whoever confirmed a deletion confirms again when other rows are meant', () => {
  container.open();
  choose('bulkEditAction', 'delete');
  expect(byId('bulkDeleteWarningCopy').textContent).toContain('£7.00 will be returned to your main account.');
  byId('bulkDeleteConfirm').click();
  expect(submit().disabled).toBe(false);
  choose('bulkEditCurrentCard', 'Amex');
  expect([byId<HTMLInputElement>('bulkDeleteConfirm').checked, submit().disabled]).toEqual([false, true]);
  byId('bulkDeleteConfirm').click();
  FinancialState.TRANSACTION.LIST = [{ ...row, amount: 50 }];
  EventBus.emit('Financial:SpendingList');
  expect(submit().disabled).toBe(true);
});

test('a ledger that has moved on matters only where the chosen rows have changed', async () => {
  const movedOn = { success: false, code: LEDGER_MOVED_ON, message: 'Check again.' };
  replies = [{ reply: movedOn, ledger: [...rows, { ...row, id: 3, name: 'EE' }] }, { reply: { success: true } }];
  container.open({ ledger: 'Spending', name: 'Costa' });
  choose('bulkEditNewCard', 'Current');
  submit().click();
  await vi.waitFor(() => expect(status()).toBe('Bulk edit applied.'));
  expect(sent.map(({ chosenFrom }) => chosenFrom)).toEqual([7, 8]);

  replies = [{ reply: movedOn, ledger: [{ ...row, amount: 99 }] }];
  submit().click();
  expect(await container.close()).toBe(false);
  await vi.waitFor(() => expect(status()).toBe('Check again.'));
  expect([sent.length, byId('bulkEditPreviewTotal').textContent]).toEqual([3, '£99.00']);
  expect(await container.close()).toBe(true);
});

test('a dialog that closes in somebody’s hand keeps its place and lets go', async () => {
  const handle = byId('bulkEditDragHandle');
  handle.setPointerCapture = () => {};
  const point = (type: string, x: number) =>
    handle.dispatchEvent(new PointerEvent(type, { pointerId: 1, clientX: x, clientY: x, bubbles: true }));
  container.open();
  point('pointerdown', 10);
  point('pointermove', 60);
  await container.close();
  point('pointerup', 60);
  expect(localStorage.getItem('bulkEdit.dialogPosition')).toBeNull();

  container.open();
  point('pointermove', 200);
  expect(byId('bulkEditDialog').className).toBe('floating');
});

test('a half-filled form is there again after a tour and a new start of the page', async () => {
  container.open();
  choose('bulkEditLedger', 'Income');
  byId<HTMLInputElement>('bulkEditCurrentName').value = 'Studio';
  await startAnew();
  expect([byId<CustomSelect>('bulkEditLedger').value, byId<HTMLInputElement>('bulkEditCurrentName').value]).toEqual(['Income', 'Studio']);
  await container.close();
  await startAnew();
  expect(byId('bulkEditModal').ariaHidden).toBe('true');
});
