/*
 * Makes up the connections that the settings list during a tour: one brokerage, its connection and
 * one capital account, with the bank accounts added on request. Connection and capital account are
 * tied by the same `connectionId`.
 */
import type { TourConnections } from '#containers/financial-overview/portfolio/brokerageConnections';
import type { PortfolioSummary } from '#domain/portfolio';
import { exampleAccounts } from './bankExample';

const connectionId = 'tour-brokerage-connection';
const monthMs = 30 * 24 * 60 * 60_000;

/** What the settings list while the household is shown. */
export function exampleConnections(portfolio: PortfolioSummary | undefined, { hasBanks }: { hasBanks: boolean }): TourConnections {
  // The amount is the cost of the holdings plus the free cash, so 20000 and 1500.5 show as
  // '21500.50'. Without a portfolio it is '0.00'.
  const invested = (portfolio?.investments.totalCost ?? 0) + (portfolio?.cash.availableToTrade ?? 0);
  // When `hasBanks` is false the spread adds nothing, so `bankAccounts` is absent rather than an
  // empty list.
  return {
    ...(hasBanks && { bankAccounts: exampleAccounts() }),
    brokerages: [{ name: 'Trading 212', slug: 'TRADING212' }],
    brokerage: {
      success: true,
      limit: 5,
      reserved: 0,
      connections: [
        {
          id: connectionId,
          brokerageName: 'Trading 212',
          brokerageLogoUrl: '',
          connectedAt: new Date(Date.now() - monthMs).toISOString(),
          disabled: false,
          state: 'connected',
        },
      ],
    },
    capitalAccounts: [
      {
        accountId: 'tour-brokerage-account',
        connectionId,
        label: 'Demo Stocks & Shares ISA',
        currency: 'GBP',
        fingerprint: '',
        ready: true,
        confirmationRequired: false,
        reviewRequired: false,
        method: 'invested-cash',
        reconnectionRequired: false,
        source: 'history',
        amount: invested.toFixed(2),
        appliedAmount: invested.toFixed(2),
        reportedValue: null,
      },
    ],
  };
}
