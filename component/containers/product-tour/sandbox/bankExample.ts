/*
 * Builds the bank side of the demo household: the list of connected banks, one account and four
 * payments, one for each import state used here. They share one account id and one card name, so
 * that lists, account and payments refer to each other. Times are reckoned from the moment of the
 * call, and two payments take their day and amount from the given ledger where it has a match.
 * `record` widens a short payment into the full review row.
 */
import type { BankImportState, BankReviewRow } from '#domain/bankRecords';
import type { BankAccount, BankLists } from '#domain/banks';
import { addDays, dayOf, formatIsoDay, parseDay, type Day } from '#domain/dates';
import type { LedgerEntry, LedgerKind } from '#domain/ledger/entry';

/** The household's current account, linked to its bank. No bank is asked: these few records stand for what one reports. */

const accountId = 'tour-current-account';
const institutionId = 'MONZO_MONZGB2L';
const card = 'Demo Current';
const hourMs = 60 * 60_000;

export function exampleBanks(): BankLists {
  return {
    connected: [{ name: card, bank: institutionId, connectionId: 'tour-bank-connection', id: [accountId] }],
    pending: [],
    attention: [],
  };
}

export function exampleAccounts(): BankAccount[] {
  // Offsets count from now: `hourMs` puts the next sync an hour ahead, `-hourMs / 6` puts the last
  // success ten minutes back, and `90 * 24 * hourMs` ends the connection in 90 days.
  const inMs = (ms: number) => new Date(Date.now() + ms).toISOString();
  // The counts give one to each import state, in step with the four payments of `exampleRecords`.
  // Whoever adds a payment there has to raise its count here.
  return [
    {
      accountId,
      institutionId,
      institutionName: 'Monzo',
      configuredCard: card,
      connectionActive: true,
      autoSyncEnabled: true,
      autoImportEnabled: true,
      nextSyncAt: inMs(hourMs),
      timezone: 'Europe/London',
      connectionEndsAt: inMs(90 * 24 * hourMs),
      counts: { baseline: 1, imported: 1, needs_review: 1, new: 1 },
      reviewKey: '',
      balance: { balances: [{ balanceAmount: { amount: '4870.42', currency: 'GBP' } }] },
      quotas: { transactions: { lastSuccessAt: inMs(-hourMs / 6) } },
    },
  ];
}

/** The newest first. What the household's ledger holds already is the payment that the bank reports. */
export function exampleRecords(ledger: readonly LedgerEntry[]): BankReviewRow[] {
  // Entries dated after today are passed over, as a bank cannot have reported them yet. The first
  // match in the ledger's own order wins. `today` is declared below, which works because this is
  // first called after it.
  const payment = (name: string) => ledger.find((entry) => entry.name === name && parseDay(entry.date)! <= today);
  const today = dayOf(new Date());
  const [groceries, salary] = [payment('Tesco'), payment('Harbour Studio')];
  // Spending is negated for the bank's side, so a ledger amount of 64.2 becomes -64.2, while the
  // salary stays positive. Without a match in the ledger the groceries fall on yesterday with 64.2
  // and the salary two days ago with 2910.
  const records = [
    record(1, {
      day: today,
      amount: -8.45,
      importState: 'new',
      ledger: 'Spending',
      merchant: 'Pret A Manger',
      category: 'Coffee & Snacks',
      remittance: 'Coffee and lunch',
    }),
    record(2, {
      day: parseDay(groceries?.date) ?? addDays(today, -1),
      amount: -(groceries?.amount ?? 64.2),
      importState: 'imported',
      ledger: 'Spending',
      merchant: 'Tesco',
      category: 'Groceries',
      remittance: 'Weekly groceries',
      ledgerId: groceries?.id,
    }),
    record(3, {
      day: parseDay(salary?.date) ?? addDays(today, -2),
      amount: salary?.amount ?? 2910,
      importState: 'baseline',
      ledger: 'Income',
      merchant: 'Harbour Studio',
      category: 'Salary',
      remittance: 'Salary',
    }),
    record(4, {
      day: addDays(today, -3),
      amount: 250,
      importState: 'needs_review',
      ledger: 'CreditRepay',
      merchant: 'American Express',
      category: '',
      remittance: 'Payment received - card repayment',
    }),
  ];
  // ISO dates sort as text in the order of time, so '2026-12-30' comes before '2026-12-29' here.
  // Payments of the same day keep the order in which they are written above.
  return records.sort((one, other) => other.bookingDate.localeCompare(one.bookingDate));
}

interface Payment {
  day: Day;
  /**
   * Signed as the account sees it: below zero is money going out, anything else is money coming
   * in.
   */
  amount: number;
  importState: BankImportState;
  ledger: LedgerKind;
  merchant: string;
  category: string;
  remittance: string;
  /** The ledger row that records it. */
  ledgerId?: number;
}

/**
 * The sign decides which side carries the merchant: -8.45 fills `creditorName`, 250 fills
 * `debtorName`. The number becomes the padded end of the import id, 3 giving '000000000003', so
 * ids must differ within a list and stay the same from call to call.
 */
function record(number: number, { day, amount, importState, ledger, merchant, category, remittance, ledgerId }: Payment): BankReviewRow {
  const date = formatIsoDay(day);
  // This one flag sets the card scheme name, the lower confidence of 72 and the review reason
  // together, and it allows the import just as 'new' does.
  const needsReview = importState === 'needs_review';
  return {
    bookingDate: date,
    valueDate: date,
    creditorName: amount < 0 ? merchant : '',
    debtorName: amount < 0 ? '' : merchant,
    transactionAmount: { amount: amount.toFixed(2), currency: 'GBP' },
    accountId,
    remittanceInformationUnstructured: remittance,
    ...(needsReview && { additionalDataStructured: { CardSchemeName: merchant } }),
    lumetoBankTransaction: {
      bankImportId: `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`,
      accountId,
      accountLabel: card,
      bookingStatus: 'booked',
      importState,
      canImport: importState === 'new' || needsReview,
      ledgerLink: ledgerId ? { id: ledgerId, type: ledger } : null,
      importedAt: importState === 'imported' ? `${date}T18:30:00.000Z` : null,
      importSource: importState === 'imported' ? 'automatic' : null,
      userSeenAt: null,
      brokerageCandidates: [],
      mapping: { eligible: false, expectedMatcherToken: null, when: '' },
      classification: {
        ledger,
        merchant,
        category,
        // A repayment names the card that it pays.
        card: ledger === 'CreditRepay' ? merchant : ledger === 'Income' ? '' : card,
        region: 'United Kingdom',
        confidence: needsReview ? 72 : 98,
        reviewReasons: needsReview ? ['repayment_ambiguity'] : [],
      },
    },
  };
}
