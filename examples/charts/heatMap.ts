import type { ChartConfiguration, ScriptableContext } from 'chart.js';
import { themeColour } from '#core/appearance/appearance';
import { formatMoney } from '#core/amounts';
import { chartAxisBorder, chartAxisFitX, chartAxisFitY } from '#core/charts/chartStyle';
import { renderChart } from '#core/charts/renderChart';
import { chartFrame, repeatableRandom } from './chartExample';
import { months, options } from './options';

interface Day {
  x: number;
  y: number;
  v: number;
}

const largest = 240;

function spendingDays(): Day[] {
  const random = repeatableRandom(3);
  return months.flatMap((_, month) =>
    Array.from({ length: new Date(2026, month + 1, 0).getDate() }, (__, day) => ({ x: day + 1, y: month + 1, v: largest * random() ** 3 })),
  );
}

const dayOf = ({ raw }: { raw: unknown }) => raw as Day;
const colourOf = (context: ScriptableContext<'matrix'>) => themeColour('blue', 0.04 + (0.96 * (dayOf(context)?.v ?? 0)) / largest);

const description = (): ChartConfiguration<'matrix', Day[]> => ({
  type: 'matrix',
  data: {
    datasets: [
      {
        data: spendingDays(),
        backgroundColor: colourOf,
        borderWidth: 0,
        width: ({ chart }) => (chart.chartArea?.width ?? 0) / 31 - 2,
        height: ({ chart }) => (chart.chartArea?.height ?? 0) / 12 - 2,
      },
    ],
  },
  options: {
    ...options,
    interaction: { mode: 'nearest', intersect: true },
    plugins: {
      legend: { display: false },
      tooltip: {
        callbacks: {
          title: ([item]) => `${dayOf(item).x} ${months[dayOf(item).y - 1]}`,
          label: (item) => `Spending: ${formatMoney(dayOf(item).v)}`,
        },
      },
    },
    scales: {
      x: { ...dayAxis(31), afterFit: chartAxisFitX, ticks: { maxRotation: 0 } },
      y: { ...dayAxis(months.length), afterFit: chartAxisFitY, ticks: { callback: (value) => months[Number(value) - 1] } },
    },
  },
});

/** An axis of whole numbers from 1, each in the middle of its own room. */
function dayAxis(count: number) {
  return {
    type: 'linear' as const,
    offset: false,
    min: 0.5,
    max: count + 0.5,
    border: chartAxisBorder,
    grid: { display: false },
    afterBuildTicks: (axis: { ticks: { value: number }[] }) => {
      axis.ticks = Array.from({ length: count }, (_, index) => ({ value: index + 1 }));
    },
  };
}

export const heatMap = {
  markup: () => chartFrame({ id: 'heatMap', title: 'Spending by day', wide: true }),
  start: () => renderChart('heatMap', null, description()),
};
