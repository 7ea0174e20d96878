import { normaliseSpendingBuckets } from '#domain/config';
import { dayOf, lastDayOfPreviousMonth } from '#domain/dates';
import { gainOn, portfolioWorth, readAccounts } from '#server/brokerage/portfolio';
import { readConfig } from '#server/config/config';
import type { ServerContext } from '#server/core/context';
import { readLoanPayments, readLoans } from '#server/planning/loans/storedLoans';
import { fundsHeld } from '#server/planning/sinkingFunds';
import { ledgerBook } from './book';
import { readCards, readFormerCredit } from './cards';
import type { LedgerData } from './engines/process';
import type { Wealth } from './engines/summary';
import { readReserve } from './reserve';
import { readSubscriptionChoices } from './subscriptionChoices';

/** What the ledger's engines work on, as the user's data stand now. */
export function readLedgerData({ store, now }: ServerContext, userId: number): LedgerData {
  return {
    book: ledgerBook(store, userId),
    cards: readCards(store, userId),
    buckets: normaliseSpendingBuckets(readConfig(store, userId).spendingBuckets),
    subscriptionChoices: readSubscriptionChoices(store, userId),
    today: dayOf(now()),
  };
}

export function readWealth({ store, now }: ServerContext, userId: number): Wealth {
  const payments = readLoanPayments(store, userId);
  const today = dayOf(now());
  return {
    book: ledgerBook(store, userId),
    cards: readCards(store, userId),
    formerCredit: readFormerCredit(store, userId),
    reserve: readReserve(store, userId),
    fundsHeld: fundsHeld(store, userId),
    loans: readLoans(store, userId).map((loan) => ({ loan, payments: payments.get(loan.id) ?? [] })),
    portfolio: portfolioWorth(readAccounts(store, userId)),
    lastMonthsGain: gainOn(store, userId, lastDayOfPreviousMonth(today)),
    today,
  };
}
