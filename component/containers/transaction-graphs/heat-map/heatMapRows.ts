import { Calendar } from '#core/constants';
import type { HeatMapReply } from '#domain/ledger/graphs';

type Meta = Partial<HeatMapReply['meta']>;

/** How the rows of the heat map are laid out: a month each, the first at the foot. */
export interface HeatMapRows {
  count: number;
  /** Years that share the map, if there are several; each has `groupSize` rows. */
  groups: string[];
  groupSize: number;
  labelOf: (row: number) => string;
}

const monthName = (month: number) => String(Calendar.MONTH_ALPHABETICAL_SHORT[month] ?? '');

export function heatMapRows({ rowLabels = [], groupLabels = [], groupSize = 0, rowCount = 0 }: Meta): HeatMapRows {
  if (groupLabels.length === 0 || groupSize <= 0) {
    const labelOf = (row: number) => rowLabels[row - 1] || (row >= 1 && row <= 12 ? monthName(row) : '');
    return { count: Math.max(1, rowCount || rowLabels.length || 12), groups: [], groupSize: 0, labelOf };
  }
  const firstOf = (row: number): string | undefined => ((row - 1) % groupSize === 0 ? groupLabels[(row - 1) / groupSize] : undefined);
  return {
    count: Math.max(1, rowCount || rowLabels.length || groupLabels.length * groupSize || 12),
    groups: groupLabels,
    groupSize,
    labelOf: (row) => (firstOf(row) ? `${monthName(1)} ${firstOf(row)}` : ''),
  };
}
