import type { BrokerageCandidate } from '#domain/bankRecords';
import { addDays } from '#domain/dates';
import { mentions } from '#domain/ledger/bankPayments';
import type { Pence } from '#domain/money';
import { exchangeRate } from '#server/brokerage/exchangeRates';
import type { BankRecord } from './bankRecord';
import type { Household } from './household';
import type { Suggestion } from './suggestedRow';

const TRAVELS_DAYS = 5;

/**
 * Linked brokerage accounts whose own history may hold a payment: they are named in it, or the same sum reached or left
 * them in these days. What was paid into them has left the main account already, also before they were linked.
 */
export function findBrokerages(household: Household, record: BankRecord, { isSure }: Pick<Suggestion, 'isSure'>): BrokerageCandidate[] {
  if (household.brokerages.length === 0) return [];
  const text = `${record.counterparty} ${record.reference}`;
  const named = household.brokerages.filter(({ label, brokerageName }) => mentions(text, brokerageName) || mentions(text, label));
  if (named.length > 0 || isSure) return named;
  const day = record.bookedOn;
  const moved = household.store
    .prepare(
      `SELECT account_id AS accountId, pence, currency FROM brokerage_activities
       WHERE user_id = ? AND type = ? AND day BETWEEN ? AND ?`,
    )
    .all(household.userId, record.amount < 0 ? 'deposit' : 'withdrawal', addDays(day, -TRAVELS_DAYS), addDays(day, TRAVELS_DAYS)) as {
    accountId: string;
    pence: Pence;
    currency: string;
  }[];
  return household.brokerages.filter(({ accountId }) =>
    moved.some(
      (each) =>
        each.accountId === accountId &&
        Math.round(each.pence * exchangeRate(household.store, each.currency, record.currency)) === -record.amount,
    ),
  );
}
