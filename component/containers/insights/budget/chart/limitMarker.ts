import type { Plugin } from 'chart.js';
import { formatMoney } from '#core/amounts';
import { burnColours } from './burnColours';

export const BUDGET_LIMIT = 'Budget limit';

const HEIGHT = 20;
const INSET = 8;

/** The limit's amount, in a chip on its line. */
export const previewBudgetLimitMarker: Plugin<'line'> = {
  id: 'previewBudgetLimitMarker',
  afterDatasetsDraw(chart) {
    const { ctx, chartArea } = chart;
    const index = chart.data.datasets.findIndex(({ label }) => label === BUDGET_LIMIT);
    if (!chartArea || index < 0 || !chart.isDatasetVisible(index)) return;
    const limit = (chart.data.datasets[index].data as number[]).find((value) => value > 0);
    if (limit === undefined) return;

    const text = formatMoney(limit);
    ctx.save();
    ctx.font = '600 10px primary';
    const width = Math.min(ctx.measureText(text).width + 2 * INSET, Math.max(40, chartArea.width - 2 * INSET));
    const left = chartArea.left + INSET;
    const top = Math.min(chartArea.bottom - 22, Math.max(chartArea.top + 2, chart.scales.y.getPixelForValue(limit) - HEIGHT / 2));
    ctx.beginPath();
    ctx.roundRect(left, top, width, HEIGHT, 6);
    ctx.fillStyle = burnColours.chip();
    ctx.fill();
    ctx.lineWidth = 1;
    ctx.strokeStyle = burnColours.chipBorder();
    ctx.stroke();
    ctx.fillStyle = '#ffffff';
    ctx.textAlign = 'left';
    ctx.textBaseline = 'middle';
    ctx.fillText(text, left + INSET, top + HEIGHT / 2 + 0.5);
    ctx.restore();
  },
};
