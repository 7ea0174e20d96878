import { html, optionMarkup, type Markup } from '#core/markup';
import { DISPLAY_PERIODS, type BudgetDisplayPeriod } from '#domain/budgets';
import { periodLabels } from '../figures/displayPeriods';

export function previewBudgetPeriodSelect(key: string, period: BudgetDisplayPeriod): Markup {
  const options = DISPLAY_PERIODS.map((value) => optionMarkup({ value, label: periodLabels[value], selected: value === period }));
  return html`<custom-select class="previewBudgetPeriodSelect" value="${period}" data-budget_period="${key}" aria-label="Budget display period"
    >${options}</custom-select
  >`;
}

export interface ActionMenuItem {
  selectionKey: string;
  name: string;
  activePeriod: BudgetDisplayPeriod;
  /** Whether there is anything to show in the ledger. */
  hasCategories: boolean;
}

/** What can be done with a row of the preview: seldom something else, however its figures change. */
export function previewBudgetMenuContent({ selectionKey, name, activePeriod, hasCategories }: ActionMenuItem): Markup {
  const options = DISPLAY_PERIODS.map(
    (period) =>
      html`<button
        class="previewBudgetPeriodOption menu-item${period === activePeriod ? ' is-active' : ''}"
        type="button"
        role="menuitemradio"
        aria-checked="${period === activePeriod}"
        tabindex="-1"
        data-budget_period="${selectionKey}"
        data-budget_period_value="${period}"
      >
        ${periodLabels[period]}
      </button>`,
  );
  return html`<button class="previewBudgetMenuToggle" type="button" aria-haspopup="menu" aria-expanded="false" aria-label="Open ${name} menu">
      <i class="icon-ellipsis"></i>
    </button>
    <div class="previewBudgetMenuPanel menu" popover="manual" role="menu" aria-hidden="true" aria-label="${name} actions">
      <button
        class="previewBudgetMenuItem budgetViewTransactions menu-item"
        type="button"
        role="menuitem"
        tabindex="-1"
        data-budget_view_transactions="${selectionKey}"
        ${hasCategories ? '' : 'disabled'}
      >
        View Transactions
      </button>
      <div class="previewBudgetSubmenuItem">
        <button
          class="previewBudgetMenuItem previewBudgetPeriodMenuToggle menu-item"
          type="button"
          role="menuitem"
          tabindex="-1"
          aria-haspopup="menu"
          aria-expanded="false"
        >
          Periods
          <i class="icon-chevron-right"></i>
        </button>
        <div class="previewBudgetSubmenuPanel menu" role="menu" aria-label="Periods">${options}</div>
      </div>
    </div>`;
}
