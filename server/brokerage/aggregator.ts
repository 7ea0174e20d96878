import type { BrokerageOption } from '#domain/brokerages';
import type { Day } from '#domain/dates';
import type { Pence } from '#domain/money';
import type { BrokerageAccount } from './portfolio';

/** What the server needs of a brokerage aggregator: a portal where the user grants reading, and then the accounts. */
export interface BrokerageAggregator {
  /** What it shows is made up. */
  readonly isForPractice: boolean;
  brokerages(): Promise<readonly BrokerageOption[]>;
  /** Opens a portal; without a brokerage the user chooses one there. `renews` is an earlier one whose access was lost. */
  openPortal(slug: string | null, renews: string | null): Promise<{ id: string; url: string }>;
  /** Begins a reading of one portal or more, which asks only once for what they have in common. */
  read(): PortalReading;
  /** False when it can't, for want of keys: then that is left to the user. */
  endAccess(portalId: string): Promise<boolean>;
}

/** Tells where a portal stands and, behind a granted one, what its accounts hold now. Fails when that can't be told. */
export type PortalReading = (portalId: string) => Promise<PortalState>;

export type PortalState = { state: 'open' | 'declined' | 'ended' } | GrantedPortal;

export interface GrantedPortal {
  state: 'granted';
  brokerage: BrokerageOption;
  accounts: readonly GrantedAccount[];
  /** The ids of all accounts that are still there, also of those that can't be read just now. The others have been closed. */
  listed: readonly string[];
}

/** An account as the brokerage keeps it, in its own currency. The id is the same through every portal. */
export interface GrantedAccount extends Omit<BrokerageAccount, 'appliedPence'> {
  /** The history reaches back far enough to tell what was paid in, so nobody need be asked. */
  isHistoryComplete: boolean;
  /** What has happened in it, as far back as the brokerage tells; the latest may be missing for some days. */
  activities: readonly BrokerageActivity[];
}

export interface BrokerageActivity {
  id: string;
  /** `shares` came from another brokerage, or went there: without money, so that nobody tells what they have cost. */
  type: 'deposit' | 'withdrawal' | 'shares' | 'dividend' | 'interest' | 'fee' | 'sale';
  day: Day;
  /** By how much it changed what the holdings cost and the cash beside them. */
  pence: Pence;
  /** Where it isn't the account's. */
  currency?: string;
  /** Of the share that it came from. */
  symbol: string;
}
