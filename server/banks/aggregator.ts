import type { Pence } from '#domain/money';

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
  /** Everything the bank shows of an account since a day, and what is on it. */
  readAccount(accountId: string, since: IsoDate): Promise<{ balance: Pence; transactions: BankTransaction[] }>;
}

/** YYYY-MM-DD */
export type IsoDate = string;

export function isoDate(time: Date | number): IsoDate {
  return new Date(time).toISOString().slice(0, 10);
}

export type Consent = { state: 'pending' | 'refused' | 'ended' } | { state: 'granted'; endsAt: Date; accounts: readonly GrantedAccount[] };

export interface GrantedAccount {
  id: string;
  name: string;
  currency: string;
}

export interface BankTransaction {
  /** The bank's own id; a payment may get another when it is booked. */
  id: string;
  status: 'pending' | 'booked';
  bookedOn: IsoDate;
  valuedOn: IsoDate;
  /** Negative for money going out. */
  amount: Pence;
  counterparty: string;
  reference: string;
}
