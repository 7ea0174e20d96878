import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { EventBus } from '#core/eventBus';
import { FinancialState } from '#core/state/financialState';
import { dayOf, formatDay } from '#domain/dates';
import type { LedgerEntry } from '#domain/ledger/entry';
import { getMerchantCategoryValue } from './session/merchantChoices';
import { sampleStatement } from './session/testing';
import {
  all,
  categorise,
  choose,
  click,
  connect,
  container,
  drop,
  lines,
  load,
  map,
  one,
  openImport,
  review,
  said,
  server,
  texts,
} from './testing/openImport';

openImport();

test('a statement becomes payments: mapped, named, reviewed, corrected and uploaded once', async () => {
  FinancialState.TRANSACTION.LIST = [
    { ledger: 'Income', date: '03/10/2026', amount: 1000, name: 'baseline', category: 'baseline' },
    // Typed before, and corrected along with the file.
    { ledger: 'Spending', date: '01/10/2026', amount: 300, name: 'Rent', category: 'Home', card: 'Monzo', inOpening: 'twice' },
  ];
  FinancialState.SERVER_DISPOSABLE = 1000;
  await load();
  map();
  await vi.waitFor(() => expect(texts('#bulkImportPreviewMeta')).toEqual(['7 unique merchants - 10 transactions']));
  await categorise();
  expect(all<HTMLInputElement>('[data-bulk-import-merchant-input]')[0].value).toBe('Transport for London');
  click('#bulkImportFinishReview');
  await vi.waitFor(() => expect(texts('#bulkImportReviewMeta')).toEqual(['10 transactions']));

  // The second click of a double one on the button that stood here before.
  one('#bulkImportUpload').dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 }));
  expect(said.at(-1)).toBe('Review 10 imported transactions.');
  click('#bulkImportUpload');
  expect(said.at(-1)).toBe('Transaction 9: Fix the amount before uploading. Enter what "-€12.00" is in £.');
  click('[data-bulk-import-review-row-edit="8"]');
  click('#bulkImportUpload');
  expect(said.at(-1)).toBe('Save or cancel the open row edit before uploading.');
  await userEvent.fill(one('[data-bulk-import-review-edit-field="amount"]'), '10.45');
  click('[data-bulk-import-review-row-save]');
  click('[data-bulk-import-review-row-delete="1"]');
  expect(texts('#bulkImportReviewMeta')).toEqual(['9 transactions']);
  expect(texts('#bulkImportReviewBalance')).toEqual([
    'My opening balance already includes 3 of these transactions. Main account afterwards: £3,200.57',
  ]);
  expect(one<HTMLInputElement>('#bulkImportKeepBalance').checked).toBe(true);
  click('#bulkImportKeepBalance');

  click('#bulkImportUpload');
  click('#bulkImportUpload');
  await vi.waitFor(() => expect(said.at(-1)).toMatch(/^Uploaded 9 transactions\./));
  expect([server.keepsBalance, one('#bulkImportReviewBalance').hidden]).toEqual([false, true]);
  expect(server.uploads).toHaveLength(1);
  expect(server.uploads[0].map(({ rowIndex, amount, ledger }) => `${rowIndex} ${ledger} ${amount}`)).toEqual([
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
  expect(server.uploads[0][0]).toMatchObject({
    merchant: 'Transport for London',
    originalMerchant: 'TFL TRAVEL CHARGE',
    category: 'Transport',
  });
  click('[data-bulk-import-review-row-delete="0"]');
  expect(said.at(-1)).toBe('Transaction 1 is in your ledger now. Change or delete it there.');
  expect(one<HTMLButtonElement>('#bulkImportUndo').disabled).toBe(true);
  expect(texts('#bulkImportReviewMeta')).toEqual(['9 transactions']);
});

test('with last year’s file of a credit card one can say what is owed there now, unless the ledger knows', async () => {
  const opening: LedgerEntry = { ledger: 'Income', date: '31/12/2026', amount: 1000, name: 'baseline', category: 'baseline' };
  FinancialState.TRANSACTION.LIST = [opening, { ...opening, ledger: 'CreditRepay', name: 'Amex', card: 'Amex' }];
  await load('Date,Payee,Amount\n02/10/2025,IKEA,-80.00\n03/10/2025,Tesco,-20.50\n');
  map();
  choose('[data-bulk-import-label-input="label_card"]', 'Amex');
  await categorise();
  click('#bulkImportFinishReview');
  await vi.waitFor(() => expect(texts('#bulkImportReviewMeta')).toEqual(['2 transactions']));
  expect(one('#bulkImportReviewOwed').hidden).toBe(true);
  FinancialState.TRANSACTION.LIST = [opening];
  EventBus.emit('Financial:SpendingList');
  await vi.waitFor(() =>
    expect(texts('#bulkImportReviewOwed')).toEqual([
      'You owe on Amex now: Your bank shows it, the file doesn’t. Pending purchases count, too.',
    ]),
  );
  const field = one<HTMLInputElement>('#bulkImportAmountOwed');
  await userEvent.fill(field, 'a lot');
  click('#bulkImportUpload');
  expect(said.at(-1)).toMatch(/^What you owe on Amex: /);
  await userEvent.fill(field, '340');
  click('#bulkImportUpload');
  await vi.waitFor(() => expect(server.owed).toEqual({ card: 'Amex', amount: 340, date: formatDay(dayOf(new Date())) }));
  await vi.waitFor(() => expect(one('#bulkImportReviewOwed').hidden).toBe(true));
  expect(said.at(-1), 'the ledger on screen looks as before').toMatch(/^Uploaded 2 transactions\. To see all of them, choose their months/);
});

test('an upload that is answered late was no failure', async () => {
  await load();
  map();
  await categorise();
  click('#bulkImportFinishReview');
  await vi.waitFor(() => expect(texts('#bulkImportReviewMeta')).toEqual(['10 transactions']));
  click('[data-bulk-import-review-row-delete="8"]');
  let answer = () => {};
  server.isBusy = new Promise((resolve) => (answer = resolve));
  vi.useFakeTimers();
  click('#bulkImportUpload');
  void container.closeModal();
  expect(texts('#bulkImportCloseConfirmText')).toEqual([expect.stringContaining('The upload isn’t through yet')]);
  click('#bulkImportCloseKeep');
  await vi.advanceTimersByTimeAsync(15_000);
  vi.useRealTimers();
  expect(said.at(-1)).toBe('No answer has come from the server yet. If you upload this file again, nothing is added twice.');
  expect(texts('#bulkImportUpload')).toEqual(['Upload']);
  answer();
  await vi.waitFor(() => expect(said.at(-1)).toMatch(/^Uploaded 9 transactions/));
  expect(texts('#bulkImportUpload')).toEqual(['Uploaded']);
});

test('who uploads once more as no answer comes reads how many payments came in', async () => {
  await review(sampleStatement.replace('-€12.00', '-12.00'));
  await vi.waitFor(() => expect(texts('#bulkImportReviewMeta')).toEqual(['10 transactions']));
  server.isBusy = new Promise(() => {});
  vi.useFakeTimers();
  click('#bulkImportUpload');
  await vi.advanceTimersByTimeAsync(15_000);
  vi.useRealTimers();
  server.isBusy = Promise.resolve();
  click('#bulkImportUpload');
  await vi.waitFor(() => expect(said.at(-1)).toMatch(/^Uploaded 10 transactions\./));
  // By then the first one may have changed the ledger.
  expect([...new Set(server.comparedTo)]).toEqual([0, undefined]);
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

test('a merchant that gets the name of another one joins it, with its category', async () => {
  await load();
  map();
  click('#bulkImportNext');
  await vi.waitFor(() => expect(texts('#bulkImportTitle')).toEqual(['Merchant Values']));
  const merchant = (name: string) => all<HTMLInputElement>('[data-bulk-import-merchant-input]').find(({ value }) => value === name)!;
  const pret = merchant('PRET A MANGER').dataset.bulkImportMerchantInput;
  choose(`[data-bulk-import-category-input="${pret}"]`, 'Transport');
  await userEvent.fill(merchant('CAFE DE FLORE'), 'Pret a Manger');
  merchant('Pret a Manger').blur();
  await vi.waitFor(() => expect(merchant('Pret a Manger')).toBeUndefined());
  await categorise();
  const categories = container.session.headers[1].values
    .filter(({ rawValue }) => ['PRET A MANGER', 'CAFE DE FLORE'].includes(rawValue))
    .map((value) => getMerchantCategoryValue(container.session, value, 'spending'));
  expect(categories).toEqual(['Transport', 'Transport']);
  click('#bulkImportFinishReview');
  await vi.waitFor(() => expect(said.at(-1)).toBe('Review 10 imported transactions.'));
});

test('the next month’s file asks for no merchant that was renamed in this one', async () => {
  await load('Date,Payee,Amount\n02/09/2026,SUMUP *RED LION,-12.00\n03/09/2026,SUMUP *RED LION,-9.50\n04/09/2026,Studio,1950.00');
  map();
  await categorise();
  const names = () => all<HTMLInputElement>('[data-bulk-import-merchant-input]').map(({ value }) => value);
  await userEvent.fill(one('[data-bulk-import-merchant-input]'), 'The Red Lion');
  click('#bulkImportFinishReview');
  await vi.waitFor(() => expect(texts('#bulkImportReviewMeta')).toEqual(['3 transactions']));
  click('#bulkImportUpload');
  await vi.waitFor(() => expect(said.at(-1)).toMatch(/^Uploaded 3 transactions/));
  FinancialState.TRANSACTION.LIST = server.uploads[0].map(({ merchant, ...row }) => ({ ...row, name: merchant, amount: 1 }));

  drop('Date,Payee,Amount\n02/10/2026,SUMUP *RED LION,-14.00', 'november.csv');
  await vi.waitFor(() => expect(texts('#bulkImportCloseConfirmTitle')).toEqual(['Save this mapping?']));
  click('#bulkImportCloseDiscard');
  await vi.waitFor(() => expect(texts('#bulkImportFileName')).toEqual(['november.csv']));
  map();
  click('#bulkImportNext');
  // Until then the fields of the last file are still there.
  await vi.waitFor(() => expect(texts('#bulkImportTitle')).toEqual(['Merchant Values']));
  expect(names()).toEqual(['The Red Lion']);
  expect(one('.isMissing')).toBeNull();
});

test('a merchant whose name the bank shortens stays in the category where the user files it', async () => {
  FinancialState.TRANSACTION.LIST = [
    { ledger: 'Spending', date: '01/09/2026', amount: 8.4, name: 'Transport for London', category: 'Shopping', card: 'Monzo' },
  ];
  await load();
  map();
  click('#bulkImportNext');
  await vi.waitFor(() => expect(texts('#bulkImportTitle')).toEqual(['Merchant Values']));
  expect(one<HTMLInputElement>('[data-bulk-import-category-input]').value).toBe('Shopping');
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

test('undoing a line into an IF block brings back what its conditions asked for', async () => {
  await load();
  map();
  const chosen = () => one<HTMLInputElement>('[data-bulk-import-condition-input="if_0::condition::0"]').value;
  connect(`csv_${texts('.bulkImportHeaderBox .bulkImportBoxLabel').indexOf('Date')}`, 'if_0::entry');
  click('#bulkImportUndo');
  expect(chosen()).toBe('__condition:number:negative');
});

test('Escape leaves a line that is being dragged, wherever the pointer is let go', async () => {
  await load();
  const before = lines();
  const [source, target] = ['source-node="csv_1"', 'target-node="merchant"'].map((mark) => one(`[data-bulk-import-${mark}]`));
  const merchant = vi.spyOn(document, 'elementFromPoint').mockReturnValue(target);
  const point = (type: string, clientX: number) =>
    source.dispatchEvent(new PointerEvent(type, { pointerId: 1, button: 0, bubbles: true, clientX }));
  const drag = (during: () => void) => {
    point('pointerdown', 0);
    point('pointermove', 50);
    during();
    point('pointermove', 90);
    point('pointerup', 90);
  };
  drag(() => document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true })));
  expect(lines()).toBe(before);
  drag(() => {});
  expect(lines()).toBe(before + 1);
  merchant.mockRestore();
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
  expect(document.activeElement).toBe(one('#bulkImportValuePopupClose'));
  await userEvent.keyboard('{Escape}');
  expect(document.activeElement).toBe(one('[data-bulk-import-view-source="csv_0"]'));
});
