import type { Portfolio } from '#domain/portfolio';
import type { ApiReply } from '#domain/reply';
import type { BankConnection } from './userState';

/** The user's bank connections by how they stand; older replies name the connected ones `banks`. */
export interface BanksPayload extends ApiReply {
  connected?: BankConnection[];
  banks?: BankConnection[];
  pending?: BankConnection[];
  attention?: BankConnection[];
}

/** Maps by fund name. */
export interface SinkingFundsReply {
  sinkingFunds: {
    GOALS: Record<string, number>;
    DEPOSITS: Record<string, number>;
    COLOUR: Record<string, string>;
    STATS: Record<string, unknown>;
  };
}

export interface PortfolioReply {
  portfolio: Portfolio | null;
}

export interface PresetsReply {
  presets: unknown[];
}
