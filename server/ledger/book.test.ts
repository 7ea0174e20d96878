import { expect, test } from 'vitest';
import { BASELINE, type LedgerEntry } from '#domain/ledger/entry';
import { openTestApp } from '#server/testing/testApp';
import { bindBook, firstWholeMonth, ledgerBook, rowsOf } from './book';
import { addEntry } from './entries';

test('a book follows every change of its ledger, and forgets what was undone', () => {
  const { context, addUser } = openTestApp();
  const { store } = context;
  const user = addUser();
  const names = (): string[] => rowsOf(ledgerBook(store, user.id)).map((row) => `${row.date} ${row.name}`);
  const add = (name: string, day: number): number => addEntry(store, user.id, { ledger: 'Spending', day, pence: 100, name });

  const first = add('First', 20250131);
  add('Second', 20250131);
  add('Later', 20250201);
  expect(names()).toEqual(['01/02/2025 Later', '31/01/2025 First', '31/01/2025 Second']);

  const undone = store.transaction(() => {
    add('Never', 20250131);
    expect(names()).toContain('31/01/2025 Never');
    throw new Error('undone');
  });
  expect(undone).toThrow('undone');
  expect(names()).toHaveLength(3);

  store.prepare('UPDATE ledger_entries SET day = 20250301 WHERE id = ?').run(first);
  expect(names()).toEqual(['01/03/2025 First', '01/02/2025 Later', '31/01/2025 Second']);
  store.prepare('DELETE FROM users WHERE id = ?').run(user.id);
  expect(names()).toEqual([]);
});

test.each([
  ['28th', ['01/03/2026', '03/02/2026', '28/01/2026'], 2026 * 12 + 1],
  ['1st', ['02/02/2026', '31/01/2026', '01/01/2026'], 2026 * 12],
  ['last day of a year', ['31/12/2025'], 2026 * 12],
  ['3rd, in a file', ['02/02/2026', '03/01/2026'], 2026 * 12],
])('a ledger that begins on the %s knows its first whole month', (_day, dates, month) => {
  const rows = dates.map((date): LedgerEntry => ({ ledger: 'Spending', name: 'x', date, amount: 1, category: '' }));
  expect(firstWholeMonth(bindBook(rows))).toBe(month);
  const older = { ...rows[0], date: '15/10/2025', dpa: { start: '15/10/2025', total: 3, specific: 1 } } as LedgerEntry;
  expect(firstWholeMonth(bindBook([...rows, older])), 'with a purchase that was being paid off before').toBe(month);
});

test('whoever signs up on the 2nd begins there, whatever a credit card’s file tells of earlier months', () => {
  const opening: LedgerEntry = { ledger: 'Income', name: BASELINE, category: BASELINE, date: '02/01/2026', amount: 1 };
  const bill: LedgerEntry = { ledger: 'CreditRepay', name: 'Amex', card: 'Amex', category: '', date: '14/12/2025', amount: 1 };
  const bought: LedgerEntry = { ...bill, ledger: 'Spending', name: 'x', date: '01/12/2025' };
  expect(firstWholeMonth(bindBook([opening, bill, bought]))).toBe(2026 * 12 + 1);
});
