import type { ChartOptions, ScriptableContext, TooltipItem } from 'chart.js';
import { formatCompactMoney, formatMoney } from '#core/amounts';
import { themeColour, type ThemeName } from '#core/appearance/appearance';
import { chartAxisBorder, chartAxisFitX, chartAxisFitY, chartLayoutPadding, verticalGradient } from '#core/charts/chartStyle';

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

/** A line in a colour that follows the theme. */
export const lineLook = (name: ThemeName) => {
  const colour = () => themeColour(name);
  return { borderColor: colour, borderWidth: 1.75, pointBackgroundColor: colour, pointRadius: 0, pointHoverRadius: 4, pointHitRadius: 12 };
};

export const softFill = (name: ThemeName) => ({
  fill: 'start',
  backgroundColor: (context: ScriptableContext<'line'>) => verticalGradient(context, (alpha) => themeColour(name, alpha)),
});

export const months = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];
