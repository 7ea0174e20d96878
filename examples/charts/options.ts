import type { ChartOptions, TooltipItem } from 'chart.js';
import { formatCompactMoney, formatMoney } from '#core/amounts';
import { chartAxisBorder, chartAxisFitX, chartAxisFitY, chartLayoutPadding } from '#core/charts/chartStyle';

const noGrid = { display: false };

/** What the workspace's own charts have in common. */
export const options = {
  maintainAspectRatio: false,
  animation: { duration: 0 },
  interaction: { mode: 'index', intersect: false },
  layout: { ...chartLayoutPadding },
  plugins: {
    legend: { display: false },
    tooltip: { callbacks: { label: ({ dataset, parsed }: TooltipItem<'line'>) => `${dataset.label}: ${formatMoney(parsed.y)}` } },
  },
  scales: {
    x: { afterFit: chartAxisFitX, border: chartAxisBorder, grid: noGrid, ticks: { maxRotation: 0, padding: 4 } },
    y: {
      afterFit: chartAxisFitY,
      border: chartAxisBorder,
      ticks: { maxTicksLimit: 6, callback: (value: number | string) => formatCompactMoney(Number(value)) },
    },
  },
} satisfies ChartOptions<'line'>;

export const months = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];
