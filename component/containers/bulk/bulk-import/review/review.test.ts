import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { EventBus } from '#core/eventBus';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import { allAnswered } from '#core/testing/fakeHost';
import type { ReviewedPayment } from '#domain/bulkImport';
import { sampleStatement } from '../session/testing';
import {
  categorise,
  choose,
  click,
  connect,
  container,
  load,
  map,
  one,
  openImport,
  review,
  said,
  server,
  texts,
} from '../testing/openImport';

openImport();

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

test('payments at one shop can have two categories, and another ledger takes none from the others', async () => {
  await review('Date,Payee,Amount\n1/10/2026,A,-1\n2/10/2026,A,-2\n3/10/2026,A,-3\n4/10/2026,A,4\n');
  await vi.waitFor(() => expect(texts('#bulkImportReviewMeta')).toEqual(['4 transactions']));
  const shown = () => [1, 2, 3, 4].map((index) => texts(`[data-import-review-row="${index}"] > span`)[4]);
  const edit = (row: number, field: string, value: string) => {
    click(`[data-bulk-import-review-row-edit="${row}"]`);
    choose(`[data-bulk-import-review-edit-field="${field}"]`, value);
    click('[data-bulk-import-review-row-save]');
    return shown();
  };
  const [old] = shown();
  const other = UserState.CATEGORIES.SPENDING.find((category) => category !== old)!;
  expect(edit(0, 'category', other)).toEqual([other, other, other, 'Sales']);
  expect(edit(1, 'category', old)).toEqual([other, old, old, 'Sales']);
  expect(edit(2, 'category', other)).toEqual([other, old, other, 'Sales']);
  expect(edit(3, 'mode', 'spending')).toEqual([other, old, other, 'Empty']);

  click('#bulkImportBack');
  choose('[data-bulk-import-category-mode="spending"]', other);
  click('#bulkImportFinishReview');
  await vi.waitFor(() => expect(shown()).toEqual([other, other, other, other]));
});

test('a card chosen for one payment of an account counts for all of it', async () => {
  // The ledger has the first one, once its card is known.
  server.find = ({ card }, index) => (index === 0 && card === 'Monzo' ? { why: 'ledger', isSure: false } : null);
  await load('Account,Date,Payee,Amount\n1111,1/10/2026,A,-1\n2222,1/10/2026,A,-2\n1111,2/10/2026,B,-3\n1111,3/10/2026,B,4\n');
  map();
  connect('csv_0', 'card');
  await categorise();
  click('#bulkImportFinishReview');
  await vi.waitFor(() => expect(texts('#bulkImportReviewMeta')).toEqual(['4 transactions']));
  click('[data-bulk-import-review-row-edit="0"]');
  choose('[data-bulk-import-review-edit-field="card"]', 'Monzo');
  click('[data-bulk-import-review-row-save]');
  expect(said.at(-1)).toBe('Transaction 1 edit saved. 2 others that read alike follow.');
  click('#bulkImportUpload');
  await vi.waitFor(() => expect(said.at(-1)).toBe('Transaction 2: 2222 is none of your cards. Choose another one.'));
  click('[data-bulk-import-review-row-edit="1"]');
  choose('[data-bulk-import-review-edit-field="card"]', 'Amex');
  click('[data-bulk-import-review-row-save]');
  const looksKnown = one('#bulkImportReviewKnown');
  await vi.waitFor(() => expect(looksKnown.hidden).toBe(false));
  click('#bulkImportUpload');
  click('#bulkImportLeaveKnownOut');
  expect(said.at(-1)).toBe('Wait until the upload is through.');
  await vi.waitFor(() => expect(server.uploads.flat().map(({ card }) => card)).toEqual(['Monzo', 'Amex', 'Monzo', 'Monzo']));
  await vi.waitFor(() => expect(looksKnown.hidden).toBe(true));
});

test('what turns out to be a card’s bill takes the other payments to its payee along', async () => {
  UserState.CARDS.CREDIT = ['Amex', 'Aqua'];
  const rows = ['CAFE,-3', 'CITI AUTOPAY 08308507354970,-30', 'CITI AUTOPAY 08336865174182,-40', 'VINTED,5'].map(
    (row) => `1/10/2026,${row}`,
  );
  await review(['Date,Payee,Amount', ...rows].join('\n'));
  await vi.waitFor(() => expect(texts('#bulkImportReviewMeta')).toEqual(['4 transactions']));
  click('[data-bulk-import-review-row-edit="1"]');
  choose('[data-bulk-import-review-edit-field="mode"]', 'creditRepayment');
  choose('[data-bulk-import-review-edit-field="card"]', 'Amex');
  click('[data-bulk-import-review-row-save]');
  expect(said.at(-1)).toBe('Transaction 2 edit saved. 1 other that reads alike follows.');
  // It was the other card.
  click('[data-bulk-import-review-row-edit="1"]');
  choose('[data-bulk-import-review-edit-field="card"]', 'Aqua');
  click('[data-bulk-import-review-row-save]');
  click('#bulkImportUpload');
  await vi.waitFor(() => expect(server.uploads.flat().map(({ card }) => card)).toEqual(['Monzo', 'Aqua', 'Aqua', 'Monzo']));
});

test('whoever uploads a file that the ledger has is told how to add some of it all the same', async () => {
  server.find = (_payment, index) => ({ why: 'ledger', isSure: true, entryId: index + 1 });
  await review('Date,Payee,Amount\n1/10/2026,CAFE,-3\n2/10/2026,CAFE,-4\n');
  await vi.waitFor(() => expect(texts('#bulkImportReviewMeta')).toEqual(['No transactions, 2 stay out']));
  click('#bulkImportUpload');
  await vi.waitFor(() => expect(said.at(-1)).toBe('All of these transactions stay out. Press + beside any that should come in.'));
});

test('an emptied review is only uploaded if it puts a typed sum right', async () => {
  await review('Date,Payee,Amount\n1/10/2026,CAFE,-3.40\n');
  await vi.waitFor(() => expect(texts('#bulkImportReviewMeta')).toEqual(['1 transaction']));
  click('[data-bulk-import-review-row-delete="0"]');
  click('#bulkImportUpload');
  await vi.waitFor(() => expect(said.at(-1)).toBe('No transactions to upload.'));
  expect(server.leftOut).toEqual([]);
  server.find = () => ({ why: 'ledger', isSure: false, entryId: 100 });
  FinancialState.TRANSACTION.LIST = [...FinancialState.TRANSACTION.LIST];
  EventBus.emit('Financial:SpendingList');
  click('#bulkImportUpload');
  await vi.waitFor(() => expect(server.recognised).toMatchObject([{ entryId: 100, paid: 3.4 }]));
});

test('the ledger’s one coffee is left out once, and not each of the others after it', async () => {
  const [coffee, opening] = [
    { id: 100, ledger: 'Spending', date: '05/10/2026', amount: 2, name: 'Cafe', category: 'Coffee', card: 'Monzo' } as const,
    { ledger: 'Income', date: '03/10/2026', amount: 1000, name: 'baseline', category: 'baseline' } as const,
  ];
  FinancialState.TRANSACTION.LIST = [opening, coffee];
  FinancialState.SERVER_DISPOSABLE = 998;
  server.find = (_payment, index) => (index === 0 ? { why: 'ledger', isSure: false, entryId: 100 } : null);
  await review('Date,Payee,Amount\n1/10/2026,CAFE,-3\n2/10/2026,CAFE,-3\n3/10/2026,CAFE,-3\n4/10/2026,VINTED,5\n');
  await vi.waitFor(() => expect(one('#bulkImportReviewKnown').hidden).toBe(false));
  expect(texts('[data-import-review-row] small')).toEqual(['Like Cafe, £2.00, 05/10']);
  click('#bulkImportLeaveKnownOut');
  expect(said.at(-1)).toBe('Transaction 1 left out.');
  expect(texts('#bulkImportReviewMeta')).toEqual(['3 transactions']);
  await allAnswered();
  expect(one('#bulkImportReviewKnown').hidden).toBe(true);
  expect(texts('#bulkImportReviewBalance')[0], 'it cost 3, and 2 were typed').toContain('Main account afterwards: £1,002.00');
  expect(texts('#bulkImportReviewNote')[0]).toContain('Once you upload, Cafe in your ledger gets the bank’s sum: £3.00 in place of £2.00.');
  // The next file may have another coffee of these days.
  click('#bulkImportUpload');
  await vi.waitFor(() => expect(server.uploads.flat()).toHaveLength(3));
  await vi.waitFor(() => expect(said.at(-1)).toContain('1 sum in your ledger corrected.'));
  expect(server.recognised).toMatchObject([{ originalMerchant: 'CAFE', date: '01/10/2026', entryId: 100 }]);
});

test('a bill that the ledger has stays out, also right after an edit, and can be added', async () => {
  const bill = /^(?:AMEX PAYMENT|VINTED)$/;
  // The account of the file has paid them, and not the card that they name.
  const isPaidBill = ({ originalMerchant, card, account }: ReviewedPayment) =>
    bill.test(originalMerchant) && card === 'Amex' && account === 'Monzo';
  server.find = (payment) => (isPaidBill(payment) ? { why: 'ledger', isSure: true } : null);
  await review(sampleStatement.replace('PUREGYM LTD', 'AMEX PAYMENT').replace('-€12.00', '-12.00'));
  await vi.waitFor(() => expect(texts('#bulkImportReviewMeta')).toEqual(['9 transactions, 1 stays out']));
  expect(texts('#bulkImportReviewNote')[0]).toContain('Transaction 4 (AMEX PAYMENT) stands in your ledger already and stays out.');
  click('[data-bulk-import-review-row-add="3"]');
  const vinted = [...document.querySelectorAll('[data-import-review-row]')].findIndex((row) => row.textContent.includes('VINTED'));
  click(`[data-bulk-import-review-row-edit="${vinted}"]`);
  // Amex is the only credit card.
  choose('[data-bulk-import-review-edit-field="mode"]', 'creditRepayment');
  click('[data-bulk-import-review-row-save]');
  click('#bulkImportUpload');
  await vi.waitFor(() => expect(server.uploads.flat()).toHaveLength(9));
  expect(server.uploads[0].some(({ rowIndex }) => rowIndex === vinted)).toBe(false);
  expect(server.uploads[0].find(({ rowIndex }) => rowIndex === 3)).toMatchObject({
    ...{ ledger: 'CreditRepay', card: 'Amex', inFile: { ledger: 'Spending', card: 'Monzo' } },
  });
});

test('a card’s bill that the ledger has as spending at its bank is named, until that is deleted', async () => {
  const spent = (name: string, date: string, card = 'Monzo', amount = 72.17) =>
    ({ ledger: 'Spending', date, amount, name, category: 'Shopping', card }) as const;
  const others = [spent('Shop', '06/10/2026', 'Amex'), spent('Market', '20/10/2026'), spent('Bakery', '05/10/2026', 'Monzo', 72.18)];
  FinancialState.TRANSACTION.LIST = [...others, spent('NEWDAY LTD', '05/10/2026')];
  await load('Date,Payee,Amount\n07/10/2026,PAYMENT RECEIVED,72.17\n08/10/2026,VINTED,-11.50\n');
  map();
  choose('[data-bulk-import-label-input="label_card"]', 'Amex');
  await categorise();
  click('#bulkImportFinishReview');
  await vi.waitFor(() => expect(texts('#bulkImportReviewMeta')).toEqual(['2 transactions']));
  const note = () => texts('#bulkImportReviewNote')[0];
  const named = 'Card bills may stand in your ledger as spending: "NEWDAY LTD, 05/10/2026".';
  expect(note()).toContain(named);
  click('#bulkImportUpload');
  await vi.waitFor(() => expect(texts('#bulkImportUpload')).toEqual(['Uploaded']));
  expect(server.uploads.flat()[0]).toMatchObject({ ledger: 'CreditRepay', card: 'Amex' });
  expect(note()).toContain(named);
  FinancialState.TRANSACTION.LIST = others;
  container.render();
  expect(note()).not.toContain('Card bills');
});

test('what an earlier file brought stays out, unless the person says that it is another payment', async () => {
  // A fare of that day came in before, and both of the supermarket's.
  const numbers = new Map([0, 5, 6].map((row, index) => [row, index + 1]));
  server.find = (_payment, row) => (numbers.has(row) ? { why: 'file', isSure: true, numberAsAnother: numbers.get(row) } : null);
  await review(sampleStatement.replace('-€12.00', '-12.00').replace('Sainsburys  s/mkt', 'SAINSBURYS S/MKT'));
  await vi.waitFor(() => expect(texts('#bulkImportReviewMeta')).toEqual(['7 transactions, 3 stay out']));
  click('[data-bulk-import-review-row-add="6"]');
  expect(one('#bulkImportReviewKnown').hidden, 'nobody is asked about it again').toBe(true);
  click('[data-bulk-import-review-row-edit="1"]');
  await userEvent.fill(one('[data-bulk-import-review-edit-field="amount"]'), '7');
  click('[data-bulk-import-review-row-save]');
  click('#bulkImportUpload');
  await vi.waitFor(() => expect(said.at(-1)).toMatch(/^Uploaded 8 transactions\. 2 stayed out\./));
  const [sent] = server.uploads;
  expect(sent.map(({ rowIndex }) => rowIndex)).toEqual([1, 2, 3, 4, 6, 7, 8, 9]);
  expect(sent[0]).toMatchObject({ amount: '7.00', inFile: { amount: '6.85' } });
  expect(sent.filter(({ number }) => number !== undefined)).toMatchObject([{ rowIndex: 6, number: 3 }]);
});

test('what was taken out is left out for good, unless it isn’t paid yet, and comes back all at once', async () => {
  const typed = { why: 'ledger', isSure: false, entryId: 100 } as const;
  server.find = (_payment, row) => (row < 2 ? { why: 'leftOut', isSure: true, numberAsAnother: 0 } : row === 4 ? typed : null);
  const rows = ['A,-1,', 'B,-2,', 'C,-3,', 'D,-4,', 'E,-5,Vorgemerkt', 'F,-6,', 'G,7,'].map((row) => `1/10/2026,${row}`);
  await load(['Date,Payee,Amount,State', ...rows].join('\n'));
  map();
  await categorise();
  click('[aria-label="Delete F"]');
  click('#bulkImportFinishReview');
  await vi.waitFor(() => expect(texts('#bulkImportReviewMeta')).toEqual(['4 transactions, 2 stay out']));
  expect(texts('#bulkImportReviewNote')[0]).toContain('delete "Vorgemerkt" on the first page, under View.');
  for (const row of [3, 4]) click(`[data-bulk-import-review-row-delete="${row}"]`);
  expect(texts('#bulkImportReviewLeftOut p')).toEqual([
    '2 transactions, the first from Transport for London, stay out: you left them out before, or deleted them.',
  ]);
  click('#bulkImportTakeBack');
  expect(said.at(-1)).toBe('2 transactions will be uploaded.');
  click('#bulkImportUpload');
  await vi.waitFor(() => expect(server.uploads.flat().map(({ rowIndex }) => rowIndex)).toEqual([0, 1, 2, 6]));
  expect(server.leftOut.map(({ originalMerchant }) => originalMerchant)).toEqual(['D', 'F']);
  expect(server.recognised, 'it says nothing of what was typed').toEqual([]);
});

test('what was typed before stays out, and with the only new payment left out that is remembered, too', async () => {
  server.find = ({ originalMerchant }) => (originalMerchant === 'CAFE' ? { why: 'ledger', entryId: 100, isSure: true } : null);
  await review('Date,Payee,Amount\n1/10/2026,CAFE,-3\n2/10/2026,SAVINGS,-300\n3/10/2026,VINTED,5\n');
  await vi.waitFor(() => expect(texts('#bulkImportReviewMeta')).toEqual(['2 transactions, 1 stays out']));
  for (const row of [1, 2]) click(`[data-bulk-import-review-row-delete="${row}"]`);
  click('#bulkImportUpload');
  await vi.waitFor(() => expect(said.at(-1)).toBe('Uploaded 0 transactions. 1 stayed out.'));
  expect([server.recognised, server.leftOut]).toMatchObject([[{ entryId: 100 }], [{ amount: '300.00' }, { amount: '5.00' }]]);
});

test('what the ledger gets from elsewhere during the review isn’t uploaded unseen, and nobody who types is disturbed', async () => {
  await review('Date,Payee,Amount\n07/10/2026,VINTED,-11.50\n08/10/2026,PUREGYM LTD,-24.99\n');
  await vi.waitFor(() => expect(texts('#bulkImportReviewMeta')).toEqual(['2 transactions']));
  click('[data-bulk-import-review-row-edit="1"]');
  const merchant = one<HTMLInputElement>('[data-bulk-import-review-edit-field="merchant"]');
  await userEvent.fill(merchant, 'Gym');
  server.find = (_payment, index) => (index === 0 ? { why: 'ledger', isSure: false } : null);
  FinancialState.TRANSACTION.LIST = [...FinancialState.TRANSACTION.LIST];
  EventBus.emit('Financial:SpendingList');
  await vi.waitFor(() => expect(texts('#bulkImportReviewKnown p')[0]).toContain('looks like a payment that your ledger has'));
  expect([document.activeElement, merchant.value]).toEqual([merchant, 'Gym']);
});
