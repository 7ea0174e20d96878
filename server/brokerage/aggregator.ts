import type { BrokerageOption } from '#domain/brokerages';
import type { Day } from '#domain/dates';
import type { Pence } from '#domain/money';
import type { BrokerageAccount } from './portfolio';

/** What the server needs of a brokerage aggregator: a portal where the user grants reading, and then the accounts. */
export interface BrokerageAggregator {
  /** What it shows is made up. */
  readonly isForPractice?: boolean;
  brokerages(): Promise<readonly BrokerageOption[]>;
  /** Opens a portal; without a brokerage the user chooses one there. `renews` is an earlier one whose access was lost. */
  openPortal(slug: string | null, renews: string | null): Promise<{ id: string; url: string }>;
  /** Where a portal stands and, behind a granted one, what its accounts hold now. Fails when that can't be told. */
  readPortal(id: string): Promise<PortalState>;
  endAccess(portalId: string): Promise<void>;
}

export type PortalState =
  | { state: 'open' | 'declined' | 'ended' }
  | {
      state: 'granted';
      brokerage: BrokerageOption;
      accounts: readonly GrantedAccount[];
      /** All that are still there, also those that can't be read just now: others have been closed. */
      listed?: readonly string[];
    };

/** An account as the brokerage keeps it, in its own currency. The id is the same through every portal. */
export interface GrantedAccount extends Omit<BrokerageAccount, 'appliedPence'> {
  /** The history reaches back far enough to tell what was paid in, so nobody need be asked. */
  isHistoryComplete: boolean;
  /** What has happened in it, as far back as the brokerage tells. */
  activities: readonly BrokerageActivity[];
  /** Activities are told of a day after the figures have changed, so that a difference between them means nothing. */
  isLate?: boolean;
}

export interface BrokerageActivity {
  id: string;
  type: 'deposit' | 'withdrawal' | 'dividend' | 'interest' | 'fee' | 'sale';
  day: Day;
  /** By how much it changed what the holdings cost and the cash beside them. */
  pence: Pence;
  /** Where it isn't the account's. */
  currency?: string;
  /** Of the share that it came from. */
  symbol: string;
}
