import type { ApiReply } from './reply';
import type { ResourceVersions } from './resources';

/** How many banks may be linked, or wait to be, at a time. */
export const bankConnectionLimit = 5;

/** One bank that the user has linked, or asked to. */
export interface BankConnection {
  connectionId: string;
  name?: string;
  /** The aggregator's institution id. */
  bank?: string;
  /** The connection's account ids. */
  id?: string[];
  status?: string;
  /** Where the user answers a pending request, and the same for any browser of this computer. */
  link?: string;
  copyLink?: string;
  /** A request to renew this lost connection waits for an answer. */
  renewalPending?: boolean;
  recovery?: BankRecovery;
  [member: string]: unknown;
}

/** Activity that was missed without access, and the account on which the user's choice is saved. */
export interface BankRecovery {
  /** "YYYY-MM-DD" */
  fromDate: string;
  accountId: string;
}

export type RecoveryChoice = 'import' | 'review' | 'ignore';

export interface BankLists {
  connected: BankConnection[];
  pending: BankConnection[];
  attention: BankConnection[];
}

/** The user's bank connections by how they stand; older replies name the connected ones `banks`. */
export interface BanksPayload extends ApiReply, Partial<BankLists> {
  banks?: BankConnection[];
}

export const connectionStatuses = ['cancelled', 'connected', 'expired', 'failed', 'missing'] as const;
export type ConnectionStatus = (typeof connectionStatuses)[number];

/** How the linking of one bank came out. */
export interface ConnectionUpdate {
  connectionId: string;
  status: ConnectionStatus;
  /** Missing when the connection is no longer listed. */
  institutionName?: string;
  resourceVersions?: ResourceVersions;
  [member: string]: unknown;
}

/** An account may have this in the place of a card: what it holds is put aside. */
export const RESERVE = 'Rava Devi';

/** An account as the review and the settings know it. */
export interface BankAccount {
  accountId: string;
  institutionId: string;
  institutionName: string;
  /** What the bank calls it, with a currency that isn’t the user’s: "Current account, EUR". */
  accountName?: string;
  /** Or `RESERVE`. */
  configuredCard: string | null;
  connectionActive: boolean;
  autoSyncEnabled: boolean;
  autoImportEnabled: boolean;
  /** Null while syncing is off. */
  nextSyncAt: string | null;
  timezone: string;
  connectionEndsAt: string | null;
  /**
   * Records by import state. `new` and `needs_review` together are as many as the review lists: two records of one payment
   * count once, and a pending payment that will be imported by itself counts as `pending`.
   */
  counts: Record<string, number>;
  /** Names the set of records that wait for the user; empty when none does. */
  reviewKey: string;
  /** `trouble` says in a sentence why it brought nothing. */
  latestSync?: { status: string; trouble?: string };
  balance: { balances: { balanceAmount: { amount: string; currency: string } }[] };
  quotas: { transactions: { lastSuccessAt: string | null } };
  /** Rules for later payments that the user has let Lumeto remember. */
  mappingCounts?: { active: number; paused: number };
}

/** How many payments wait for the user. */
export function countReview(accounts: readonly BankAccount[]): number {
  return accounts.reduce((sum, { counts }) => sum + (Number(counts.new) || 0) + (Number(counts.needs_review) || 0), 0);
}
