import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { EventBus } from '#core/eventBus';
import { UserState } from '#core/state/userState';
import { answerRequests, removeHost } from '#core/testing/fakeHost';
import type { ImportedRow, KnownPayment } from '#domain/bulkImport';
import type { SavedMapping } from '#domain/savedMapping';
import { BulkImport } from './bulk-import';
import page from './bulk-import.html?raw';
import { sampleStatement } from './session/testing';
import '#containers/shared-ui/date/customDate';
import '#containers/shared-ui/select/customSelect';

let container: BulkImport;
let said: string[];
let uploads: ImportedRow[][];
let saved: SavedMapping[];
let saveKeys: (string | undefined)[];
let isServerDown: boolean;
let known: KnownPayment[];
let unsubscribe: () => void;

const all = <E extends HTMLElement>(selector: string) => [...document.querySelectorAll<E>(selector)];
const one = <E extends HTMLElement>(selector: string) => document.querySelector<E>(selector)!;
const click = (selector: string) => one(selector).click();
const texts = (selector: string) => all(selector).map((each) => each.textContent.replace(/\s+/g, ' ').trim());
const lines = () => all('.bulkImportConnection').length;

function drop(text: string, name: string): void {
  const data = new DataTransfer();
  data.items.add(new File([text], name, { type: 'text/csv' }));
  one('#bulkImportModal').dispatchEvent(new DragEvent('drop', { dataTransfer: data, bubbles: true }));
}

async function load(text = sampleStatement, name = 'october.csv'): Promise<void> {
  drop(text, name);
  await vi.waitFor(() => expect(one('#bulkImportFileName').textContent).toBe(name));
}

/** As somebody does who works by keyboard. */
function connect(source: string, target: string): void {
  click(`[data-bulk-import-source-node="${source}"]`);
  click(`[data-bulk-import-target-node="${target}"]`);
}

function choose(selector: string, value: string): void {
  const field = one<HTMLInputElement>(selector);
  field.value = value;
  field.dispatchEvent(new Event('change', { bubbles: true }));
}

function map(): void {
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

async function categorise(): Promise<void> {
  click('#bulkImportNext');
  await vi.waitFor(() => expect(texts('#bulkImportTitle')).toEqual(['Merchant Values']));
  for (let field = one('.isMissing custom-select'); field; field = one('.isMissing custom-select')) {
    const isIncome = field.dataset.bulkImportCategoryMode === 'income';
    choose(`.isMissing [data-bulk-import-category-input="${field.dataset.bulkImportCategoryInput}"]`, isIncome ? 'Sales' : 'Shopping');
  }
}

beforeEach(() => {
  UserState.REGION = 'United Kingdom';
  UserState.CARDS.CREDIT = ['Amex'];
  UserState.CARDS.DEBIT = ['Monzo'];
  UserState.CATEGORIES.SPENDING = ['Shopping', 'Transport'];
  UserState.CATEGORIES.INCOME = ['Sales'];
  said = [];
  uploads = [];
  saved = [];
  saveKeys = [];
  isServerDown = false;
  known = [];
  unsubscribe = EventBus.subscribe('Notification:Show', ({ message = '' }) => said.push(message));
  answerRequests((path, options) => {
    if (path.includes('resolve-aliases')) {
      const resolution = { name: 'Transport for London', category: 'Transport', confidence: 98, region: '', merchant_icon_hash: '' };
      return { body: { success: true, resolutions: [{ id: 'csv_1::value::0', resolution }] } };
    }
    if (path.includes('bulk-import/known')) return { body: { success: true, known, entries: [] } };
    if (path.includes('bulk-import/mappings')) {
      const { title, mapping, key } = JSON.parse(String((options as { body?: string }).body ?? '{}'));
      if (mapping) saveKeys.push(key);
      if (isServerDown) return { body: { success: false, message: 'Out of order.' } };
      if (mapping) saved = [{ ...mapping, title, id: '1', savedAt: '2026-10-31T12:00:00.000Z' }];
      return { body: { success: true, mappings: saved, mapping: saved[0] } };
    }
    if (!path.includes('bulk-import/transactions')) return { body: { success: true } };
    const { transactions } = JSON.parse(String((options as { body: string }).body));
    uploads.push(transactions);
    return { body: { success: true, insertedCount: transactions.length, knownCount: 0, totalAmount: 1, olderCount: 2 } };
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

test('a statement becomes payments: mapped, named, reviewed, corrected and uploaded once', async () => {
  await load();
  map();
  await vi.waitFor(() => expect(texts('#bulkImportPreviewMeta')).toEqual(['7 unique merchants - 10 transactions']));
  await categorise();
  expect(all<HTMLInputElement>('[data-bulk-import-merchant-input]')[0].value).toBe('Transport for London');
  click('#bulkImportFinishReview');
  await vi.waitFor(() => expect(texts('#bulkImportReviewMeta')).toEqual(['10 transactions']));

  click('#bulkImportUpload');
  expect(said.at(-1)).toBe('Transaction 9: Fix the amount before uploading.');
  click('[data-bulk-import-review-row-edit="8"]');
  click('#bulkImportUpload');
  expect(said.at(-1)).toBe('Save or cancel the open row edit before uploading.');
  await userEvent.fill(one('[data-bulk-import-review-edit-field="amount"]'), '10.45');
  click('[data-bulk-import-review-row-save]');
  click('[data-bulk-import-review-row-delete="1"]');
  expect(texts('#bulkImportReviewMeta')).toEqual(['9 transactions']);

  click('#bulkImportUpload');
  click('#bulkImportUpload');
  await vi.waitFor(() => expect(said.at(-1)).toMatch(/^Uploaded 9 transactions\. 2 transactions are older than your opening balance/));
  expect(uploads).toHaveLength(1);
  expect(uploads[0].map(({ rowIndex, amount, ledger }) => `${rowIndex} ${ledger} ${amount}`)).toEqual([
    '0 Spending 8.40',
    '2 Spending 5.60',
    '3 Spending 24.99',
    '4 Income 18.00',
    '5 Spending 22.74',
    '6 Spending 22.74',
    '7 Spending 11.50',
    '8 Spending 10.45',
    '9 Income 1950.00',
  ]);
  expect(uploads[0][0]).toMatchObject({ merchant: 'Transport for London', originalMerchant: 'TFL TRAVEL CHARGE', category: 'Transport' });
});

test('the review changes one row, and what it decides about a merchant holds for all rows that read alike', async () => {
  await load(sampleStatement.replace('PUREGYM LTD', ''));
  map();
  await categorise();
  expect(texts('[data-bulk-import-merchant-row] small').length).toBe(7);
  click('#bulkImportFinishReview');
  await vi.waitFor(() => expect(texts('#bulkImportReviewMeta')).toEqual(['10 transactions']));
  const rows = (...shown: number[]) => shown.map((row) => texts(`[data-import-review-row="${row}"] > span`).slice(1, 9).join('|'));
  const type = (field: string, text: string) => userEvent.fill(one(`[data-bulk-import-review-edit-field="${field}"]`), text);
  expect(rows(4)).toEqual([expect.stringContaining('Blank|Spending|Shopping')]);

  const before = rows(6, 7);
  click('[data-bulk-import-review-row-edit="5"]');
  await type('merchant', "Sainsbury's");
  click('[data-bulk-import-review-row-cancel]');
  expect(rows(6, 7)).toEqual(before);

  click('[data-bulk-import-review-row-edit="5"]');
  await type('merchant', "Sainsbury's");
  await type('description', 'Party');
  // Another row is opened without saving this one.
  click('[data-bulk-import-review-row-edit="1"]');
  expect(said.at(-1)).toBe('Transaction 6 edit saved. 1 other that reads alike follows.');
  expect(rows(6, 7)).toEqual([
    expect.stringMatching(/Sainsbury's\|.*\|Monzo\|Party/),
    expect.stringMatching(/Sainsbury's\|.*\|Monzo\|Imported transaction/),
  ]);
  click('[data-bulk-import-review-row-cancel]');

  UserState.CARDS.DEBIT = ['Monzo', 'Starling'];
  click('#bulkImportBack');
  click('#bulkImportBack');
  choose('[data-bulk-import-label-input="label_card"]', 'Starling');
  click('#bulkImportNext');
  await vi.waitFor(() => expect(texts('#bulkImportTitle')).toEqual(['Merchant Values']));
  click('#bulkImportFinishReview');
  await vi.waitFor(() => expect(rows(6)).toEqual([expect.stringMatching(/Sainsbury's\|.*\|Starling\|Party/)]));
});

test('what an earlier file brought stays out, unless the person says that it is another payment', async () => {
  // A fare of that day came in before, and both of the supermarket's.
  known = [
    { index: 0, numbers: [0], next: 1 },
    { index: 5, numbers: [0, 1], next: 2 },
  ];
  await load(sampleStatement.replace('-€12.00', '-12.00').replace('Sainsburys  s/mkt', 'SAINSBURYS S/MKT'));
  map();
  await categorise();
  click('#bulkImportFinishReview');
  await vi.waitFor(() => expect(texts('#bulkImportReviewMeta')).toEqual(['7 transactions, 3 stay out']));
  click('[data-bulk-import-review-row-add="6"]');
  click('[data-bulk-import-review-row-edit="1"]');
  await userEvent.fill(one('[data-bulk-import-review-edit-field="amount"]'), '7');
  click('[data-bulk-import-review-row-save]');
  click('#bulkImportUpload');
  await vi.waitFor(() => expect(said.at(-1)).toMatch(/^Uploaded 8 transactions\. 2 were in your ledger already\./));
  const [sent] = uploads;
  expect(sent.map(({ rowIndex }) => rowIndex)).toEqual([1, 2, 3, 4, 6, 7, 8, 9]);
  expect(sent[0]).toMatchObject({ amount: '7.00', inFile: { amount: '6.85' } });
  expect(sent.map(({ before }) => before)).toEqual([undefined, undefined, undefined, undefined, 3, undefined, undefined, undefined]);
});

test('each step says what is missing, and keeps what was decided when one goes back', async () => {
  await load();
  click('#bulkImportNext');
  expect(said.at(-1)).toBe('Set the connected Card Type label before continuing.');
  choose('[data-bulk-import-label-input="label_card"]', 'Monzo');
  click('#bulkImportNext');
  expect(said.at(-1)).toBe('Complete 4 fixed headers before continuing.');
  map();
  click('#bulkImportNext');
  await vi.waitFor(() => expect(one('.isMissing')).not.toBeNull());
  click('#bulkImportFinishReview');
  expect(said.at(-1)).toBe('Choose a spending category for PRET A MANGER.');
  await categorise();
  click('#bulkImportBack');
  click('#bulkImportNext');
  await vi.waitFor(() => expect(texts('#bulkImportTitle')).toEqual(['Merchant Values']));
  expect(one('.isMissing')).toBeNull();
});

test('lines and deletions are undone one after the other', async () => {
  await load();
  const before = lines();
  connect('csv_1', 'merchant');
  expect([lines(), said.at(-1)]).toEqual([before + 1, '4 local mappings connected.']);
  click('[data-bulk-import-delete-type="header"][data-bulk-import-delete-id="csv_1"]');
  expect([lines(), all('.bulkImportHeaderBox').length]).toEqual([before, 5]);
  click('#bulkImportUndo');
  expect([lines(), said.at(-1)]).toEqual([before + 1, 'Payee header restored.']);
  click('#bulkImportUndo');
  expect([lines(), said.at(-1)]).toEqual([before, 'Mapping connection undone.']);
  click('#bulkImportRedo');
  click('#bulkImportClear');
  expect(lines()).toBe(0);
  click('#bulkImportUndo');
  expect(lines()).toBe(before + 1);
});

test('values of a column are searched and taken out together', async () => {
  await load(`Shop,Amount\n${Array.from({ length: 14 }, (_, row) => `SHOP ${row},${row}`).join('\n')}`);
  click('[data-bulk-import-view-source="csv_0"]');
  await userEvent.fill(one('#bulkImportValuePopupSearch'), 'shop 1');
  expect(texts('.bulkImportValueRow')).toEqual(['Shop 1', 'Shop 10', 'Shop 11', 'Shop 12', 'Shop 13']);
  click('#bulkImportValuePopupSelectAll');
  click('#bulkImportValuePopupDelete');
  expect([said.at(-1), ...texts('#bulkImportValuePopupMeta')]).toEqual(['5 values deleted.', '9 unique values']);
  await vi.waitFor(() => expect(texts('#bulkImportPreviewMeta')).toEqual(['9 transactions, 5 rows stay out']));
});

test.each([
  ['Datum;Betrag\n1;2', 'parts its columns by ";"'],
  ['Account:,Current\nDate,Payee,Amount\n1,Shop,2', "first row doesn't name its columns"],
  ['Date,Amount\n1,2\n1,1,234.50\n1,2,', 'A row has more values than there are columns, so amounts may be wrong: "1,1,234.50".'],
  ['Date,Payee\n1,Caf\uFFFD', "Some letters of this file can't be read."],
  ['D\0a\0t\0e\0', "This file isn't plain text."],
])('what can not be read for certain is said: %j', async (text, problem) => {
  drop(text, 'october.csv');
  await vi.waitFor(() => expect(said.at(-1)).toContain(problem));
});

test('another file asks before it takes the place of a mapping', async () => {
  await load();
  connect('csv_1', 'merchant');
  drop('Date,Shop\n', 'november.csv');
  await vi.waitFor(() =>
    expect(texts('#bulkImportCloseConfirmText')).toEqual(['Opening november.csv will lose the current mapping changes.']),
  );
  click('#bulkImportCloseKeep');
  expect(one('#bulkImportFileName').textContent).toBe('october.csv');
  drop('Date,Shop\n', 'november.csv');
  await vi.waitFor(() => expect(one('#bulkImportCloseConfirm').ariaHidden).toBe('false'));
  click('#bulkImportCloseDiscard');
  await vi.waitFor(() => expect(one('#bulkImportFileName').textContent).toBe('november.csv'));
});

test('closing asks while lines would be lost, and a file that is none changes nothing', async () => {
  await load();
  connect('csv_1', 'merchant');
  const other = new DataTransfer();
  other.items.add(new File(['x'], 'picture.png', { type: 'image/png' }));
  one('#bulkImportModal').dispatchEvent(new DragEvent('drop', { dataTransfer: other, bubbles: true }));
  expect([said.at(-1), one('#bulkImportFileName').textContent]).toEqual(['Drop a CSV file.', 'october.csv']);

  for (const end of ['BulkImport:Close', 'ProductTour:LeaveWork'] as const) {
    const kept = EventBus.emitAsync(end);
    click('#bulkImportCloseKeep');
    expect(await kept).toEqual([false]);
  }
  const closed = EventBus.emitAsync('BulkImport:Close');
  click('#bulkImportCloseDiscard');
  expect(await closed).toEqual([true]);
  expect(container.session.headers).toEqual([]);
});

test('a saved mapping opens from its card, maps the next file, and is asked about only when it changed', async () => {
  await load();
  map();
  click('#bulkImportSaveMappings');
  expect(one<HTMLInputElement>('#bulkImportSaveMappingTitleInput').value).toBe('october');
  click('#bulkImportSaveMappingConfirm');
  // Drawn while the save is under way.
  connect('csv_5', 'description');
  await vi.waitFor(() => expect(said.at(-1)).toBe('Mappings saved.'));
  const asked = container.closeModal();
  click('#bulkImportCloseSave');
  expect(await asked).toBe(true);
  expect(saved.map(({ id, title }) => `${id} ${title}`)).toEqual(['1 october']);

  container.openModal();
  await vi.waitFor(() => expect(texts('.bulkImportMappingCard b')).toEqual(['october']));
  expect(all('.bulkImportPicture path')).toHaveLength(saved[0].connections.length);
  const chosen = vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(() => {});
  click('[data-bulk-import-saved-mapping="1"]');
  chosen.mockRestore();
  const data = new DataTransfer();
  data.items.add(new File(['Payee,Date,Amount,Notes\nTFL,01/11/2026,-5,x'], 'november.csv'));
  const field = one<HTMLInputElement>('#bulkImportFile');
  field.files = data.files;
  field.dispatchEvent(new Event('change'));
  await vi.waitFor(() => expect(said.at(-1)).toBe('4 CSV headers loaded. Saved mappings applied.'));
  expect(lines()).toBe(saved[0].connections.length);
  expect(await container.closeModal()).toBe(true);
});

test('a refused save keeps the mapping and its title, and cards that can not be read are asked for again', async () => {
  await load();
  map();
  isServerDown = true;
  click('#bulkImportSaveMappings');
  await userEvent.fill(one('#bulkImportSaveMappingTitleInput'), 'Monzo');
  click('#bulkImportSaveMappingConfirm');
  await vi.waitFor(() => expect(said.at(-1)).toBe('Mappings could not be saved. Out of order.'));
  const asked = container.closeModal();
  click('#bulkImportCloseSave');
  await vi.waitFor(() => expect(one<HTMLInputElement>('#bulkImportSaveMappingTitleInput').value).toBe('Monzo'));
  click('#bulkImportSaveMappingConfirm');
  expect(await asked).toBe(false);
  // The server may have the first one after all: by its key it is known again.
  expect(saveKeys).toEqual([expect.any(String), saveKeys[0]]);

  const discarded = container.closeModal();
  click('#bulkImportCloseDiscard');
  await discarded;
  // The answer from before would do.
  localStorage.clear();
  container.openModal();
  await vi.waitFor(() => expect(one('#bulkImportSavedMappingsProblem').hidden).toBe(false));
  isServerDown = false;
  click('#bulkImportSavedMappingsRetry');
  await vi.waitFor(() => expect(one('#bulkImportSavedMappingsProblem').hidden).toBe(true));
});
