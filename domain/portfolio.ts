/** One holding, in its own currency and with what it means in the portfolio's. */
export interface PortfolioHolding {
  instrument: {
    id: string;
    ticker: string;
    exchange: string;
    mic: string;
    currency: string;
    type: string;
  };
  market: 'UK' | 'US' | 'EU';
  /** Per unit, in the instrument's currency. */
  currentPrice: number;
  quantity: number;
  ppl: number;
  walletImpact: {
    currency: string;
    currentValue: number;
    unrealizedProfitLoss: number;
    costBasisUnavailable: boolean;
  };
}

/** All holdings and the cash beside them, in the user's currency. */
export interface PortfolioSummary {
  currencyCode: string;
  investments: {
    currentValue: number;
    totalCost: number;
    unrealizedProfitLoss: number;
    costBasisUnavailable: boolean;
    costBasisEstimated: boolean;
  };
  cash: { availableToTrade: number };
  accounting: { capitalConfirmationRequired: boolean };
}

export interface Portfolio {
  account: PortfolioSummary;
  asset_holdings: PortfolioHolding[];
}

/** GET `/api/portfolio`. */
export interface PortfolioReply {
  /** Null without a brokerage. */
  portfolio: Portfolio | null;
}
