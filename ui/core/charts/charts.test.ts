import type { Chart, ChartConfiguration, Plugin } from 'chart.js';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../styles/main.css';
import { applyAppearance, themeColour } from '../appearance/appearance';
import { reducedMotion } from '../motion/motion';
import { ChartRegistry } from './chartRegistry';
import { chartAxisFitX, chartAxisFitY, chartTextColour } from './chartStyle';
import { htmlLegend } from './htmlLegend';
import type { LegendDataset } from './legendItems';
import { hoverLine, zeroLine } from './linePlugins';
import { cashFlowLineReveal, type RevealingChart } from './lineReveal';
import { renderChart } from './renderChart';

let charts: (Chart | null)[] = [];

beforeEach(() => {
  applyAppearance({ preference: 'dark', theme: 'dark' });
  document.body.innerHTML = `
    <div id="legend"><button data-legend_action="spread"></button></div>
    <div style="width: 400px; height: 200px"><canvas id="canvas"></canvas></div>`;
});
afterEach(() => {
  charts.forEach((chart) => chart?.destroy());
  charts = [];
  Object.assign(ChartRegistry, { ALLOW_ANIMATIONS: false, ANIMATION_SEQUENCE: 0 });
  vi.restoreAllMocks();
  document.body.innerHTML = '';
});

function lines(datasets: ({ data: number[]; label?: string } & LegendDataset)[], plugins?: Plugin[]): ChartConfiguration {
  return {
    type: 'line',
    data: { labels: ['a', 'b', 'c'], datasets },
    options: { maintainAspectRatio: false, plugins: { legend: { display: false } } },
    ...(plugins && { plugins }),
  };
}

async function draw(description: ChartConfiguration, existing: Chart | null = null): Promise<Chart> {
  const chart = await renderChart('canvas', existing, description);
  charts.push(chart);
  return chart!;
}

test('a chart is drawn in place while its kind and its plugins stay the same', async () => {
  const first = await draw(lines([{ data: [1, 2, 3] }], [hoverLine()]));
  expect(await draw(lines([{ data: [3, 2, 1] }], [hoverLine()]), first)).toBe(first);
  expect(first.data.datasets[0].data).toEqual([3, 2, 1]);
  expect(await draw(lines([{ data: [3, 2, 1] }]), first)).toBe(first);
  const second = await draw(lines([{ data: [1] }], [zeroLine()]), first);
  expect(second).not.toBe(first);
  expect(await draw({ ...lines([{ data: [1] }]), type: 'bar' }, second)).not.toBe(second);
  expect(await renderChart('nowhere', second, lines([]))).toBeNull();
});

test('two first drawings of one canvas give one chart with the newer data', async () => {
  const [first, second] = await Promise.all([draw(lines([{ data: [1] }])), draw(lines([{ data: [2] }]))]);
  expect(second).toBe(first);
  expect(first.data.datasets[0].data).toEqual([2]);
});

test('animations follow the registry, one chart of a batch after the other', async () => {
  const animation = (chart: Chart) => (chart.config.options as { animation: unknown }).animation;
  const wanted = { ...lines([{ data: [1] }]), options: { animation: { duration: 900 } } };
  expect(animation(await draw(wanted))).toBe(false);
  ChartRegistry.ALLOW_ANIMATIONS = true;
  const drawing = draw(wanted);
  ChartRegistry.ALLOW_ANIMATIONS = false;
  expect(animation(await drawing)).toEqual({ duration: 900, easing: 'linear' });
  ChartRegistry.ALLOW_ANIMATIONS = true;
  expect(animation(await draw(lines([{ data: [1] }])))).toEqual({ duration: 220, easing: 'linear', delay: 10 });
});

test('charts on the screen change with the theme', async () => {
  const description = lines([{ data: [1, 2, 3] }]);
  description.options!.scales = { x: { grid: { color: themeColour('row', 0.06) }, ticks: { color: 'red' } } };
  const chart = await draw(description);
  expect(chartTextColour('red')).toBe('red');
  applyAppearance({ preference: 'light', theme: 'light' });
  expect(chartTextColour('red')).toBe('#000000');
  expect(chart.config.options!.scales!.x).toMatchObject({ grid: { color: 'rgba(37, 43, 51, 0.06)' }, ticks: { color: 'red' } });
});

test('the data is revealed once for each key, and starts anew with another', async () => {
  const chart = (await draw(lines([{ data: [1, 2, 3] }], [cashFlowLineReveal(true) as Plugin]))) as RevealingChart;
  const reveal = (revealKey: number) => {
    chart.options.plugins!.cashFlowLineReveal = { animate: true, revealKey, duration: 200 };
    chart.update('none');
    return chart.$cashFlowLineRevealProgress;
  };
  expect(chart.$cashFlowLineRevealProgress).toBe(1);
  expect(reveal(0)).toBe(1);
  expect(reveal(5)).toBe(0);
  await vi.waitFor(() => expect(reveal(5)).toBeGreaterThan(0));
  expect(reveal(6)).toBe(0);
  await vi.waitFor(() => expect(chart.$cashFlowLineRevealProgress).toBe(1));
  expect(chart.$cashFlowLineRevealFrame).toBeNull();
});

test('a chart that leaves the page in the middle of it all fails no frame, and is whole when it comes back', async () => {
  const description = lines([{ data: [1, 2, 3], fill: true } as { data: number[] }], [cashFlowLineReveal(true) as Plugin]);
  description.options!.plugins!.cashFlowLineReveal = { animate: true, revealKey: 1 };
  const chart = await draw(description);
  const stage = chart.canvas.parentElement!;
  stage.remove();
  await vi.waitFor(() => expect(chart.width).toBe(0));
  // As the library does a frame after the last change of its size.
  chart.resize(300, 100);
  expect(() => chart.draw()).not.toThrow();
  document.body.append(stage);
  await vi.waitFor(() => expect([chart.width, chart.getDatasetMeta(0).data.length]).toEqual([400, 3]));
  expect(() => chart.draw()).not.toThrow();
});

test('with reduced motion a chart is there at once, and stays so when motion comes back', async () => {
  const motion = vi.spyOn(reducedMotion, 'matches', 'get').mockReturnValue(true);
  ChartRegistry.ALLOW_ANIMATIONS = true;
  const description = lines([{ data: [1, 2, 3] }], [cashFlowLineReveal(true) as Plugin]);
  description.options!.plugins!.cashFlowLineReveal = { animate: true, revealKey: 1 };
  const chart = (await draw(description)) as RevealingChart;
  expect(chart.config.options!.animation).toBe(false);
  expect(chart.$cashFlowLineRevealProgress).toBe(1);
  motion.mockReturnValue(false);
  chart.update('none');
  expect(chart.$cashFlowLineRevealProgress).toBe(1);
});

test('a tooltip longer than its chart still shows whole, in the window’s corner too', async () => {
  const stage = document.querySelector<HTMLElement>('#canvas')!.parentElement!;
  stage.style.cssText = 'position: fixed; right: 0; bottom: 0; width: 300px; height: 120px';
  const description = lines(Array.from({ length: 12 }, (_, index) => ({ data: [1, 2, 3], label: `Budget ${index}` })));
  description.options!.interaction = { mode: 'index', intersect: false };
  const chart = await draw(description);
  await userEvent.hover(chart.canvas, { position: { x: 290, y: 60 } });
  const findTooltip = () => document.querySelector<HTMLElement>('.chartTooltip:popover-open');
  await vi.waitFor(() => expect(findTooltip()).not.toBeNull());
  const tooltip = findTooltip()!;
  const { left, top, right, bottom, height } = tooltip.getBoundingClientRect();
  expect(tooltip.textContent).toContain('Budget 11: 3');
  expect(height).toBeGreaterThan(120);
  expect(Math.min(left, top, innerWidth - right, innerHeight - bottom)).toBeGreaterThanOrEqual(0);
  await userEvent.unhover(chart.canvas);
  await vi.waitFor(() => expect(tooltip.matches(':popover-open')).toBe(false));
  chart.destroy();
  expect(tooltip.isConnected).toBe(false);
});

const legend = () => document.getElementById('legend')!;
const groups = () =>
  [...legend().querySelectorAll('.legendGroupSummary')].map(
    (el) => `${el.querySelector('.legendGroupTitle')!.textContent}${el.ariaExpanded === 'true' ? ' open' : ''}`,
  );

test('a grouped legend orders years, opens the newest and switches whole groups', async () => {
  const car = { data: [1], legendGroup: '2025', label: 'Loan', legendLabel: '<b>Car</b>' };
  const years = [car, { data: [1] }, { data: [1], legendGroup: '2024' }];
  const chart = await draw(lines(years, [htmlLegend('legend')]));
  expect(groups()).toEqual(['2024', '2025 open', 'Other']);
  expect(legend().querySelector('[data-group="2025"] .customLegendLabel')!.textContent).toBe('<b>Car</b>');
  const state = () => legend().querySelector<HTMLElement>('[data-group="2025"] .legendGroupState')!;
  state().focus();
  state().click();
  expect(chart.isDatasetVisible(0)).toBe(false);
  expect(state().textContent).toBe('OFF');
  expect(document.activeElement).toBe(state());
  expect(groups()).toEqual(['2024', '2025 open', 'Other']);
  expect(legend().firstElementChild!.matches('[data-legend_action]')).toBe(true);
});

test('a legend leaves alone what the user did to it', async () => {
  const datasets = [
    { data: [1], legendGroup: '2024' },
    { data: [1], legendGroup: '2025' },
  ];
  const chart = await draw(lines(datasets, [htmlLegend('legend')]));
  legend().querySelector<HTMLElement>('[data-group="2025"] .legendGroupSummary')!.click();
  await vi.waitFor(() => expect(groups()).toEqual(['2024', '2025']));
  legend().querySelector<HTMLElement>('[data-group="2024"] .legendGroupState')!.click();
  expect(groups()).toEqual(['2024', '2025']);
  const kept = legend().querySelector<HTMLElement>('[data-legend_action]')!;
  kept.focus();
  await draw(lines([{ data: [1], label: 'Income' }], [htmlLegend('legend')]), chart);
  expect(legend().textContent).toBe('Income');
  expect(document.activeElement).toBe(kept);
});

test('a flat legend switches single lines and leaves hidden ones out', async () => {
  const datasets = [
    { data: [1], label: 'Income', legendColor: ['red'] },
    { data: [1], label: 'Limit', legendHidden: true },
  ];
  const chart = await draw(lines(datasets, [htmlLegend('legend')]));
  const button = () => legend().querySelector<HTMLElement>('.customLegendItems')!;
  expect(legend().textContent).toBe('Income');
  expect(button().style.getPropertyValue('--legend-colour')).toBe('red');
  button().click();
  expect(chart.isDatasetVisible(0)).toBe(false);
  expect([button().ariaPressed, button().classList.contains('customLegendItemsHidden')]).toEqual(['false', true]);
  await draw(
    lines(
      [
        { data: [2], label: 'Spending' },
        { data: [2], label: 'Income' },
      ],
      [htmlLegend('legend')],
    ),
    chart,
  );
  expect([0, 1].map((index) => chart.isDatasetVisible(index))).toEqual([true, false]);
});

test('the legend names bars by their fill, as they have no border', async () => {
  const datasets = [{ data: [1], backgroundColor: () => 'rgb(1, 2, 3)' }];
  await draw({ type: 'bar', data: { labels: ['a'], datasets }, plugins: [htmlLegend('legend')] } as ChartConfiguration);
  expect(legend().querySelector<HTMLElement>('.customLegendItems')!.style.getPropertyValue('--legend-colour')).toBe('rgb(1, 2, 3)');
});

test.each([
  [[10, 50], 0],
  [[-10, 50], 1],
])('a zero line on an axis from %j is drawn %i times', async ([min, max], times) => {
  const description = lines([{ data: [min, max] }], [zeroLine() as Plugin]);
  description.options!.scales = { x: { afterFit: chartAxisFitX }, y: { min, max, afterFit: chartAxisFitY } };
  const chart = await draw(description);
  expect(chart.chartArea.left).toBe(64);
  const dashes = vi.spyOn(chart.ctx, 'lineTo');
  chart.draw();
  const { left, right } = chart.chartArea;
  const across = dashes.mock.calls.filter(([x, y]) => x === right && y === chart.scales.y.getPixelForValue(0));
  expect(across).toHaveLength(times);
  expect(left).toBeLessThan(right);
});

test('a chart is drawn once, in the room that its legend leaves', async () => {
  const stage = document.querySelector<HTMLElement>('#canvas')!.parentElement!;
  const column = document.createElement('div');
  column.style.cssText = 'display: flex; flex-direction: column; width: 400px; height: 400px';
  column.append(legend(), stage);
  document.body.append(column);
  stage.style.cssText = 'flex: 1; min-height: 0; position: relative';
  const sizes: number[] = [];
  const heights: Plugin = { id: 'heights', afterUpdate: ({ height }) => void sizes.push(height) };
  const named = (count: number) => Array.from({ length: count }, (_, index) => ({ data: [1], label: `A rather long name ${index}` }));
  const chart = await draw(lines(named(1), [htmlLegend('legend'), heights]));
  await draw(lines(named(6), [htmlLegend('legend'), heights]), chart);
  expect(sizes).toHaveLength(2);
  expect(sizes[1]).toBeLessThan(sizes[0]);
  expect(chart.height).toBe(stage.clientHeight);
});
