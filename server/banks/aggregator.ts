import { dayOf, makeDay, type Day } from '#domain/dates';
import { getZonedDateParts } from '#domain/markets/zonedTime';
import type { Pence } from '#domain/money';
import type { BankTransaction } from '#server/bankPayments/bankRecord';

/**
 * What the server needs of an open-banking aggregator: the service that asks
 * banks for a user's consent and then reads their accounts.
 */
export interface BankAggregator {
  /** Banks that can be linked from a region; null where the aggregator reaches none. */
  institutions(region: string): Promise<readonly { id: string; name: string }[] | null>;
  /** Opens a request for consent, which the user answers at `link`. */
  requestConsent(institutionId: string, user: { reference: string; region: string }): Promise<{ id: string; link: string }>;
  readConsent(id: string): Promise<Consent>;
  endConsent(id: string): Promise<void>;
  /** Whether a consent is of its own: keys may have gone, or changed for those of another service. */
  knows(consentId: string): boolean;
  /**
   * Everything the bank shows of an account since a day, by the day of booking, and what is on it. What is
   * missing counts as withdrawn, so a reading that breaks off has to fail: with a `BankReadError` when the reason is known.
   */
  readAccount(sourceId: string, since: Day, account: KnownAccount): Promise<AccountReading>;
}

/** What is known of an account since it was linked. */
export interface KnownAccount {
  institutionId: string;
  currency: string;
}

export interface AccountReading {
  /** Null where the bank doesn't tell this time. */
  balance: Pence | null;
  transactions: readonly BankTransaction[];
  /**
   * How far back the bank goes, where that is less than it was asked for. Every payment booked after this day is among
   * `transactions`, or has been withdrawn. Of this day and those before it some or all may be out of reach, which says nothing
   * about them. Left out, it is the day that was asked for. An account that shows nothing at all leaves it out, too.
   */
  since?: Day;
}

/**
 * `unasked`: the question never came as far as the bank. `limited`: it answers only so often. `ended`: the user's consent
 * holds no more.
 */
export class BankReadError extends Error {
  constructor(
    readonly reason: 'unasked' | 'limited' | 'unavailable' | 'ended',
    message: string,
    /** When it is worth trying again. */
    readonly retryAt: Date | null = null,
  ) {
    super(message);
  }
}

/** The day at a bank, which is another than the user's while they travel. */
export function bankDay(time: Date, timeZone?: string): Day {
  if (!timeZone) return dayOf(time);
  const { year, month, day } = getZonedDateParts(time, timeZone);
  return makeDay(year, month, day);
}

export type Consent =
  | { state: 'pending' | 'refused' | 'ended' }
  /** Whoever can't tell of all accounts yet is asked again. */
  | { state: 'granted'; endsAt: Date; accounts: readonly GrantedAccount[]; isIncomplete?: boolean };

export interface GrantedAccount {
  /** What the aggregator reads the account by; another consent may bring another. */
  id: string;
  /** The same at every consent, such as an IBAN. */
  number: string;
  name: string;
  currency: string;
  /** Where the bank is, by whose calendar it dates payments; the user's own while nobody says. */
  timeZone?: string;
}
