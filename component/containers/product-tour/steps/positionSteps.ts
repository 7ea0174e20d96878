import type { TourStep } from './tourStep';

export const cashflowSteps: readonly TourStep[] = [
  {
    action: 'graphTabs',
    selector: '#transactionGraphTabs',
    fallback: '.transactionGraphs',
    title: 'Graph Views',
    description: 'Four graphs look at your money from different sides. Heatmap is the quickest way to find expensive days.',
  },
  {
    action: 'cashflow',
    selector: '#cashflowGraphPanel',
    fallback: '#showCashflowBtn',
    title: 'Cashflow',
    description:
      'See what came in and what you spent, month by month. Clicking a card above the graph shows its lines alone or takes you to its month.',
  },
];

export const reserveSteps: readonly TourStep[] = [
  {
    action: 'restEasyHeader',
    selector: '.financialOverviewContainer [data-docs="restEasyReserve"]',
    fallback: '#restEasyReserve',
    title: 'Rava Devi',
    description:
      'This is what you have set aside: emergency fund, sinking funds and interest. It is kept apart from the money you can spend.',
  },
  {
    action: 'restEasyGraph',
    selector: '#restEasyGraphPanel',
    fallback: '#showRestEasyBtn',
    title: 'Rava Devi Details',
    description: 'The line shows how your reserve has grown. A red bar marks a time when money was taken out.',
  },
];

export const chartSteps: readonly TourStep[] = [
  {
    action: 'gaussian',
    selector: '#showGaussianGraph',
    fallback: '#showGaussianBtn',
    title: 'Gaussian',
    description: 'Each curve shows how your daily spending varies within a month. The narrower the curve, the steadier the month.',
  },
  {
    action: 'heatmap',
    selector: '#showDayGraph',
    fallback: '#showDayGraphBtn',
    title: 'Heatmap',
    description: 'Every square is a day, coloured by what you spent. Clicking one lists that day’s transactions.',
  },
];

export const investmentSteps: readonly TourStep[] = [
  {
    action: 'portfolio',
    selector: '#investmentHead',
    fallback: '#portfolio',
    title: 'Investment Portfolio',
    description: 'The large figure is your investments and cash together. Below it you see what you put in and what it has earned.',
    example: '£1,000 invested has grown by £80. With £20 in cash, the portfolio is worth £1,100.',
  },
  {
    action: 'investmentBar',
    selector: '#topBar',
    fallback: '#investments',
    title: 'Investment Bar',
    description: 'Your investments run along the top with price and result. The dot beside each name tells whether its market is open.',
  },
];

export const netWorthSteps: readonly TourStep[] = [
  {
    action: 'netWorth',
    selector: '.financialOverviewContainer [data-docs="netWorth"]',
    fallback: '#netWorthActual',
    title: 'Net Worth',
    description: 'This is all you own less all you owe. The percentage tells which way it is moving.',
  },
];
