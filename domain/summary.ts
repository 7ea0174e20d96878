/** The server's figures for the whole of the user's money. */
export interface FinancialSummary {
  /** Money free to spend. */
  disposable: number;
  /** While true, the figures that depend on the main account are null. */
  mainConfirmationRequired: boolean;
  netWorth: number | null;
  /** Change since the end of the previous month, in per cent. */
  netWorthDelta: number | null;
  breakdown: {
    assets: number | null;
    liabilities: number;
  };
}
