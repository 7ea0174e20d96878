import type { BrokerageOption } from '#domain/brokerages';
import type { BrokerageAccount } from './portfolio';

/** What the server needs of a brokerage aggregator: a portal where the user grants reading, and then the accounts. */
export interface BrokerageAggregator {
  brokerages(): Promise<readonly BrokerageOption[]>;
  /** Opens a portal; without a brokerage the user chooses one there. */
  openPortal(slug: string | null): Promise<{ id: string; url: string }>;
  readPortal(id: string): Promise<PortalState>;
  endAccess(portalId: string): Promise<void>;
}

export interface GrantedAccount extends Omit<BrokerageAccount, 'appliedPence'> {
  /** It reaches back far enough to tell what was paid in, so nobody need be asked. */
  isHistoryComplete: boolean;
}

export type PortalState =
  | { state: 'open' | 'declined' | 'ended' }
  | { state: 'granted'; brokerage: BrokerageOption; accounts: readonly GrantedAccount[] };
