import { monthNames } from '#core/constants';
import { formatLongDate } from '#core/dates';
import { formatSignedMoney, html, type Markup } from '#core/markup';
import { movedMoney, nothing } from './rowData';

/** Sums of the day and the month being drawn: `_i` income, `_s` spending, `_r` the reserve's net. */
export interface ListRunningTotals {
  day_i: number;
  day_s: number;
  day_r: number;
  month_i: number;
  month_s: number;
  month_r: number;
}

/** Stands over a day's rows. */
export function daily({ day_i, day_s, day_r }: ListRunningTotals, date: string): Markup {
  return html`<div class="totalDayAmount"><div class="merchantsContainer">${formatLongDate(date)}</div><div></div><div></div><div class="totalDayFigures">${[
    day_i === 0 ? nothing : html`<span class="${day_i > 0 ? 'positive' : ''}">${netMoney(day_i)}</span>`,
    day_r === 0 ? nothing : html`<span class="restEasySummaryTotal">${netMoney(day_r)}</span>`,
    day_s > 0 ? html`<span>${movedMoney('-', day_s)}</span>` : nothing,
  ]}</div></div>`;
}

/** Closes a month; the reserve is shown, but is no part of the net. */
export function month(
  index: number,
  totals: ListRunningTotals,
  { showYear = false, year }: { showYear?: boolean; year?: number | null } = {},
): Markup {
  const { month_i, month_s, month_r } = totals;
  const net = month_i - month_s;
  const hasYear = showYear && typeof year === 'number' && Number.isFinite(year);
  return html`<div class="totalMonthAmount"><div class="totalMonthSummary"><span class="totalMonthName">${monthNames[index]}${hasYear ? ` ${year}` : ''}</span><div class="totalMonthMetrics">${[
    metric('In', netMoney(month_i), month_i < 0 ? 'neutral' : 'positive'),
    metric('Out', movedMoney('-', month_s), 'negative'),
    metric('Rava Devi', formatSignedMoney(month_r), 'reserve'),
    metric('Net', formatSignedMoney(net), net > 0 ? 'positive' : net < 0 ? 'negative' : 'neutral'),
  ]}</div></div></div>`;
}

/** An account that was overdrawn at first may make less than nothing of what came in. */
function netMoney(amount: number): string {
  return movedMoney(amount < 0 ? '-' : '+', Math.abs(amount));
}

function metric(label: string, value: string, tone: string): Markup {
  return html`<div class="totalMonthMetric totalMonthMetric${tone}"><span class="totalMonthMetricLabel">${label}</span><span class="totalMonthMetricValue">${value}</span></div>`;
}
