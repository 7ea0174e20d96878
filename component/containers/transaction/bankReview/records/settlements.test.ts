import { expect, test } from 'vitest';
import type { BankReconciliation, BankReviewRow, BankTransactionMeta } from '#domain/bankRecords';
import { groupSettlements, representativeId } from './settlements';

type Twist = Partial<Omit<BankTransactionMeta, 'reconciliation'>> & { question?: Partial<BankReconciliation>; currency?: string };

function record(id: string, partner: string, { question, currency = 'GBP', ...meta }: Twist): BankReviewRow {
  const match = { bankImportId: partner, ledgerType: 'Spending', ledgerId: null, canSettle: true, canLink: false, amount: 5, date: '' };
  const reconciliation = { requiresAction: true, needsDateConfirmation: false, candidates: [match], ...question };
  return {
    transactionAmount: { amount: '-5.00', currency },
    lumetoBankTransaction: { bankImportId: id, accountId: 'a', importState: 'needs_review', ledgerLink: null, reconciliation, ...meta },
  } as BankReviewRow;
}

const entry = { ledgerType: 'Spending', ledgerId: 8, canSettle: false, canLink: true, amount: 5, date: '' } as const;
const shown = (twin: Twist) => {
  const owner = record('pending', 'booked', { bookingStatus: 'pending', ledgerLink: { id: 7, type: 'Spending' } });
  const rows = new Map([
    ['pending', owner],
    ['booked', record('booked', 'pending', { bookingStatus: 'booked', ...twin })],
  ]);
  return [groupSettlements(rows).length, representativeId(rows, 'booked')];
};

test('two records of one payment are one in the list, unless anything speaks against it', () => {
  expect(shown({})).toEqual([1, 'pending']);
  const doubts: Record<string, Twist> = {
    'of another account': { accountId: 'b' },
    'in another currency': { currency: 'EUR' },
    'both pending': { bookingStatus: 'pending' },
    'in the ledger by itself': { ledgerLink: { id: 9, type: 'Spending' } },
    'imported already': { importState: 'imported' },
    'with its date in doubt': { question: { needsDateConfirmation: true } },
    'that may be another entry': {
      question: { candidates: [record('', 'pending', {}).lumetoBankTransaction.reconciliation!.candidates[0], entry] },
    },
  };
  for (const [doubt, twin] of Object.entries(doubts)) expect(shown(twin), doubt).toEqual([2, 'booked']);
});
