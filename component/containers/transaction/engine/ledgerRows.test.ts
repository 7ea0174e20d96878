import { expect, test } from 'vitest';
import { sanitiseFragment } from '#core/elements/sanitise';
import { html } from '#core/markup';
import type { LedgerEntry } from '#domain/ledger/entry';
import { LedgerRows } from './ledgerRows';
import { SessionTransactionOrder } from './sessionTransactionOrder';

const row = (id: number | undefined, fields: Partial<LedgerEntry> = {}): LedgerEntry => ({
  id,
  ledger: 'Spending',
  date: '05/03/2025',
  amount: 10,
  name: 'Tesco',
  category: 'Groceries',
  ...fields,
});

const words = (element: Element | null, part: string) =>
  Array.from(element?.querySelectorAll(part) ?? [], (found) => found.textContent?.replace(/\s+/g, ' ').trim()).join(' ');

/** Every row of the list in a few words. */
function list(entries: readonly LedgerEntry[], order = new SessionTransactionOrder()): string[] {
  const rows = new LedgerRows(entries, { order, complete: (entry) => entry, emptyState: () => html`<p>Nothing</p>` });
  return Array.from({ length: rows.length }, (_, index) => {
    const element = sanitiseFragment(rows.markup(index)).firstElementChild!;
    if (element.matches('.totalDayAmount')) return `day ${words(element, '.merchantsContainer, .totalDayFigures > *')}`;
    if (element.matches('.totalMonthAmount')) return `month ${words(element, '.totalMonthName, .totalMonthMetricValue')}`;
    if (element.matches('p')) return element.textContent!;
    return `${rows.numberAt(index)} ${words(element, ':scope > .mainTransactionRow .editName, :scope > .mainTransactionRow .amount')}`;
  });
}

test('days stand under their sums and months over them, newest first', () => {
  const entries = [
    row(1, { date: '28/02/2025', amount: 0.1 }),
    row(2, { amount: 0.2, name: 'Pret' }),
    row(3, { ledger: 'Income', amount: 100, name: 'Acme' }),
    row(4, { ledger: 'CreditRepay', amount: 70, name: 'Amex', action: 'repayment' }),
    row(5, { ledger: 'RestEasy', amount: -5, name: 'Emergency Fund' }),
    row(6, { ledger: 'LoanRepay', amount: 30.1, name: 'Car', loanId: 1 }),
    row(7, { date: 'soon' }),
  ];
  expect(list(entries)).toEqual([
    'day 5th Mar 2025 + £100.00 - £5.00 - £30.30',
    '1 Pret - £0.20',
    '2 Acme + £100.00',
    '3 Amex - £70.00',
    '4 Rava Devi £5.00',
    '5 Car - £30.10',
    'month March + £100.00 - £30.30 - £5.00 £69.70',
    'day 28th Feb 2025 - £0.10',
    '6 Tesco - £0.10',
    'month February + £0.00 - £0.10 £0.00 - £0.10',
  ]);
  expect(list([row(1), row(2, { date: '05/03/2024' })]).filter((text) => text.startsWith('month'))).toEqual([
    'month March 2025 + £0.00 - £10.00 £0.00 - £10.00',
    'month March 2024 + £0.00 - £10.00 £0.00 - £10.00',
  ]);
  expect(list([])).toEqual(['Nothing']);
});

test('payments to one merchant on one day are one row, but only their like', () => {
  const entries = [
    row(1, { amount: 10 }),
    row(2, { name: 'Pret' }),
    row(3, { amount: 20, name: ' tesco ' }),
    row(4, { amount: 12.5, name: 'TESCO' }),
    row(5, { ledger: 'Income' }),
    row(6, { ledger: 'CreditRepay', action: 'repayment', name: 'Amex' }),
    row(7, { ledger: 'CreditRepay', action: 'cash_advance', name: 'Amex' }),
    row(8, { ledger: 'LoanRepay', name: 'Car', loanId: 1 }),
    row(9, { ledger: 'LoanRepay', name: 'Car', loanId: 1 }),
    row(10, { ledger: 'Income', name: 'Baseline', category: 'baseline' }),
    row(11, { ledger: 'Income', name: 'baseline', category: 'Baseline' }),
  ];
  expect(list(entries).slice(1, -1)).toEqual([
    '1 Tesco - £42.50',
    '2 Pret - £10.00',
    '3 Tesco + £10.00',
    '4 Amex - £10.00',
    '5 Amex + £10.00',
    '6 Car - £10.00',
    '7 Car - £10.00',
    '8 Baseline + £10.00',
    '9 Baseline + £10.00',
  ]);
});

test('rows of a day keep the order in which they were first seen, also as new objects and once they have learnt their id', () => {
  const order = new SessionTransactionOrder();
  const names = (entries: readonly LedgerEntry[]) =>
    list(entries, order)
      .slice(1, -1)
      .map((text) => text.split(' ')[1]);
  const fresh = row(undefined, { name: 'New' });
  const twins = [row(undefined, { name: 'Twin' }), row(undefined, { name: 'Last' }), row(undefined, { name: 'Twin', amount: 11 })];
  expect(names([row(3, { name: 'A' }), fresh, row(1, { name: 'B' }), ...twins.slice(0, 2)])).toEqual(['A', 'New', 'B', 'Twin', 'Last']);

  fresh.id = 9;
  order.confirmIdentity(fresh);
  const reloaded = [
    row(12, { name: 'Last' }),
    row(11, { name: 'Twin' }),
    row(1, { name: 'B, renamed' }),
    row(3, { name: 'A' }),
    row(9, { name: 'Edited' }),
  ];
  expect(names(reloaded)).toEqual(['A', 'Edited', 'B,', 'Twin', 'Last']);
});
