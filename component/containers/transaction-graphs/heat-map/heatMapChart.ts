import type { Chart, ChartConfiguration, Plugin, Scale } from 'chart.js';
import { chartKeys } from '#core/charts/chartKeys';
import { UserState } from '#core/state/userState';
import type { HeatMapReply } from '#domain/ledger/graphs';
import { graphOptions, xAxis, yAxis, type Reveal } from '../graphOptions';
import { heatMapSelectionOverlay, yearSeparators } from './heatMapMarks';
import { heatMapReveal } from './heatMapReveal';
import { heatMapRows } from './heatMapRows';

export type Cell = HeatMapReply['matrixData'][number];

const DAYS = 31;

/** A day in every column and a month in every row, the stronger the more was spent. */
export function heatMapChart(
  cells: readonly Cell[],
  meta: Partial<HeatMapReply['meta']>,
  onDay: (day: string, event: MouseEvent) => void,
  { animateReveal = false, revealKey = 0 }: Reveal = {},
): ChartConfiguration<'matrix', Cell[]> {
  const rows = heatMapRows(meta);
  return {
    type: 'matrix',
    data: {
      datasets: [
        {
          data: [...cells],
          borderWidth: 0,
        },
      ],
    },
    options: {
      ...graphOptions,
      interaction: { mode: 'nearest', intersect: true },
      onClick: ({ native }, [element]) => {
        const day = element && cells[element.index].search;
        if (day) onDay(day, native as MouseEvent);
      },
      plugins: {
        legend: { display: false },
        tooltip: { displayColors: false, callbacks: { title: () => '', label: ({ raw }) => cellText(raw as Cell) } },
        heatMapReveal: { animateReveal, revealKey },
      },
      scales: {
        x: { ...xAxis, ...wholeNumbers(DAYS), ticks: { autoSkip: true, maxRotation: 0, padding: 4 } },
        y: {
          ...yAxis,
          // Of several years, only each first month has a label.
          ...wholeNumbers(rows.count, rows.groupSize || 1),
          reverse: false,
          // "Jan 2026" is wider than a month's name.
          ...(rows.groups.length > 0 && {
            afterFit: (axis: Scale) => void Object.assign(axis, { width: 82, paddingTop: 16, paddingBottom: 16 }),
          }),
          ticks: {
            padding: rows.groups.length > 0 ? 6 : 10,
            autoSkip: rows.groups.length === 0,
            callback: (value) => rows.labelOf(Number(value)),
          },
        },
      },
    },
    plugins: [
      heatMapReveal(rows.count),
      ...(meta.showGroupLines ? [yearSeparators(rows)] : []),
      heatMapSelectionOverlay(),
      chartKeys(toNextDay),
    ] as Plugin<'matrix'>[],
  };
}

/** Rows stand above each other from the foot on. */
const steps: Record<string, [days: number, rows: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, 1],
  ArrowDown: [0, -1],
};

function toNextDay({ data }: Chart, key: string, from: number | undefined): number | undefined {
  const cells = data.datasets[0].data as unknown as Cell[];
  const step = steps[key];
  if (!step || cells.length === 0) return undefined;
  if (from === undefined) return 0;
  const [x, y] = [cells[from].x + step[0], cells[from].y + step[1]];
  const next = cells.findIndex((cell) => cell.x === x && cell.y === y);
  return next < 0 ? from : next;
}

export function cellText({ tooltip, v }: Cell): string {
  return tooltip || `${UserState.CURRENCY}${v.toFixed(2)}`;
}

/** An axis from 1 on, each number in the middle of its own room. */
function wholeNumbers(count: number, step = 1) {
  return {
    type: 'linear' as const,
    offset: false,
    min: 0.5,
    max: count + 0.5,
    afterBuildTicks: (axis: Scale) => {
      axis.ticks = Array.from({ length: Math.ceil(count / step) }, (_value, index) => ({ value: index * step + 1 }));
    },
  };
}
