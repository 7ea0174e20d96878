import { EventBus } from '#core/eventBus';
import { reducedMotion } from '#core/motion/motion';
import { showFilterState } from './filterControls';

interface ToolBarContext {
  mode?: string;
  /** The expanded workspace. */
  view?: string;
  loanHasLoans?: boolean;
}

declare module '#core/eventBus' {
  interface Topics {
    'ToolBar:Context': ToolBarContext | undefined;
    'Loans:ToolbarAction': { action: string; portfolioView?: string };
    'Budget:CloseNewBudgetDropdown': void;
  }
}

const ENTRY_MS = 320;
const STAGGER_MS = 65;

const collapseTooltips: Record<string, Record<string, string>> = {
  budget: { title: 'Collapse Budget', eyebrow: 'Budgets', shortcut: 'mod+Shift+B' },
  loans: { title: 'Collapse Loans', eyebrow: 'Loans', shortcut: 'mod+Shift+L' },
};

/** Trades the ledger's controls for those of a workspace that is expanded. */
export class ContextModes {
  #mode = 'default';
  #entry: Animation[] = [];

  setToolbarContext({ mode = 'default', view = '', loanHasLoans = true }: ToolBarContext = {}): void {
    const isNew = mode !== this.#mode;
    this.#mode = mode;
    const toolBar = document.getElementById('toolBarContainer');
    const collapse = document.getElementById('toolbarCollapseFiscal');
    if (!toolBar || !collapse) return;

    toolBar.dataset.toolbar_mode = mode;
    collapse.dataset.toolbar_view = view;
    for (const part of ['title', 'eyebrow', 'shortcut']) {
      const text = collapseTooltips[view]?.[part];
      if (text) collapse.setAttribute(`data-tooltip-${part}`, text);
      else collapse.removeAttribute(`data-tooltip-${part}`);
    }
    for (const button of toolBar.querySelectorAll<HTMLButtonElement>('.toolbarLoanAction')) {
      button.disabled = button.dataset.loan_requires_existing === 'true' && !loanHasLoans;
    }
    if (mode !== 'budget-expanded') EventBus.emit('Budget:CloseNewBudgetDropdown');
    showFilterState();
    if (isNew) this.#animateToolbarModeItems(toolBar);
  }

  #animateToolbarModeItems(toolBar: HTMLElement): void {
    for (const animation of this.#entry) animation.cancel();
    if (reducedMotion.matches) return;
    const items = toolBar.querySelectorAll<HTMLElement>(
      '#toolBarContextActions button, .toolbarGroup > .toolbarControl:not(#toolBarContextActions)',
    );
    const shown = [...items].filter((item) => !item.matches(':disabled') && item.checkVisibility({ visibilityProperty: true }));
    const rise = { opacity: [0, 1], transform: ['translateY(7px)', 'none'] };
    const timing = { duration: ENTRY_MS, easing: 'cubic-bezier(0.16, 1, 0.3, 1)', fill: 'backwards' } as const;
    this.#entry = shown.map((item, index) => item.animate(rise, { ...timing, delay: index * STAGGER_MS }));
  }
}

export function requestCollapse(): void {
  const view = document.getElementById('toolbarCollapseFiscal')?.dataset.toolbar_view;
  if (view === 'budget') EventBus.emit('Budget:CollapseRequested');
  if (view === 'loans') EventBus.emit('Loans:CollapseRequested');
}
