import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { LedgerViews } from './ledgerViews';

let views: LedgerViews;
const render = vi.fn();
const shown = () => [...document.querySelectorAll<HTMLElement>('main > *:not([hidden])')].map(({ id }) => id);
const tab = (view: string) => document.querySelector<HTMLElement>(`[data-transaction_view="${view}"]`)!;

beforeEach(() => {
  const tabs = ['cashflow', 'subscriptions', 'bank'].map((view) => `<button class="transactionViewTab" data-transaction_view="${view}">`);
  document.body.innerHTML = `<nav class="ledgerViewTabs">${tabs.join('</button>')}</button></nav>
    <main><p id="head">£5</p><p id="list">Tesco</p><p id="watch" hidden>Netflix</p></main>`;
  views = new LedgerViews();
  views.attachListeners();
  views.add('cashflow', { summary: ['head'], panels: ['list'] });
  views.add('subscriptions', { summary: ['watch'], panels: [], render });
});
afterEach(() => views.destroy());

test('a tab shows its view, and one whose view nobody brought stays away', async () => {
  expect([tab('subscriptions').hidden, tab('bank').hidden]).toEqual([false, true]);
  tab('subscriptions').click();
  await vi.waitFor(() => expect(shown()).toEqual(['watch']));
  expect(render).toHaveBeenCalledOnce();
  expect([tab('subscriptions').ariaPressed, tab('cashflow').ariaPressed]).toEqual(['true', 'false']);
  await views.setView('bank');
  expect([views.activeView, ...shown()]).toEqual(['cashflow', 'head', 'list']);
});

test('of two quick changes the later one holds', async () => {
  await Promise.all([views.setView('subscriptions'), views.setView('cashflow')]);
  expect(shown()).toEqual(['head', 'list']);
  expect(tab('cashflow').ariaPressed).toBe('true');
});
