import { formatAmount, formatMoney } from '#core/amounts';
import { html, truncate, type Markup } from '#core/markup';
import { UserState } from '#core/state/userState';
import type { BudgetCardViewModel } from '../figures/cardModel';
import { previewBudgetPeriodSelect } from './periodTemplates';

const insight = (caption: string, value: string, hint: string, states = '', whole = value): Markup =>
  html`<div class="budgetInsightMetric${states}">
    <span class="caption">${caption}</span>
    <strong class="truncate" title="${whole}">${value}</strong>
    <span class="caption truncate" title="${hint}">${hint}</span>
  </div>`;

function budgetDoughnutInsights(card: BudgetCardViewModel): Markup {
  return html`${insight('Avg / month', card.averageLabel, card.averageHint)}
  ${insight('Top category', truncate(card.topCategoryLabel, 18), card.topCategoryHint, '', card.topCategoryLabel)}
  ${insight('Trend', card.comparisonValue, card.comparisonHint, ` is-wide is-${card.comparisonTone}`)}`;
}

/** In a year without budgets, or before the first one. */
export function noBudgets(): Markup {
  return html`<div class="empty-state">
    <h3>No budgets here yet</h3>
    <p>Press "New Budget" above and choose what you want to spend on which categories.</p>
  </div>`;
}

/** One budget of the expanded workspace. Its figures begin at nothing, to be counted up. */
export function budgetDoughnuts(card: BudgetCardViewModel, isStatic = false): Markup {
  const { name, activePeriod, categories, statusTone, statusLabel, balanceCaption, usagePercent } = card;
  const states = `is-${statusTone}${isStatic ? ' is-static' : ''}${usagePercent > 100 ? ' is-overflowing' : ''}`;
  return html`<article class="budgetDoughnuts" data-budget_card="${name}" data-docs="budgetCards">
    <header class="budgetCardHeader">
      <h3 class="heading truncate" title="${name}">${truncate(name, 18)}</h3>
      ${previewBudgetPeriodSelect(name, activePeriod)}
      <button
        class="budgetViewTransactions control button-quiet"
        type="button"
        data-budget_view_transactions="${name}"
        ${categories.length > 0 ? '' : 'disabled'}
      >
        View Transactions
      </button>
      <button class="budgetDropdownIcon button-icon" type="button" data-budget_settings_name="${name}" aria-label="Open ${name} budget settings">
        <i class="icon-settings"></i>
      </button>
    </header>
    <div class="budgetVisual ${states}" data-budget_visual="${name}">
      <span class="left caption" data-budget_visual_balance_label="${name}">${balanceCaption}</span>
      <span class="budgetVisualValue caption" data-budget_visual_percent="${name}">0%</span>
      <strong class="figure">
        <span class="currency">${UserState.CURRENCY}</span
        ><span class="budgetBalanceValue" data-budget_visual_balance="${name}">${formatAmount(0)}</span>
      </strong>
      <span class="budgetSpentOfTotal">
        Spent <b data-budget_spent="${name}" data-budget_visual_spent="${name}">${formatMoney(0)}</b>
        of <b data-budget_total="${name}" data-budget_visual_total="${name}">${formatMoney(0)}</b>
      </span>
      <span class="budgetStatusPill is-${statusTone}" data-budget_status="${name}" hidden>${statusLabel}</span>
      <div class="budgetVisualTrack" aria-hidden="true">
        <div class="budgetVisualTrackFill"></div>
        <div class="budgetVisualTrackOverflow"></div>
      </div>
    </div>
    <div class="budgetInsightGrid" data-budget_card_insights="${name}">${budgetDoughnutInsights(card)}</div>
  </article>`;
}
