import type { BrokerageOption } from '#domain/brokerages';
import type { Day } from '#domain/dates';
import type { Pence } from '#domain/money';
import type { BrokerageAccount } from './portfolio';

/** What the server needs of a brokerage aggregator: a portal where the user grants reading, and then the accounts. */
export interface BrokerageAggregator {
  brokerages(): Promise<readonly BrokerageOption[]>;
  /** Opens a portal; without a brokerage the user chooses one there. `renews` is an earlier one whose access was lost. */
  openPortal(slug: string | null, renews: string | null): Promise<{ id: string; url: string }>;
  /** Where a portal stands and, behind a granted one, what its accounts hold now. Fails when that can't be told. */
  readPortal(id: string): Promise<PortalState>;
  endAccess(portalId: string): Promise<void>;
}

export type PortalState =
  | { state: 'open' | 'declined' | 'ended' }
  | { state: 'granted'; brokerage: BrokerageOption; accounts: readonly GrantedAccount[] };

/** An account as the brokerage keeps it, in its own currency. The id is the same through every portal. */
export interface GrantedAccount extends Omit<BrokerageAccount, 'appliedPence'> {
  /** The history reaches back far enough to tell what was paid in, so nobody need be asked. */
  isHistoryComplete: boolean;
  /** What has happened in it, as far back as the brokerage tells. */
  activities: readonly BrokerageActivity[];
}

export interface BrokerageActivity {
  id: string;
  type: 'deposit' | 'withdrawal' | 'dividend' | 'interest' | 'fee' | 'sale';
  day: Day;
  /** By how much it changed what the holdings cost and the cash beside them. */
  pence: Pence;
  /** Of the share that it came from. */
  symbol: string;
}
