import { afterEach, beforeEach, expect, vi } from 'vitest';
import { EventBus } from '#core/eventBus';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import type { AliasRow, FilePayment, FoundPayment, ImportedRow, ReviewedPayment } from '#domain/bulkImport';
import type { SavedMapping } from '#domain/savedMapping';
import { BulkImport } from '../bulk-import';
import page from '../bulk-import.html?raw';
import { sampleStatement } from '../session/testing';
import '#containers/shared-ui/date/customDate';
import '#containers/shared-ui/select/customSelect';

export let container: BulkImport;
export const said: string[] = [];
/** The server that the import meets. */
export const server = {
  uploads: [] as ImportedRow[][],
  /** The version of the ledger that each was compared with. */
  comparedTo: [] as (number | undefined)[],
  recognised: [] as FilePayment[],
  leftOut: [] as FilePayment[],
  keepsBalance: true,
  owed: undefined as object | undefined,
  saved: [] as SavedMapping[],
  saveKeys: [] as (string | undefined)[],
  isDown: false,
  /** Until then it answers no upload. */
  isBusy: Promise.resolve(),
  /** What the ledger has of a payment. */
  find: (_payment: ReviewedPayment, _index: number): FoundPayment | null => null,
};
let unsubscribe: () => void;

export const all = <E extends HTMLElement>(selector: string) => [...document.querySelectorAll<E>(selector)];
export const one = <E extends HTMLElement>(selector: string) => document.querySelector<E>(selector)!;
export const click = (selector: string) => one(selector).click();
export const texts = (selector: string) => all(selector).map((each) => each.textContent.replace(/\s+/g, ' ').trim());
export const lines = () => all('.bulkImportConnection').length;

export function drop(text: string, name: string): void {
  const data = new DataTransfer();
  data.items.add(new File([text], name, { type: 'text/csv' }));
  one('#bulkImportModal').dispatchEvent(new DragEvent('drop', { dataTransfer: data, bubbles: true }));
}

export async function load(text = sampleStatement, name = 'october.csv'): Promise<void> {
  drop(text, name);
  await vi.waitFor(() => expect(one('#bulkImportFileName').textContent).toBe(name));
}

/** As somebody does who works by keyboard. */
export function connect(source: string, target: string): void {
  click(`[data-bulk-import-source-node="${source}"]`);
  click(`[data-bulk-import-target-node="${target}"]`);
}

export function choose(selector: string, value: string): void {
  const field = one<HTMLInputElement>(selector);
  field.value = value;
  field.dispatchEvent(new Event('change', { bubbles: true }));
}

export function map(): void {
  const columns = texts('.bulkImportHeaderBox .bulkImportBoxLabel');
  const column = (label: string) => `csv_${columns.indexOf(label)}`;
  connect(column('Payee'), 'merchant');
  connect(column('Date'), 'date');
  connect(column('Amount'), 'amount');
  click('#bulkImportAddConditionBlock');
  connect(column('Amount'), 'if_0::entry');
  click('.bulkImportConditionAdd');
  choose('[data-bulk-import-condition-input="if_0::condition::0"]', '__condition:number:negative');
  choose('[data-bulk-import-condition-input="if_0::condition::1"]', '__condition:number:positive');
  connect('if_0::condition::0', 'ledgerSpending');
  connect('if_0::condition::1', 'ledgerIncome');
  choose('[data-bulk-import-label-input="label_card"]', 'Monzo');
}

export async function categorise(): Promise<void> {
  click('#bulkImportNext');
  await vi.waitFor(() => expect(texts('#bulkImportTitle')).toEqual(['Merchant Values']));
  for (let field = one('.isMissing custom-select'); field; field = one('.isMissing custom-select')) {
    const isIncome = field.dataset.bulkImportCategoryMode === 'income';
    choose(`.isMissing [data-bulk-import-category-input="${field.dataset.bulkImportCategoryInput}"]`, isIncome ? 'Sales' : 'Shopping');
  }
}

/** Brings a file as far as its review. */
export async function review(text: string): Promise<void> {
  await load(text);
  map();
  await categorise();
  click('#bulkImportFinishReview');
}

/** The import is open in every test of the file. */
export function openImport(): void {
  beforeEach(() => {
    FinancialState.TRANSACTION.LIST = [];
    UserState.REGION = 'United Kingdom';
    UserState.CARDS.CREDIT = ['Amex'];
    UserState.CARDS.DEBIT = ['Monzo'];
    UserState.CATEGORIES.SPENDING = ['Shopping', 'Transport'];
    UserState.CATEGORIES.INCOME = ['Sales'];
    said.length = 0;
    Object.assign(server, {
      uploads: [],
      comparedTo: [],
      recognised: [],
      leftOut: [],
      saved: [],
      saveKeys: [],
      isDown: false,
      isBusy: Promise.resolve(),
      find: () => null,
    });
    unsubscribe = EventBus.subscribe('Notification:Show', ({ message = '' }) => said.push(message));
    answerRequests(async (path, options) => {
      if (path.includes('resolve-aliases')) {
        const resolution = { name: 'Transport for London', category: 'Transport', confidence: 98, region: '', merchant_icon_hash: '' };
        const { rows } = JSON.parse(String((options as { body: string }).body)) as { rows: AliasRow[] };
        const known = rows.flatMap(({ id, merchant }) =>
          (server.uploads.at(-1) ?? [])
            .filter(({ originalMerchant }) => originalMerchant === merchant)
            .map((row) => ({ id, merchant: row.merchant })),
        );
        return { body: { success: true, resolutions: [{ id: 'csv_1::value::0', resolution }], known } };
      }
      if (path.includes('bulk-import/known')) {
        const { payments } = JSON.parse(String((options as { body: string }).body));
        return { body: { success: true, found: payments.map(server.find) } };
      }
      if (path.includes('bulk-import/mappings')) {
        const { title, mapping, key } = JSON.parse(String((options as { body?: string }).body ?? '{}'));
        if (mapping) server.saveKeys.push(key);
        if (server.isDown) return { body: { success: false, message: 'Out of order.' } };
        if (mapping) server.saved = [{ ...mapping, title, id: '1', savedAt: '2026-10-31T12:00:00.000Z' }];
        return { body: { success: true, mappings: server.saved, mapping: server.saved[0] } };
      }
      if (!path.includes('bulk-import/transactions')) return { body: { success: true } };
      const { transactions, recognised, leftOut, comparedTo, keepsBalance, owed } = JSON.parse(String((options as { body: string }).body));
      server.uploads.push(transactions);
      server.comparedTo.push(comparedTo);
      Object.assign(server, { recognised, leftOut, keepsBalance, owed });
      await server.isBusy;
      const [insertedCount, knownCount] = server.uploads[0] === transactions ? [transactions.length, 0] : [0, transactions.length];
      return { body: { success: true, insertedCount, knownCount, totalAmount: 1 } };
    });
    document.body.innerHTML = page;
    container = new BulkImport(document.body);
    container.onInit();
    container.openModal();
  });

  afterEach(() => {
    container.onDestroy();
    unsubscribe();
    removeHost();
  });
}
