import type { ActiveElement, Chart, ChartEvent, Plugin } from 'chart.js';

/** From the index that the tooltip speaks of (undefined at first) to the next; undefined for a key that leads nowhere. */
type Walk = (chart: Chart, key: string, from: number | undefined) => number | undefined;

/** Along an axis of categories, to points that are drawn. */
const alongLine: Walk = (chart, key, from) => {
  const count = chart.data.labels?.length ?? 0;
  const isDrawn = (index: number) => index >= 0 && index < count && elementsAt(chart, index).length > 0;
  const step = { ArrowLeft: -1, ArrowRight: 1, Home: 1, End: -1 }[key];
  if (!step) return undefined;
  let index = key === 'Home' ? 0 : key === 'End' || (from === undefined && step < 0) ? count - 1 : from === undefined ? 0 : from + step;
  while (index >= 0 && index < count && !isDrawn(index)) index += step;
  return isDrawn(index) ? index : from;
};

function elementsAt(chart: Chart, index: number): ActiveElement[] {
  return chart.getSortedVisibleDatasetMetas().flatMap(({ data, index: datasetIndex }) => {
    const element = data[index];
    return element && !(element as unknown as { skip?: boolean }).skip ? [{ datasetIndex, index, element }] : [];
  });
}

function point(chart: Chart, elements: ActiveElement[]): void {
  const { x = 0, y = 0 } = elements[0]?.element ?? {};
  chart.setActiveElements(elements);
  chart.tooltip?.setActiveElements(elements, { x, y });
  chart.draw();
}

/** Says what the tooltip shows: that is only for the eye. */
function speak(chart: Chart): void {
  const { title = [], body = [], afterBody = [] } = chart.tooltip ?? {};
  chart.canvas.ariaLabel = [...title, ...body.flatMap(({ lines }) => lines), ...afterBody].join('. ');
}

/** Lets the arrow keys do what the pointer does, on a canvas that takes the focus; Enter is a click. */
export function chartKeys(walk: Walk = alongLine): Plugin {
  let label = '';
  let listeners: AbortController | undefined;

  const follow = (chart: Chart, event: KeyboardEvent) => {
    const active = chart.getActiveElements();
    if ((event.key === 'Enter' || event.key === ' ') && active.length > 0) {
      chart.options.onClick?.({ native: event } as unknown as ChartEvent, active, chart);
      event.preventDefault();
      return;
    }
    const next = walk(chart, event.key, active[0]?.index);
    if (next === undefined) return;
    event.preventDefault();
    point(chart, elementsAt(chart, next));
    speak(chart);
  };
  const leave = (chart: Chart) => {
    chart.canvas.ariaLabel = label;
    point(chart, []);
  };

  return {
    id: 'chartKeys',
    afterInit(chart) {
      const { canvas } = chart;
      listeners = new AbortController();
      const { signal } = listeners;
      canvas.addEventListener('keydown', (event) => follow(chart, event), { signal });
      canvas.addEventListener('focus', () => (label = canvas.ariaLabel ?? ''), { signal });
      canvas.addEventListener('blur', () => leave(chart), { signal });
    },
    beforeDestroy: () => listeners?.abort(),
  };
}
