import { expect, test } from 'vitest';
import type { LedgerEntry } from '#domain/ledger/entry';
import { bindBook } from '../book';
import { cardBalances } from './cards';

const row = (fields: Partial<LedgerEntry>) => (date: string, amount: number) =>
  ({ name: 'Amex', category: '', card: 'Amex', date, amount, inOpening: 'holds', ...fields }) as LedgerEntry;
const bought = row({ ledger: 'Spending' });
const refunded = row({ ledger: 'Income' });
const paid = row({ ledger: 'CreditRepay', action: 'repayment' });
const balance = row({ ledger: 'CreditRepay', action: 'cash_advance', category: 'baseline', id: 5, inOpening: undefined });
const now = (entry: LedgerEntry): LedgerEntry => ({ ...entry, date: '28/12/2026', inOpening: undefined });

test.each<[string, LedgerEntry[], number]>([
  ['bills alone had paid what the ledger never had', [paid('05/10/2026', 212), paid('05/11/2026', 212), now(bought('', 80))], 80],
  ['what was bought after the last of them is owed', [paid('05/11/2026', 212), bought('01/12/2026', 100)], 100],
  [
    'what came back after its bill is in the user’s favour',
    [bought('05/11/2026', 200), paid('18/11/2026', 200), refunded('18/11/2026', 200)],
    -200,
  ],
  ['a bill may be paid before its last purchase is booked', [paid('30/11/2026', 100), bought('01/12/2026', 100)], 0],
  [
    'what somebody has read off their bank holds, whatever files tell of before, and new purchases come on top',
    [
      ...[paid('05/11/2026', 212), bought('01/12/2026', 100), balance('28/12/2026', 340), balance('20/12/2026', 999)],
      ...[{ ...now(bought('', 30)), id: 4 }, now(bought('', 7))],
    ],
    347,
  ],
  ['none of them paid for what is bought since', [paid('28/12/2026', 200), now(bought('', 100))], 100],
  ['a bill of today counts whole', [bought('01/12/2026', 100), now(paid('', 150))], -50],
])('of last year’s payments with a card: %s', (_what, rows, owed) => {
  expect(cardBalances(bindBook(rows), { CREDIT: ['Amex'], DEBIT: [] })).toMatchObject([{ rawAmount: owed }]);
});
