import { html, truncate, type Markup } from '#core/markup';
import type { BurnForecastInsight } from '#domain/budgets';
import type { BudgetStanding } from '../figures/cardModel';
import type { ActionMenuItem } from './periodTemplates';

/** A row of the preview: one budget, or all of them. */
export interface PreviewSelectorItem extends BudgetStanding, ActionMenuItem {
  /** "a month": the time that the balance is for, unless the view or the first row tells it. */
  per: string;
  isSelected: boolean;
}

export interface PreviewSummaryModel {
  /** What the figures cover, for those who can't see the tool bar. */
  title: string;
  narrative: string;
  spentLabel: string;
  remainingTitle: 'Remaining' | 'Over By';
  remainingLabel: string;
  selectorItems: PreviewSelectorItem[];
  burnInsight?: BurnForecastInsight;
}

export function previewBudgets(item: PreviewSelectorItem, isStatic = false): Markup {
  const { selectionKey, name, per, isSelected } = item;
  const states = `${isSelected ? ' is-selected' : ''}${isStatic ? ' is-static' : ''}`;
  return html`<div class="previewBudget previewBudgetSelector${states}" data-preview_budget_key="${selectionKey}">
    <button class="previewBudgetHeader" type="button" aria-pressed="${isSelected}">
      <span class="previewBudgetName truncate" data-per="${per}" title="${name}">${truncate(name, 22)}</span>
      <span class="previewBudgetStatus"></span>
    </button>
    <span class="previewRightBalanceValue"></span>
    <div class="previewBudgetTrack" aria-hidden="true">
      <div class="previewBudgetTrackFill is-ready"></div>
      <div class="previewBudgetTrackOverflow is-ready"></div>
    </div>
    <div class="previewBudgetActionMenu" data-preview_budget_menu="${selectionKey}"></div>
  </div>`;
}

export function previewBudgetSelectorRows(items: readonly PreviewSelectorItem[], isStatic = false): Markup {
  return html`${items.map((item) => previewBudgets(item, isStatic))}`;
}

export const detailsLabel = (isExpanded: boolean): string => `${isExpanded ? 'Collapse' : 'Expand'} budget preview details`;

const headlineOf = ({ burnInsight }: PreviewSummaryModel): string => burnInsight?.headline || 'Burn forecast unavailable';
const narrativeOf = ({ burnInsight, narrative }: PreviewSummaryModel): string => burnInsight?.narrative || narrative;

function previewBudgetHeroHeader(summary: PreviewSummaryModel, isExpanded: boolean): Markup {
  return html`<div class="previewHeroHeader">
    <button
      id="previewBudgetSummaryToggle"
      class="previewBudgetSummaryToggle"
      type="button"
      aria-expanded="${isExpanded}"
      aria-controls="previewBudgetSummaryDetails"
      aria-label="${detailsLabel(isExpanded)}"
      aria-labelledby="previewBudgetInsightHeadline previewBudgetSummaryToggle"
    >
      <span id="previewBudgetInsightHeadline" class="truncate">${headlineOf(summary)}</span>
      <i id="previewBudgetSummaryToggleIcon" class="${isExpanded ? 'icon-up' : 'icon-down'}"></i>
    </button>
    <div id="previewBudgetSummaryDetails" class="previewBudgetSummaryExpandable${isExpanded ? ' isExpanded' : ''}">
      <p id="previewBudgetInsightNarrative">${narrativeOf(summary)}</p>
    </div>
  </div>`;
}

/** The name of the mode that the toggle leads to. */
const otherGraphMode = (insight?: BurnForecastInsight): string => (insight?.graphMode === 'yearly' ? 'Month to month' : 'Yearly overview');

function previewBudgetInsightVisual({ burnInsight, spentLabel, remainingTitle, remainingLabel }: PreviewSummaryModel): Markup {
  if (!burnInsight?.chart) {
    return html`<div class="previewBudgetInsightFallback">
      <span class="caption">Forecast View</span>
      <strong class="figure">${spentLabel}</strong>
      <span class="muted">${remainingTitle}: ${remainingLabel}</span>
    </div>`;
  }
  const { graphMode, canToggleGranularity } = burnInsight;
  const other = otherGraphMode(burnInsight);
  return html`<div class="previewBudgetGraphControls">
      <div id="previewBudgetForecastLegend" class="customLegend previewBudgetForecastLegend"></div>
      <button
        id="previewBudgetGraphModeToggle"
        class="previewBudgetGraphModeToggle link"
        type="button"
        data-mode="${graphMode}"
        aria-pressed="${graphMode === 'yearly'}"
        aria-label="Switch preview budget graph to ${other}"
        ${canToggleGranularity ? '' : 'hidden disabled'}
      >
        ${other}
      </button>
    </div>
    <div class="previewBudgetForecastCanvas chart">
      <canvas id="previewBudgetForecastGraph" role="img" aria-label="Budget burn forecast graph"></canvas>
    </div>`;
}

function previewBudgetSummary(summary: PreviewSummaryModel, isExpanded: boolean): Markup {
  return html`<section id="previewBudgetSummary" class="previewBudgetSummary" aria-label="Budgets, ${summary.title}">
    <div id="previewBudgetInsightPanel" class="previewBudgetInsightPanel is-${summary.burnInsight?.state ?? 'idle'}">
      <div id="previewBudgetSelectorRail" class="previewBudgetSelectorRail">
        ${previewBudgetHeroHeader(summary, isExpanded)}
        <div id="previewBudgetSelectorRows" class="previewBudgetSelectorRows" data-docs="budgetPreviewRows"></div>
      </div>
      <div id="previewBudgetInsightGraphShell" class="previewBudgetInsightGraphShell">${previewBudgetInsightVisual(summary)}</div>
    </div>
  </section>`;
}

/** The whole preview; without a summary there is nothing on it yet. */
export function previewBudgetComposite(summary: PreviewSummaryModel | null, isExpanded: boolean): Markup {
  if (summary) return html`<div class="previewBudgetPanel">${previewBudgetSummary(summary, isExpanded)}</div>`;
  return html`<div class="previewBudgetPanel previewBudgetPanelEmpty empty-state">
    <h3>No budgets pinned to preview</h3>
    <p>Create a budget, or open the expanded budget workspace and enable "Keep On Preview" on those you want surfaced here.</p>
    <button id="previewBudgetCreateFirst" class="previewBudgetCreateFirst control" type="button">
      <i class="icon-plus"></i>
      Create Budget
    </button>
  </div>`;
}
