/*
 * Turns a monthly report into markup and keeps no state of its own. reportPage puts a dashboard on
 * top, with the score and its bars from the scores module and a few figures picked out of the
 * sections by id and label, and then tells each section as a collapsible step. Both halves share
 * the same stat box, so formatFigure and toneOf decide how a figure looks unless the caller fixes
 * its tone.
 */
import { formatAmount, formatMoney } from '#core/amounts';
import { html, type Markup } from '#core/markup';
import type { MonthlyReport, ReportFigure, ReportMetric, ReportPoint, ReportSection, ReportTone } from '#domain/monthlyReport';
import { isScored, monthlyScoreOf, normaliseTone, scoreRowsOf, type ShownScoreRow } from './scores';

/** "£1,320.00 Across 5 budgets": the first letter, wherever it stands. */
const capitalise = (text = '') => text.replace(/\p{L}/u, (letter) => letter.toUpperCase());

/**
 * Currency and percent turn anything that is not a number into 0, so null reads as zero money; any
 * other format prints the value as it is, and null as nothing.
 */
function formatFigure({ value, format }: Pick<ReportFigure, 'value' | 'format'>): string {
  if (format === 'currency') return formatMoney(Number(value) || 0);
  if (format === 'percent') return `${formatAmount(Number(value) || 0)}%`;
  return String(value ?? '');
}

/**
 * A negative value makes a neutral figure bad, and an unknown tone counts as neutral: -5 without a
 * tone is bad, while -5 marked quiet stays quiet.
 */
function toneOf({ tone, value }: ReportFigure): ReportTone {
  const own = normaliseTone(tone);
  return own === 'neutral' && Number(value) < 0 ? 'bad' : own;
}

function stat(label: string, figure: string, context: string, tone: ReportTone): Markup {
  return html`<div class="monthlyReportStat" data-tone="${tone}">
    <p class="caption">${label}</p>
    <p class="monthlyReportFigure">${figure}</p>
    <p class="caption">${capitalise(context)}</p>
  </div>`;
}

/**
 * Metrics and points keep their explanation under different names; with both optional here,
 * snapshot can try one after the other.
 */
type Found = (ReportMetric | ReportPoint) & { context?: string; text?: string };

/** The first of these figures that a section has. */
function find(sections: readonly ReportSection[], id: string, kind: 'metrics' | 'points', labels: readonly string[]): Found | undefined {
  const figures: readonly Found[] = sections.find((section) => section.id === id)?.[kind] ?? [];
  // The order of the labels decides, not that of the figures: with 'Left in budgets' and
  // 'Remaining' both present, the first wins even if it stands later in the section.
  return labels.map((wanted) => figures.find(({ label }) => label === wanted)).find(Boolean);
}

function snapshot(sections: readonly ReportSection[]): Markup[] {
  const cash = find(sections, 'cashflow', 'metrics', ['Paid from cash', 'Cash impact', 'Cash spending']);
  const budget = find(sections, 'budget', 'metrics', ['Left in budgets', 'Remaining']);
  const change = find(sections, 'debt-reserve', 'points', ['Credit card balance change', 'Card balance change', 'Net credit movement']);
  const onCards = find(sections, 'debt-reserve', 'metrics', ['Credit card spending', 'Card spending', 'Credit spend']);
  // The third entry overrides toneOf. Cash paid and card spending stay neutral even below zero,
  // while a balance change is judged by its own tone and sign.
  const shown: [string, Found | undefined, ReportTone?][] = [
    ['Paid from cash', cash, 'neutral'],
    ['Budget left', budget],
    ['Credit card movement', change ?? onCards, change ? undefined : 'neutral'],
  ];
  return shown.flatMap(([label, figure, tone]) =>
    figure ? stat(label, formatFigure(figure), figure.context || figure.text || figure.label, tone ?? toneOf(figure)) : [],
  );
}

function scoreBar({ value, label, title, body }: ShownScoreRow): Markup {
  const description = [title, body, `Score contribution: ${value}/100.`].filter(Boolean).join(' ');
  // The colour splits at 50 whatever tone the row carries: 49 is bad, 50 is good.
  return html`<div class="monthlyReportBar" data-tone="${value < 50 ? 'bad' : 'good'}" data-tooltip-position="left" data-tooltip-title="${label}" data-tooltip-eyebrow="${value}/100" data-tooltip-description="${description}">
    <span class="truncate">${label}</span>
    <span class="monthlyReportTrack"><span style="width: ${value}%"></span></span>
    <span>${value}</span>
  </div>`;
}

function dashboard(report: MonthlyReport): Markup {
  const { sections } = report;
  const score = monthlyScoreOf(report);
  const result = find(sections, 'cashflow', 'metrics', ['Money in minus spending', 'Net after tracked commitments']);
  const rows = scoreRowsOf(report);
  const figures = snapshot(sections);
  // The dash replaces the 0 that monthlyScoreOf gives a month without data, which would read as a
  // real result. The month result is good from zero up, whatever tone the report gave it.
  return html`<section class="monthlyReportDashboard monthlyReportColumns" data-tone="${score.tone}">
      <div>
        <p class="caption">Overall score</p>
        <p class="monthlyReportScore">${isScored(report) ? html`${score.value}<span class="muted">/100</span>` : html`<span class="muted">—</span>`}</p>
        <p>${score.label}</p>
        ${result ? stat('Month result', formatFigure(result), result.context || 'money in minus spending', Number(result.value) >= 0 ? 'good' : 'bad') : ''}
      </div>
      ${
        rows.length > 0
          ? html`<div class="monthlyReportBreakdown"><h3>Score breakdown</h3><p class="caption">How each area contributed to the score.</p>${rows.map(scoreBar)}</div>`
          : ''
      }
    </section>
    ${figures.length > 0 ? html`<section class="monthlyReportSnapshot monthlyReportColumns">${figures}</section>` : ''}`;
}

function metric(figure: ReportMetric): Markup {
  return stat(figure.label, formatFigure(figure), figure.context, toneOf(figure));
}

function point(figure: ReportPoint): Markup {
  // Only a real number is shown. A null in currency format would otherwise come out of
  // formatFigure as zero money.
  const value = typeof figure.value === 'number' ? formatFigure(figure) : '';
  return html`<div class="monthlyReportPoint" data-tone="${toneOf(figure)}">
    <p>${figure.label}</p><p class="muted">${capitalise(figure.text)}</p><p class="monthlyReportFigure">${value}</p>
  </div>`;
}

function step({ id, eyebrow, title, body, tone, metrics = [], points = [] }: ReportSection, index: number): Markup {
  const named = <Figure extends ReportFigure>(figures: readonly Figure[]) => figures.filter(({ label }) => label);
  const [keyFigures, told] = [named(metrics), named(points)];
  // redrawInPlace matches steps by data-step, so ids have to be unique within a report. Only the
  // first step starts open.
  return html`<details class="monthlyReportStep" data-step="${id}" data-tone="${normaliseTone(tone)}" ${index === 0 ? 'open' : ''}>
    <summary class="monthlyReportColumns">
      <span class="muted"><span>${index + 1}</span>${eyebrow}</span>
      <span>${title}<i class="icon-down"></i></span>
    </summary>
    <div class="monthlyReportColumns">
      <div class="monthlyReportTold"><p>${capitalise(body)}</p>${told.map(point)}</div>
      ${keyFigures.length > 0 ? html`<p class="caption monthlyReportKey">Key figures</p><div class="monthlyReportMetrics">${keyFigures.map(metric)}</div>` : ''}
    </div>
  </details>`;
}

/** A month at a glance, then what happened in it, step by step. */
export function reportPage(report: MonthlyReport): Markup {
  const { headline, opening } = report.summary ?? {};
  return html`${dashboard(report)}
    <section class="monthlyReportStory">
      <h3>${headline || 'Monthly report'}</h3>
      ${opening ? html`<p class="muted">${opening}</p>` : ''}
      ${report.sections.map(step)}
    </section>`;
}
