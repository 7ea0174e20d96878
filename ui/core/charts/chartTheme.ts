import type { CartesianScaleOptions, ChartOptions, Scale } from 'chart.js';
import { themeColour } from '../appearance/appearance';
import { chartTextColour } from './chartStyle';
import { showTooltip } from './floatingTooltip';
import { Chart } from './library';

type ColourMap = ReadonlyMap<string, string>;

const roles = {
  text: () => themeColour('row', 0.74),
  strongText: () => themeColour('text', 1),
  mutedText: () => themeColour('row', 0.56),
  border: () => themeColour('row', 0.12),
  grid: () => themeColour('row', 0.06),
  tooltip: () => themeColour('surface', 0.96),
};
type Role = keyof typeof roles;

let applied: Record<Role, string> | null = null;

/** Gives every chart drawn from now on the look of the theme; answers which colour took the place of which. */
export function applyChartTheme(): ColourMap {
  const { defaults } = Chart;
  const colours = Object.fromEntries(Object.entries(roles).map(([role, colour]) => [role, colour()])) as Record<Role, string>;
  const previous = applied;
  applied = colours;

  const font = (size: number, weight: number) => ({ family: 'primary', size, weight });
  Object.assign(defaults.font, font(11, 600));
  defaults.color = colours.text;
  defaults.borderColor = colours.grid;
  defaults.devicePixelRatio = window.devicePixelRatio;

  // The library types these as if no scale had lines.
  const scale = defaults.scale as unknown as CartesianScaleOptions;
  Object.assign(scale.border, { color: () => chartTextColour(themeColour('row', 0.12)), width: 1 });
  Object.assign(scale.grid, { color: colours.grid, drawTicks: false });
  Object.assign(scale.ticks, {
    color: () => chartTextColour(),
    padding: 10,
    autoSkipPadding: ({ scale: axis }: { scale: Scale }) => (axis.isHorizontal() ? 12 : 3),
    backdropColor: 'transparent',
    font: font(11, 600),
  });
  Object.assign(scale.title, { color: () => chartTextColour() });
  Object.assign(defaults.plugins.legend.labels, {
    color: colours.text,
    usePointStyle: true,
    pointStyle: 'circle',
    boxWidth: 8,
    boxHeight: 8,
    font: font(11, 600),
  });
  Object.assign(defaults.plugins.tooltip, {
    enabled: false,
    external: showTooltip,
    backgroundColor: colours.tooltip,
    borderColor: colours.border,
    borderWidth: 1,
    cornerRadius: 6,
    padding: 12,
    bodySpacing: 6,
    boxPadding: 5,
    titleColor: colours.strongText,
    bodyColor: colours.text,
    footerColor: colours.mutedText,
    titleFont: font(11, 700),
    bodyFont: font(11, 500),
    footerFont: font(10, 500),
  });

  return new Map(previous ? Object.keys(roles).map((role) => [previous[role as Role], colours[role as Role]]) : []);
}

function replaceColours(record: object | undefined, colours: ColourMap): void {
  for (const [name, value] of Object.entries(record ?? {})) {
    const next = typeof value === 'string' ? colours.get(value) : undefined;
    if (next) Object.assign(record!, { [name]: next });
  }
}

/** Colours given as functions follow by themselves; those a builder wrote out have to be exchanged. */
export function retheme(): void {
  const colours = applyChartTheme();
  for (const chart of Object.values(Chart.instances)) {
    const { scales, plugins }: ChartOptions = chart.config.options ?? {};
    for (const scale of Object.values(scales ?? {}) as Partial<CartesianScaleOptions>[]) {
      for (const part of [scale.ticks, scale.grid, scale.border]) replaceColours(part, colours);
    }
    replaceColours(plugins?.legend?.labels, colours);
    replaceColours(plugins?.tooltip, colours);
    chart.update('none');
  }
}
