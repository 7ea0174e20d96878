import type { ChartConfiguration, Plugin } from 'chart.js';
import { formatCompactMoney, formatMoney } from '#core/amounts';
import { Palette } from '#core/appearance/palette';
import { htmlLegend } from '#core/charts/htmlLegend';
import { standOut } from '#core/charts/standOut';
import { Calendar } from '#core/constants';
import type { DistributionReply } from '#domain/ledger/graphs';
import { graphOptions, xAxis, yAxis, type Reveal } from '../graphOptions';
import { gaussianReveal } from './gaussianReveal';

type Curve = DistributionReply['datasets'][number];

/** Among more curves than these nobody sees a corner, and bends take longest to work out. */
const MOST_BENT = 36;

const monthName = (month: number) => String(Calendar.MONTH_ALPHABETICAL_SHORT[month] ?? '');
/** An axis of money off the usual day, in whole units. */
const signed = (value: number) => `${value > 0 ? '+' : ''}${formatMoney(value).replace(/\.00$/, '')}`;

/** Long figures would run into one another, and past the window's edge. */
const tick = (value: number) => (Math.abs(value) < 10_000 ? signed(value) : `${value > 0 ? '+' : ''}${formatCompactMoney(value)}`);

/** One curve for each month, around its own usual day. Several years share the legend by groups. */
export function gaussianChart(
  curves: readonly Curve[],
  isGrouped: boolean,
  isHidden: (name: string) => boolean,
  { animateReveal = false, revealKey = 0 }: Reveal = {},
): ChartConfiguration<'line', [number, number][]> {
  const colours = Palette.CONSTANT.GRAPHS.ANALYSIS;
  const bound = curves.flatMap(({ data }) => data).reduce((most, [x]) => Math.max(most, Math.abs(x)), 0) || 1;
  return {
    type: 'line',
    data: {
      datasets: curves.map(({ month, year, data }, index) => {
        const label = isGrouped ? `${monthName(month)} ${year}` : monthName(month);
        const colour = standOut(colours[(isGrouped ? index : month - 1) % colours.length]);
        return {
          label,
          data,
          hidden: isHidden(label),
          ...(isGrouped && { legendGroup: String(year), legendLabel: monthName(month) }),
          borderColor: colour,
          borderWidth: 2,
          fill: false,
          cubicInterpolationMode: curves.length > MOST_BENT ? ('default' as const) : ('monotone' as const),
          // The line itself is as wide as its points would be.
          pointRadius: 0,
          pointBackgroundColor: colour,
          pointHoverRadius: 4,
        };
      }),
    },
    options: {
      ...graphOptions,
      interaction: { mode: 'nearest', axis: 'xy', intersect: false },
      plugins: {
        legend: { display: false },
        tooltip: {
          callbacks: { title: () => '', label: ({ dataset, parsed }) => `${dataset.label}, off its usual day: ${signed(parsed.x!)}` },
        },
        gaussianReveal: { animateReveal, revealKey },
      },
      scales: {
        x: {
          ...xAxis,
          type: 'linear',
          position: 'bottom',
          min: -bound,
          max: bound,
          ticks: { padding: 4, maxRotation: 0, includeBounds: false, callback: (value) => tick(Number(value)) },
        },
        // How dense the days lie tells nobody anything.
        y: { ...yAxis, type: 'linear', position: 'left', min: 0, ticks: { callback: () => '' } },
      },
    },
    plugins: [gaussianReveal(), htmlLegend('gaussianLegend')] as Plugin<'line'>[],
  };
}
