import { afterEach, beforeEach, expect, vi } from 'vitest';
import { EventBus, type Remover } from '#core/eventBus';
import type { NotificationRequest } from '#core/notificationRequest';
import { FinancialState } from '#core/state/financialState';
import { fillCards, fillConfig } from '#core/state/storeFill';
import { forgetApplied, noteApplied } from '#core/state/storeVersions';
import { answerRequests, removeHost, type ServerAnswer } from '#core/testing/fakeHost';
import type { LedgerEntry } from '#domain/ledger/entry';
import page from '../settings.html?raw';
import { Settings } from '../settings';

export const config = {
  region: 'United Kingdom',
  interface: { Loans: true },
  notifications: {},
  spendingBuckets: { flexible: ['Groceries', 'Transport'], fixed: ['Rent', 'Subscription'], irregular: [] },
  catIncome: ['Salary'],
};
const account = { success: true, username: 'ada', email: 'ada@example.org' };

/** What the server says to each path, or a function that says it; anything else succeeds. */
export const answers = new Map<string, ServerAnswer['body']>();
export const sent: { path: string; body: Record<string, unknown> }[] = [];
export const warnings: NotificationRequest[] = [];
let settings: Settings;
let unsubscribe: Remover;

/** The settings are open in every test of the file, with a household's cards and categories. */
export function openSettings(): void {
  beforeEach(async () => {
    answers.clear();
    answers.set('/account', account);
    sent.length = 0;
    warnings.length = 0;
    answerRequests((path, { method, body }) => {
      if (method === 'POST') sent.push({ path, body: JSON.parse(body ?? '{}') });
      const answer = answers.get(path) ?? { success: true };
      return { body: typeof answer === 'function' ? answer() : answer };
    });
    fillConfig(structuredClone(config));
    fillCards({ DEBIT: ['Monzo'], CREDIT: ['Amex'] });
    noteApplied(['config', 'cards'], {});
    FinancialState.TRANSACTION.LIST = [
      { ledger: 'Spending', category: 'groceries', card: 'Monzo', sinkingFund: 'Holiday' },
      { ledger: 'Income', category: 'Salary' },
    ] as LedgerEntry[];
    unsubscribe = EventBus.subscribe('Notification:Show', (request) => warnings.push(request));
    document.body.innerHTML = page;
    settings = new Settings(document.body);
    settings.onInit();
    await openTab('account');
    await vi.waitFor(() => expect(element('settingsAccountEmail').value).toBe('ada@example.org'));
  });

  afterEach(() => {
    settings.onDestroy();
    unsubscribe();
    removeHost();
    forgetApplied();
    FinancialState.TRANSACTION.LIST = [];
  });
}

export const openTab = (id: string) => settings.openTab(id);
export const element = <E extends HTMLElement = HTMLInputElement>(id: string) => document.getElementById(id) as E;
export const isSaveShown = () => element('saveSettings').dataset.shown === 'true';
export const names = (listId: string) => [...document.querySelectorAll(`#${listId} .userCatType`)].map((each) => each.textContent);

export function type(id: string, text: string): void {
  element(id).value = text;
  element(id).dispatchEvent(new InputEvent('input', { bubbles: true }));
}

export function choose(id: string, value: string): void {
  element<HTMLElementTagNameMap['custom-select']>(id).selectValue(value);
}

export async function save(): Promise<void> {
  element('saveSettings').click();
  await vi.waitFor(() => expect(element('saveSettings').ariaBusy).toBeNull());
}
