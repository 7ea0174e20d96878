import { expect, test } from 'vitest';
import { getPortfolioMetrics } from './portfolioMetrics';

test.each([
  ['nothing', {}, { isEmpty: true, currentInvestment: 0, roi: '0.00', costBasisUnavailable: false }],
  [
    'a profit without cost',
    { investments: { currentValue: 10, totalCost: 0, unrealizedProfitLoss: 10 } },
    { currentInvestment: 10, roi: '0.00', costBasisUnavailable: false },
  ],
  [
    'an estimated cost',
    { investments: { currentValue: 10, totalCost: 8, costBasisEstimated: true } },
    { costBasisUnavailable: true, invested: 8 },
  ],
  [
    'cash beside holdings',
    { investments: { currentValue: 10, totalCost: 8, unrealizedProfitLoss: 2 }, cash: { availableToTrade: 2.5 } },
    { currentInvestment: 12.5, free: 2.5, roi: '25.00' },
  ],
  ['cash alone', { cash: { availableToTrade: 2.5 } }, { currentInvestment: 0, free: 2.5, costBasisUnavailable: true }],
])('the figures of a portfolio with %s', (_what, summary, metrics) => {
  expect(getPortfolioMetrics(summary)).toMatchObject(metrics);
});
