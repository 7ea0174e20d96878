import { expect, test } from 'vitest';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import type { DpaAllocation, LedgerEntry } from '#domain/ledger/entry';
import { findCorrections } from './corrections';
import { describeBalance } from './mainAccount';
import type { ReviewTransaction } from './reviewRows';

test.each<[typed: string, row: Partial<LedgerEntry>, paid: number, afterwards: string, keepsBalance?: boolean]>([
  ['30 for 36 that the opening balance holds, too', { amount: 30, card: 'Monzo', inOpening: 'twice' }, 36, '£1,030.00'],
  ['30 for 36 that counts all the same', { amount: 30, card: 'Monzo', inOpening: 'twice' }, 36, '£989.00', false],
  ['30 for 36', { amount: 30, card: 'Monzo' }, 36, '£994.00'],
  ['30 for 36 on a credit card', { amount: 30, card: 'Amex' }, 36, '£1,000.00'],
  [
    'a sofa that is paid over three months',
    { amount: 100, card: 'Monzo', dpa: { specific: 1, total: 300 } as DpaAllocation },
    300,
    '£1,000.00',
  ],
])(
  'what was typed gets its bank’s sum, and the main account what that changes: %s',
  (_typed, row, paid, afterwards, keepsBalance = true) => {
    Object.assign(UserState.CARDS, { CREDIT: ['Amex'], DEBIT: ['Monzo'] });
    Object.assign(FinancialState, { SERVER_DISPOSABLE: 1000, SERVER_MAIN_CONFIRMATION_REQUIRED: false });
    const [name, category] = ['baseline', 'baseline'];
    FinancialState.TRANSACTION.LIST = [
      { id: 1, ledger: 'Income', date: '03/10/2026', amount: 1000, name, category },
      { id: 2, ledger: 'Spending', date: '05/10/2026', name: 'Shop', category: 'Home', ...row } as LedgerEntry,
    ];
    const older = { mode: 'spending', card: 'Monzo', date: '01/10/2026', pence: 500 } as ReviewTransaction;
    expect(describeBalance([older], findCorrections([{ entryId: 2, paid }]), keepsBalance)).toContain(`afterwards: ${afterwards}`);
  },
);
