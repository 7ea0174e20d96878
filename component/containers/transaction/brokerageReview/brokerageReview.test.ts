import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { LumetoService } from '#core/service/lumetoService';
import { clearResourceCaches } from '#core/state/storage';
import { UserState } from '#core/state/userState';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import type { BrokerageActivityItem } from '#domain/brokerages';
import { BrokerageReview } from './brokerageReview';

const item = (id: string, more: Partial<BrokerageActivityItem>): BrokerageActivityItem => ({
  id,
  fingerprint: `${id}1`,
  applied: false,
  canResolve: true,
  isReconciliation: false,
  amount: '-25.00',
  currency: 'GBP',
  date: '2026-12-30',
  symbol: '',
  brokerage: 'Trading 212',
  category: 'Fees',
  kind: 'expense',
  ...more,
});

let items: BrokerageActivityItem[];
let sent: unknown[];
let refusal: string;
let review: BrokerageReview;
const card = (id: string) => document.querySelector<HTMLElement>(`[data-brokerage-row="${id}"]`)!;
const field = (id: string, name: string) => card(id).querySelector<HTMLInputElement>(`[data-brokerage-${name}]`)!;
const type = (input: HTMLInputElement, text: string) => {
  input.value = text;
  for (const event of ['input', 'change']) input.dispatchEvent(new Event(event, { bubbles: true }));
};

beforeEach(async () => {
  document.body.innerHTML = '<button id="brokerageActivityRefresh"></button><div id="brokerageActivityList"></div>';
  clearResourceCaches();
  UserState.REGION = 'Germany';
  items = [item('fee', {}), item('gone', { isReconciliation: true, amount: '0' }), item('late', { canResolve: false, amount: null })];
  sent = [];
  refusal = '';
  answerRequests((path, { body }) => {
    if (path === '/api/snaptrade/activity')
      return { body: { success: true, activities: items, nextCursor: null, reviewKey: 'k', total: items.length } };
    if (!path.endsWith('/review')) return { body: { success: false } };
    sent.push(JSON.parse(String(body)));
    return { body: { success: !refusal, message: refusal } };
  });
  review = new BrokerageReview(new LumetoService(), () => {});
  review.attachListeners();
  await review.refresh();
});
afterEach(removeHost);

test('each item says what can be done with it', () => {
  expect(
    ['fee', 'gone', 'late'].map((id) => [card(id).querySelector('h3')!.textContent, card(id).querySelector('footer')!.textContent]),
  ).toEqual([
    ['Classify activity', 'Save review'],
    ['Acknowledge correction', 'Acknowledge correction'],
    ['Waiting for reconciliation', 'No review action available yet'],
  ]);
});

test('what was paid in another currency says so beside what that comes to', async () => {
  items = [item('dividend', { amount: '7.79', symbol: 'VTI', reportedValue: { amount: '9.90', currency: 'USD' } })];
  await review.refresh();
  expect(card('dividend').querySelector('header')!.textContent).toContain('30 Dec 2026 · VTI · US$9.90');
  expect(field('dividend', 'amount').value).toBe('7.79');
});

test('news leave the caret where somebody types, and a decision gives the focus to the next item', async () => {
  field('fee', 'category').focus();
  field('fee', 'category').setSelectionRange(2, 2);
  await review.refresh();
  expect([document.activeElement, field('fee', 'category').selectionStart]).toEqual([field('fee', 'category'), 2]);
  type(field('fee', 'amount'), '');
  field('fee', 'amount').focus();
  await userEvent.keyboard('-3,');
  await review.refresh();
  await userEvent.keyboard('50');
  expect(field('fee', 'amount').value).toBe('-3,50');
  const save = card('fee').querySelector<HTMLElement>('.brokerageActivitySave')!;
  save.focus();
  save.click();
  await vi.waitFor(() => expect(document.activeElement).toBe(field('gone', 'category')));
  items = [];
  const last = card('gone').querySelector<HTMLElement>('.brokerageActivitySave')!;
  await review.save('late');
  last.focus();
  last.click();
  const refresh = document.getElementById('brokerageActivityRefresh');
  await vi.waitFor(() => expect(document.activeElement).toBe(refresh));
  await review.refresh();
  expect(document.activeElement).toBe(refresh);
});

test('what was typed is there again after a tour, and after the workspace has started anew', async () => {
  type(field('fee', 'category'), 'Custody');
  review.forget();
  await review.refresh();
  expect(field('fee', 'category').value).toBe('Custody');
  const next = new BrokerageReview(new LumetoService(), () => {});
  next.putBack(review.read());
  await next.refresh();
  expect(field('fee', 'category').value).toBe('Custody');
});

test('an amount typed as at home is sent as a number; it outlives a reading and a refusal, but not another state of the item', async () => {
  type(field('fee', 'amount'), '-1.234,56');
  await review.refresh();
  refusal = 'Enter a category.';
  card('fee').querySelector<HTMLElement>('.brokerageActivitySave')!.click();
  await vi.waitFor(() => expect(card('fee').querySelector('[role=alert]')?.textContent).toContain(refusal));
  expect(sent).toEqual([{ fingerprint: 'fee1', category: 'Fees', kind: 'expense', amount: '-1234.56' }]);
  await review.refresh();
  expect(card('fee').textContent).toContain(refusal);
  items[0] = item('fee', { fingerprint: 'fee2', amount: '-30.00' });
  await review.refresh();
  expect(field('fee', 'amount').value).toBe('-30.00');
});
