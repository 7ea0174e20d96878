import { write } from '#core/elements/write';
import { ALL_BUDGETS, type BudgetInsights } from '#domain/budgets';
import type { BudgetMotion } from '../motion';
import { previewBudgetComposite } from '../templates/previewTemplates';
import { ForecastGraph } from './forecastGraph';
import { GraphMode } from './graphMode';
import { isHeroHeaderExpanded } from './heroHeader';
import { PreviewRows } from './previewRows';
import { buildPreviewSummary } from './summaryModel';

interface Shown {
  insights: BudgetInsights;
  /** What the figures cover. */
  title: string;
}

/** The budgets in short: how each stands, and how fast the selected one is spent. */
export class BudgetPreview {
  readonly rows = new PreviewRows();
  readonly #graph = new ForecastGraph();
  readonly #mode = new GraphMode();
  #selectedKey: string = ALL_BUDGETS;
  #shown: Shown | null = null;

  show(shown: Shown, motion: BudgetMotion = {}): void {
    this.#shown = shown;
    const { insights, title } = shown;
    if (!insights.budgetStats.some(({ name, onPreview }) => onPreview && name === this.#selectedKey)) this.#selectedKey = ALL_BUDGETS;
    const summary = buildPreviewSummary(insights, { title, selectedKey: this.#selectedKey, graphMode: this.#mode.of(insights) });
    write('previewBudgets', previewBudgetComposite(summary, isHeroHeaderExpanded()));
    if (summary) this.rows.show(summary.selectorItems, motion);
    void this.#graph.draw(summary?.burnInsight?.chart, motion.graph);
  }

  select(key: string | undefined): void {
    if (!key || key === this.#selectedKey) return;
    this.#selectedKey = key;
    this.showAgain({ graph: true });
  }

  /** Keeps the selection on a budget that has a new name. */
  follow(name: string, newName: string): void {
    if (this.#selectedKey === name) this.#selectedKey = newName;
  }

  toggleGraphMode(): void {
    this.#mode.toggle();
    this.showAgain({ graph: true });
  }

  showAgain(motion: BudgetMotion): void {
    if (this.#shown) this.show(this.#shown, motion);
  }

  destroy(): void {
    this.#graph.destroy();
  }
}
