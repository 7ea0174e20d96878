import { expect, test } from 'vitest';
import type { BankReviewRow } from '#domain/bankRecords';
import type { ReviewLoans } from './loans';
import { ReviewChoices } from './reviewChoices';

test('what was overpaid on the proposed loan isn’t taken for an overpayment on another one', () => {
  const loans = { proposal: () => ({ loanId: 1, overpaymentAmount: 50 }), offered: () => [{ id: 1 }, { id: 2 }] } as unknown as ReviewLoans;
  const row = {
    creditorName: 'LENDER',
    bookingDate: '2026-12-30',
    transactionAmount: { amount: '-250.00', currency: 'GBP' },
    lumetoBankTransaction: {
      bankImportId: 'r1',
      ledgerLink: null,
      classification: { ledger: 'LoanRepay', merchant: 'Car loan' },
      mapping: { eligible: true, expectedMatcherToken: 't' },
    },
  } as unknown as BankReviewRow;
  const choices = new ReviewChoices(loans, () => null);
  choices.open(row);
  expect(choices.valuesOf(row)).toMatchObject({ loan: '1', overpayment: '50' });
  choices.set(row, 'loan', '2');
  expect(choices.valuesOf(row)).toMatchObject({ loan: '2', overpayment: '0' });
});
