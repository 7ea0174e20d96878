import type { Chart } from 'chart.js';
import { themeColour } from '../appearance/appearance';
import { html, type Markup } from '../markup';

export interface LegendDataset {
  /** The swatch; of a list, the first colour. */
  legendColor?: string | readonly string[];
  legendHidden?: boolean;
  legendGroup?: string;
  /** Instead of the dataset's own label inside a group. */
  legendLabel?: string;
  /** False keeps its group closed when the legend chooses one to open. */
  legendDefaultOpen?: boolean;
}

declare module 'chart.js' {
  interface ControllerDatasetOptions extends LegendDataset {}
}

export interface ColouredDataset extends LegendDataset {
  borderColor?: unknown;
  backgroundColor?: unknown;
}

export interface LegendEntry {
  index: number;
  text: string;
  dataset: ColouredDataset;
}

const ungrouped = '__ungrouped__';
const invisible = ['', 'transparent', 'rgba(0,0,0,0)', 'rgba(0, 0, 0, 0)'];

/** In the order in which the chart draws its datasets. */
export function legendEntries({ data }: Pick<Chart, 'data'>): LegendEntry[] {
  const orderOf = ({ dataset }: LegendEntry) => (dataset as { order?: number }).order ?? 0;
  return data.datasets
    .map((dataset, index) => ({ index, text: dataset.label ?? '', dataset: dataset as ColouredDataset }))
    .filter(({ dataset }) => !dataset.legendHidden)
    .sort((first, second) => orderOf(first) - orderOf(second));
}

function firstVisible(colours: readonly unknown[]): string | undefined {
  const single = colours.map((colour) => (Array.isArray(colour) ? colour[0] : colour));
  return single.find((colour) => typeof colour === 'string' && !invisible.includes(colour));
}

/** The colour that stands for a dataset; the given ones are what it was drawn with, should it name none itself. */
export function swatchColour({ legendColor, borderColor, backgroundColor }: ColouredDataset, ...drawn: unknown[]): string {
  return firstVisible([legendColor, borderColor, backgroundColor, ...drawn]) ?? themeColour('text');
}

/** The same in a chart's legend. What a dataset was drawn with is looked up only where that tells. */
export function legendColour(chart: Chart, { index, dataset }: LegendEntry): string {
  const { legendColor, borderColor, backgroundColor } = dataset;
  const named = firstVisible([legendColor, borderColor, backgroundColor]);
  if (named) return named;
  const drawn = chart.getDatasetMeta(index).controller.getStyle(0, false) as { borderWidth?: number } & ColouredDataset;
  return swatchColour({}, drawn.borderWidth ? drawn.borderColor : null, drawn.backgroundColor);
}

export const ChartLegendTemplates = {
  legends: ({ text }: Pick<LegendEntry, 'text'>): Markup =>
    html`<span class="customLegendColor"></span
      ><span class="customLegendCopy"><span class="customLegendLabel">${text}</span></span>`,
};

export interface LegendGroup {
  name: string;
  title: string;
  entries: LegendEntry[];
}

/** Years by number, other names by alphabet, what has no group last. Null when nothing is grouped. */
export function legendGroups(entries: readonly LegendEntry[]): LegendGroup[] | null {
  const groups = new Map<string, LegendEntry[]>();
  for (const entry of entries) {
    const name = entry.dataset.legendGroup || ungrouped;
    groups.set(name, [...(groups.get(name) ?? []), entry]);
  }
  const names = [...groups.keys()].filter((name) => name !== ungrouped);
  if (!names.length) return null;
  const areNumbers = names.every((name) => Number.isFinite(Number(name)));
  names.sort((a, b) => (areNumbers ? Number(a) - Number(b) : a.localeCompare(b)));
  if (groups.has(ungrouped)) names.push(ungrouped);
  return names.map((name) => ({ name, title: name === ungrouped ? 'Other' : name, entries: groups.get(name)! }));
}

/** The newest group that doesn't ask to stay closed. */
export function groupToOpen(groups: readonly LegendGroup[]): string | undefined {
  const willing = groups.filter(({ entries }) => entries.some(({ dataset }) => dataset.legendDefaultOpen !== false));
  return (willing.findLast(({ name }) => name !== ungrouped) ?? willing[0])?.name;
}
