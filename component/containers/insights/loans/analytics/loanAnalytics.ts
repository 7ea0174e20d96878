import { workspaceUncovered } from '#containers/shared-ui/workspaceUncovered';
import { ChartRegistry } from '#core/charts/chartRegistry';
import type { RevealingChart } from '#core/charts/lineReveal';
import { renderChart } from '#core/charts/renderChart';
import { write } from '#core/elements/write';
import { reducedMotion } from '#core/motion/motion';
import { FinancialState } from '#core/state/financialState';
import { LoanChartBuilder } from '../chart/loanChartBuilder';
import { buildLoanGraphMarkers } from './graphMarkers';
import { buildLoanGraphModel } from './graphModel';
import { loanGraphSummary } from './graphSummary';
import { lifecycleMessage, loanMetrics } from './metricsList';

interface RevealTiming {
  startsAt?: number;
  startsAtPerformance?: number;
}

/** Draws the graphs and figures of whichever loan the store holds. */
export class LoanAnalytics {
  #revealKey = 0;
  /** Of the reveal that the next drawing plays. */
  #reveal: RevealTiming | null = null;
  #drawing = 0;

  constructor(private readonly isExpanded: () => boolean) {}

  draw(): void {
    const { SUMMARY } = FinancialState.LOANS.METRICS;
    write('loanMetricsList', loanMetrics(FinancialState.LOANS));
    const banner = document.getElementById('loanLifecycleBanner');
    if (banner) {
      const message = lifecycleMessage(SUMMARY);
      banner.dataset.status = SUMMARY.status;
      banner.textContent = message;
      banner.classList.toggle('is-visible', message !== '');
    }
    void this.renderLoanChart();
  }

  /** The next drawing comes in from left to right. */
  requestLoanGraphReveal(timing: RevealTiming = {}): void {
    this.#revealKey++;
    this.#reveal = timing;
  }

  /** Plays the graph on show again; until then its area is blank. */
  revealNow(timing: RevealTiming = {}): void {
    // After a tour its loans are still drawn.
    if (FinancialState.LOANS.LIST.length === 0 && !ChartRegistry.LOAN) return;
    if (reducedMotion.matches) return void this.renderLoanChart();
    const chart = (this.isExpanded() ? ChartRegistry.LOAN : ChartRegistry.LOAN_PREVIEW) as RevealingChart | null;
    if (chart?.ctx) {
      if (chart.$cashFlowLineRevealFrame !== null) cancelAnimationFrame(chart.$cashFlowLineRevealFrame);
      chart.$cashFlowLineRevealFrame = null;
      chart.$cashFlowLineRevealToken++;
      chart.$cashFlowLineRevealProgress = 0;
      chart.draw();
    }
    this.requestLoanGraphReveal(timing);
    void this.renderLoanChart();
  }

  /** Both graphs follow, and the one on show plays a reveal that was asked for. Behind another tab they wait for theirs. */
  async renderLoanChart(): Promise<void> {
    const { schedule, baselineSchedule, interestRates, monthsFromStart, accum } = FinancialState.LOANS.COMPUTED;
    const model = buildLoanGraphModel(schedule, baselineSchedule, monthsFromStart);
    const markers = buildLoanGraphMarkers(model, interestRates);
    write('loanGraphSummary', loanGraphSummary(model, accum.metrics.interestSaved));
    const drawing = ++this.#drawing;
    await workspaceUncovered();
    if (drawing !== this.#drawing || !document.getElementById('loanContainer')?.checkVisibility()) return;

    const timing = reducedMotion.matches ? null : this.#reveal;
    this.#reveal = null;
    const isExpanded = this.isExpanded();
    const options = {
      revealKey: this.#revealKey,
      revealStartsAt: timing?.startsAt,
      revealStartsAtPerformance: timing?.startsAtPerformance,
    };
    const describe = (isShown: boolean, showHtmlLegend: boolean) =>
      LoanChartBuilder.line(model, markers, { ...options, animateReveal: timing !== null && isShown, showHtmlLegend });
    ChartRegistry.LOAN = await renderChart('loanGraph', ChartRegistry.LOAN, describe(isExpanded, true));
    ChartRegistry.LOAN_PREVIEW = await renderChart('loanPreviewGraph', ChartRegistry.LOAN_PREVIEW, describe(!isExpanded, false));
  }

  resize(): void {
    ChartRegistry.LOAN?.resize();
  }

  destroy(): void {
    this.#drawing++;
    ChartRegistry.LOAN?.destroy();
    ChartRegistry.LOAN_PREVIEW?.destroy();
    ChartRegistry.LOAN = ChartRegistry.LOAN_PREVIEW = null;
  }
}
