import type { Chart, ChartType, Plugin, TooltipModel } from 'chart.js';
import { swatchColour, type ColouredDataset } from './legendItems';

type Tooltip = TooltipModel<ChartType>;

interface Font {
  family: string;
  size: number;
  weight: number;
}

/** The library's options for its own tooltips, once their functions are evaluated. */
interface TooltipLook {
  backgroundColor: string;
  borderColor: string;
  borderWidth: number;
  cornerRadius: number;
  padding: number;
  bodySpacing: number;
  boxPadding: number;
  displayColors: boolean;
  titleColor: string;
  titleFont: Font;
  bodyColor: string;
  bodyFont: Font;
  footerColor: string;
  footerFont: Font;
}

const lookOf = (tooltip: Tooltip) => tooltip.options as unknown as TooltipLook;

const GAP = 14;
const GUTTER = 8;
/** A name and its figure: the figures of a tooltip stand in one column. */
const namedFigure = /^(.+: )([^:]*\d[^:]*)$/s;

function line(text: string): HTMLElement {
  const el = document.createElement('span');
  const [, name, figure] = namedFigure.exec(text) ?? [];
  el.className = 'chartTooltipLine';
  for (const piece of figure ? [name, figure] : [text]) el.appendChild(document.createElement('span')).textContent = piece;
  return el;
}

function styledLines(texts: readonly string[], color: string, { family, size, weight }: Font): HTMLElement[] {
  const lines = texts.map(line);
  for (const { style } of lines) Object.assign(style, { color, fontFamily: family, fontSize: `${size}px`, fontWeight: String(weight) });
  return lines;
}

function linesOf(tooltip: Tooltip): HTMLElement[] {
  const { chart, title, beforeBody, body, afterBody, footer, dataPoints, labelColors } = tooltip;
  const look = lookOf(tooltip);
  const plain = (texts: readonly string[]) => styledLines(texts, look.bodyColor, look.bodyFont);
  const entries = body.flatMap(({ before, lines, after }, place) => {
    const marked = plain(lines);
    if (look.displayColors && marked.length > 0) {
      const { dataset, datasetIndex } = dataPoints[place];
      const { backgroundColor, borderColor } = labelColors[place];
      // A line's points may differ from the line, a bar or a cell stands for itself.
      const line = chart.getDatasetMeta(datasetIndex).dataset?.options as ColouredDataset | undefined;
      const swatch = swatchColour(dataset as ColouredDataset, line?.borderColor, backgroundColor, borderColor);
      marked[0].classList.add('chartTooltipEntry');
      marked[0].style.setProperty('--legend-colour', swatch);
    }
    return [...plain(before), ...marked, ...plain(after)];
  });
  const notes = plain(afterBody);
  if (entries.length > 0) notes[0]?.classList.add('chartTooltipNotes');
  return [
    ...styledLines(title, look.titleColor, look.titleFont),
    ...plain(beforeBody),
    ...entries,
    ...notes,
    ...styledLines(footer, look.footerColor, look.footerFont),
  ];
}

/** A tooltip stands beside a cell, never on it. */
function cellWidth([item]: Tooltip['dataPoints']): number {
  return item && 'v' in Object(item.raw) ? Number((item.element as unknown as { width: number }).width) || 0 : 0;
}

/** Beside the point it speaks of, and always within the window. */
function place(el: HTMLElement, { canvas }: Chart, { caretX, caretY, dataPoints }: Tooltip): void {
  const { left, top } = canvas.getBoundingClientRect();
  const { offsetWidth: width, offsetHeight: height } = el;
  const point = left + caretX;
  const gap = Math.max(GAP, cellWidth(dataPoints) / 2 + GUTTER);
  const isRoomy = point + gap + width + GUTTER <= innerWidth;
  const within = (start: number, room: number) => Math.round(Math.max(GUTTER, Math.min(start, room - GUTTER)));
  const x = within(isRoomy ? point + gap : point - gap - width, innerWidth - width);
  el.style.translate = `${x}px ${within(top + caretY - height / 2, innerHeight - height)}px`;
}

const elements = new WeakMap<Chart, HTMLElement>();

function elementOf(chart: Chart): HTMLElement {
  const known = elements.get(chart);
  if (known?.isConnected) return known;
  const el = document.createElement('div');
  el.className = 'chartTooltip';
  // Lies above everything, yet goes with the panel that the chart is in.
  el.popover = 'manual';
  chart.canvas.after(el);
  elements.set(chart, el);
  return el;
}

/** Draws a tooltip into the page: on the canvas, a long one would be cut off at its edge. */
export function showTooltip({ chart, tooltip }: { chart: Chart; tooltip: Tooltip }): void {
  if (tooltip.opacity === 0 || !chart.canvas.isConnected) {
    elements.get(chart)?.hidePopover();
    return;
  }
  const el = elementOf(chart);
  const { backgroundColor, borderColor, borderWidth, cornerRadius, padding, bodySpacing, boxPadding } = lookOf(tooltip);
  Object.assign(el.style, {
    padding: `${padding}px`,
    rowGap: `${bodySpacing}px`,
    border: `${borderWidth}px solid ${borderColor}`,
    borderRadius: `${cornerRadius}px`,
    backgroundColor,
  });
  el.style.setProperty('--box-padding', `${boxPadding}px`);
  el.replaceChildren(...linesOf(tooltip));
  // One that just appears has nowhere to come from.
  el.style.transitionProperty = el.matches(':popover-open') ? '' : 'opacity';
  el.showPopover();
  place(el, chart, tooltip);
}

export const floatingTooltip: Plugin = {
  id: 'floatingTooltip',
  // Also called when the canvas leaves the page.
  resize(chart) {
    elements.get(chart)?.hidePopover();
  },
  beforeDestroy(chart) {
    elements.get(chart)?.remove();
  },
};
