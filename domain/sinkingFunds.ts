/** GET `/api/sinking-funds`: maps by fund name. */
export interface SinkingFundsReply {
  sinkingFunds: {
    GOALS: Record<string, number>;
    DEPOSITS: Record<string, number>;
    COLOUR: Record<string, string>;
    STATS: Record<string, unknown>;
    TOTAL_DEPOSITS?: number;
  };
}
