import { write } from '#core/elements/write';
import { UiElement } from '#core/elements/element';
import { EventBus } from '#core/eventBus';
import { renderVirtualList, VirtualListRegistry } from '#core/lists/virtualListRegistry';
import { reducedMotion } from '#core/motion/motion';
import { FinancialState } from '#core/state/financialState';
import { clusterEmpty, loanRow } from './templates/loanTemplates';

export type LoanWorkspaceOption = 'analytics' | 'portfolio' | 'refinance' | 'loans';
export type PortfolioView = 'active' | 'archived';

interface Switch {
  animate?: boolean;
  syncToolbarContext?: boolean;
}

const titles: Record<LoanWorkspaceOption, string> = {
  analytics: 'Analytics',
  portfolio: 'Your Loans',
  refinance: 'Refinance',
  loans: 'New Loans',
};

const emptyLists: Record<PortfolioView, [title: string, text: string]> = {
  archived: ['No Archived Loans', 'Finished loans will appear here with their original analytics.'],
  active: ['No Active Loans', 'Create a facility to start modelling balances, rates, and payoff timing.'],
};

const EASING = 'cubic-bezier(0.33, 1, 0.68, 1)';

const hasLoans = () => FinancialState.LOANS.LIST.length > 0;
export const isLoanOption = (value: unknown): value is LoanWorkspaceOption => Object.hasOwn(titles, String(value));
export const isPortfolioView = (value: unknown): value is PortfolioView => value === 'active' || value === 'archived';

/** What stands beside the graph: figures, the list of loans, or one of the forms. */
export class LoanSections {
  option: LoanWorkspaceOption = 'analytics';
  portfolioView: PortfolioView = 'active';
  /** Whether loans were ever read; null before the first answer. */
  isRead: boolean | null = null;

  constructor(
    private readonly host: {
      isExpanded(): boolean;
      /** Menus and dialogs that belong to the section which is left. */
      onLeave(): void;
    },
  ) {}

  /** Without loans there is nothing but the form for the first one. */
  getResolvedLoanOption(option: LoanWorkspaceOption = this.option): LoanWorkspaceOption {
    return hasLoans() ? option : 'loans';
  }

  loanOptionsToggle(wanted: LoanWorkspaceOption, { animate = true, syncToolbarContext = true }: Switch = {}): void {
    const option = this.getResolvedLoanOption(wanted);
    const isNew = option !== this.option;
    this.host.onLeave();
    this.option = option;
    if (syncToolbarContext && this.host.isExpanded()) this.syncToolbarContext();
    this.syncLoanLayout();
    if (!animate || !isNew || !this.host.isExpanded()) return;
    // In a small window everything stands below one another.
    document.getElementById('loanExpansionPopup')?.scrollIntoView({ block: 'start' });
    this.#animateActiveLoanArea();
  }

  syncToolbarContext(): void {
    const isExpanded = this.host.isExpanded();
    EventBus.emit('ToolBar:Context', {
      mode: isExpanded ? 'loans-expanded' : 'default',
      view: isExpanded ? 'loans' : '',
      loanHasLoans: hasLoans(),
    });
  }

  syncLoanLayout(): void {
    const option = this.getResolvedLoanOption();
    const isCollapsedEmpty = !hasLoans() && !this.host.isExpanded();
    const show = (id: string, isShown: boolean) => (document.getElementById(id)!.hidden = !isShown);
    for (const content of document.querySelectorAll<HTMLElement>('.loanContent')) content.hidden = option === 'analytics';
    for (const part of document.querySelectorAll<HTMLElement>('[data-loan_inputs]')) part.hidden = part.dataset.loan_inputs !== option;
    show('loanMetrics', option === 'analytics');
    show('loanPortfolioTabs', option === 'portfolio');
    show('loanEmptyState', isCollapsedEmpty && this.isRead === true);
    show('loansUnreadNote', isCollapsedEmpty && this.isRead === false);
    document.getElementById('loanContainer')!.classList.toggle('loanEmptyStateActive', isCollapsedEmpty);
    write('loanWorkspaceTitle', titles[option]);
    if (option === 'portfolio') this.renderActiveCluster();
  }

  renderActiveCluster(): void {
    const isArchivedView = this.portfolioView === 'archived';
    const loans = FinancialState.LOANS.LIST.filter(({ isArchived }) => isArchived === isArchivedView);
    const rows = loans.map((loan, index) => loanRow(index + 1, loan).text);
    VirtualListRegistry.ROW.LOANS = rows.length > 0 ? rows : [clusterEmpty(...emptyLists[this.portfolioView]).text];
    const focused = document.activeElement?.closest<HTMLElement>('#loanListContent [data-loan_id]');
    renderVirtualList('LOANS', 'loanListScroll', 'loanListContent');
    // What had the focus was written anew, or is gone, such as a rate that was removed.
    if (focused?.isConnected === false)
      document.querySelector<HTMLElement>(`.loanMenuToggle[data-loan_id="${focused.dataset.loan_id}"]`)?.focus({ preventScroll: true });
    this.#syncLoanPortfolioTabs();
  }

  setLoanPortfolioView(tab: HTMLElement): void {
    const view = tab.dataset.loan_portfolio_tab;
    if (!isPortfolioView(view) || view === this.portfolioView) return;
    this.host.onLeave();
    this.portfolioView = view;
    this.renderActiveCluster();
    this.#animateLoanPortfolioRows();
  }

  handleLoanPortfolioTabKeydown(event: KeyboardEvent): void {
    const tabs = [...document.querySelectorAll<HTMLElement>('.loanPortfolioTab')];
    const place = tabs.indexOf(event.target as HTMLElement);
    const places: Record<string, number | undefined> = { ArrowLeft: place - 1, ArrowRight: place + 1, Home: 0, End: tabs.length - 1 };
    const next = places[event.key];
    if (place < 0 || next === undefined) return;
    event.preventDefault();
    const tab = tabs.at(next % tabs.length)!;
    this.setLoanPortfolioView(tab);
    tab.focus();
  }

  #syncLoanPortfolioTabs(): void {
    write('activeLoanCount', FinancialState.LOANS.ACTIVE.length);
    write('archivedLoanCount', FinancialState.LOANS.ARCHIVED.length);
    for (const { el } of UiElement.getClass('loanPortfolioTab')) {
      const isCurrent = el!.dataset.loan_portfolio_tab === this.portfolioView;
      el!.classList.toggle('is-active', isCurrent);
      el!.ariaSelected = String(isCurrent);
      el!.tabIndex = isCurrent ? 0 : -1;
    }
  }

  #animateLoanPortfolioRows(): void {
    if (reducedMotion.matches) return;
    for (const [index, row] of document.querySelectorAll('#loanListContent .loanClusterRow').entries())
      row.animate(
        { opacity: [0, 1], transform: ['translateY(12px)', 'none'] },
        { duration: 220, delay: index * 45, easing: EASING, fill: 'backwards' },
      );
  }

  #animateActiveLoanArea(): void {
    const area = this.option === 'analytics' ? document.getElementById('loanMetrics') : document.querySelector('.loanContent');
    if (!reducedMotion.matches) area?.animate({ opacity: [0, 1] }, { duration: 260, easing: EASING });
  }
}
