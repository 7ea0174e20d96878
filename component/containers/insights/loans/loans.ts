import '#containers/shared-ui/date/customDate';
import '#containers/shared-ui/select/customSelect';
import { HalfTyped } from '#containers/shared-ui/unfinished/halfTyped';
import { bringLedgerIntoView } from '#containers/transaction-graphs/ledgerInView';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { sendByEnter } from '#core/elements/lineOfText';
import { UiEvents } from '#core/elements/uiEvents';
import { whileBusy } from '#core/elements/whileBusy';
import { EventBus } from '#core/eventBus';
import { LumetoService } from '#core/service/lumetoService';
import { Retry } from '#core/service/retry';
import { isTourActive } from '#core/service/tourGate';
import { FinancialState } from '#core/state/financialState';
import { leaveAtEscape } from '../expandedLayer';
import { ExpandedWorkspace } from '../expandedWorkspace';
import { RowMenu } from '../rowMenu';
import { LoanAnalytics } from './analytics/loanAnalytics';
import { showLoanWarning } from './changeLoans';
import { LoanDeleteDialog } from './deleteDialog';
import { toggleLoanDropdown, toggleMetricDetails } from './details';
import { NewLoanForm } from './forms/newLoanForm';
import { RefinanceForm } from './forms/refinanceForm';
import { isLoanOption, isPortfolioView, LoanSections, type LoanWorkspaceOption, type PortfolioView } from './loanSections';
import { populateSelectionElements, selectorIds } from './loanSelectors';
import { findLoan, LoanStore, normaliseLoanId, type LoanSelection } from './loanStore';
import { RateRemoval } from './rateRemoval';

interface LoanWorkspaceSnapshot {
  option: LoanWorkspaceOption;
  portfolioView: PortfolioView;
  /** The loan on show. */
  selected: LoanSelection;
}

declare module '#core/eventBus' {
  interface Topics {
    /** Takes down in the snapshot where the loans stand. */
    'Loans:ProductTourCapture': { loans?: LoanWorkspaceSnapshot };
    'Loans:ProductTourRestore': LoanWorkspaceSnapshot | undefined;
  }
}

/** Loans: what is owed, how it goes on, and what paying more is good for. */
export class Loans extends Container {
  static override readonly containerId = 'Loans';

  readonly #service = new LumetoService();
  readonly #store = new LoanStore(this.#service);
  readonly #analytics = new LoanAnalytics(() => this.#workspace.isExpanded);
  readonly #menu = new RowMenu();
  readonly #deleteDialog = new LoanDeleteDialog(this.#service, () => {
    // The row that had the focus is gone.
    document.getElementById('loanExpansionPopup')?.focus({ preventScroll: true });
    return this.#showAnew(null);
  });
  readonly #newLoan = new NewLoanForm(this.#service, (id) => this.#showAnew(normaliseLoanId(id)));
  readonly #refinance = new RefinanceForm(this.#service, (id) => this.setupLoans(id));
  readonly #rates = new RateRemoval(this.#service, this.#deleteDialog, (id) => this.setupLoans(id));
  readonly #sections = new LoanSections({
    isExpanded: () => this.#workspace.isExpanded,
    onLeave: () => {
      this.#menu.close();
      this.#deleteDialog.close();
    },
  });
  readonly #workspace = new ExpandedWorkspace({
    popupId: 'loanExpansionPopup',
    previewId: 'loanPreview',
    openerId: 'expandLoanContainerIcon',
    openClass: 'is-loan-expansion-open',
    entry: { distance: 10, duration: 240 },
    draw: (isExpanded) => {
      if (isExpanded) this.#sections.loanOptionsToggle('analytics', { animate: false, syncToolbarContext: false });
      else this.#sections.syncLoanLayout();
      this.#analytics.resize();
    },
    syncToolbarContext: () => this.#sections.syncToolbarContext(),
  });
  readonly #retry = new Retry(() => this.setupLoans());
  #selected: LoanSelection = null;
  /** Whose figures the store holds. */
  #shown: LoanSelection = null;

  readonly #subscriptions = [
    EventBus.subscribe('Loans:Change', () => this.setupLoans()),
    EventBus.subscribe('Loans:Selected', () => this.onLoansSelected()),
    EventBus.subscribe('Loader:RevealStart', (timing) => this.#isOnShow() && this.#analytics.revealNow(timing)),
    EventBus.subscribe('Shortcut:ExpandLoans', (options) => this.#workspace.setExpanded(true, options)),
    EventBus.subscribe('Loans:CollapseRequested', (options) => this.#workspace.setExpanded(false, options)),
    // Whoever asks for a preview wants to see it, and the tool bar has lost its way back.
    EventBus.subscribe('Shortcut:PreviewLoans', (request) => {
      if (!request?.skipDefaultToolbarContext) void this.#workspace.setExpanded(false);
    }),
    EventBus.batchSubscribe('SinkingFund:Selected Budgets:Selected', () =>
      this.#workspace.setExpanded(false, { animate: false, syncToolbarContext: false }),
    ),
    EventBus.subscribe('Loans:ToolbarAction', ({ action, portfolioView }) => {
      if (isPortfolioView(portfolioView)) this.#sections.portfolioView = portfolioView;
      if (isLoanOption(action)) this.#sections.loanOptionsToggle(action);
      if (action === 'loans' && !isTourActive()) focusName();
    }),
    EventBus.subscribe('Loans:ProductTourCapture', (snapshot) => {
      snapshot.loans = { option: this.#sections.option, portfolioView: this.#sections.portfolioView, selected: this.#selected };
    }),
    EventBus.subscribe('Loans:ProductTourRestore', (snapshot) => {
      if (!snapshot) return;
      // It is read again with the others.
      this.#selected = snapshot.selected;
      this.#sections.portfolioView = snapshot.portfolioView;
      this.#sections.loanOptionsToggle(snapshot.option, { animate: false });
    }),
  ];

  override async onInit(): Promise<void> {
    this.#attachListeners();
    this.#newLoan.setup();
    this.#refinance.setup();
    this.#deleteDialog.setup();
    this.#sections.syncLoanLayout();
    // The first look at the workspace needn't wait for loans.
    void this.setupLoans().then(() => {
      HalfTyped.keep('newLoan', this.#newLoan);
      HalfTyped.keep('refinance', this.#refinance);
    });
  }

  override onDestroy(): void {
    this.#retry.stop();
    for (const unsubscribe of this.#subscriptions) unsubscribe();
    this.#menu.close();
    this.#deleteDialog.destroy();
    this.#workspace.destroy();
    this.#analytics.destroy();
  }

  /** Reads the loans again, and shows the given one, or those that were on show. */
  async setupLoans(requested: unknown = this.#selected): Promise<void> {
    this.#selected = normaliseLoanId(requested);
    let read = await this.#store.fetch(this.#selected);
    if (read === 'refused' && this.#selected !== null) {
      this.#selected = null;
      read = await this.#store.fetch(null);
    }
    if (read === 'outdated') return;
    this.#retry.note(read === 'failed');
    const isStored = read === 'stored';
    this.#sections.isRead = isStored || this.#sections.isRead === true;
    document.getElementById('loansUnread')!.hidden = isStored || !this.#sections.isRead;
    if (!isStored) {
      this.#sections.syncLoanLayout();
      // No loan's figures stand under another one's name.
      this.#selected = this.#shown;
      return populateSelectionElements(this.#shown);
    }

    const { LIST, ACTIVE, ARCHIVED } = FinancialState.LOANS;
    // Together count only those that run.
    const hasPortfolio = LIST.length > 1 && ACTIVE.some(({ status }) => status !== 'upcoming');
    const first = hasPortfolio ? undefined : (ACTIVE[0] ?? ARCHIVED[0]);
    if (this.#selected === null && first) {
      const itsOwn = await this.#store.fetch(first.id);
      if (itsOwn === 'outdated') return;
      if (itsOwn === 'stored') this.#selected = first.id;
    }
    this.#shown = this.#selected;
    this.#followSelection();
    this.refreshLoanUi();
    this.#newLoan.noteLoans();
    this.#newLoan.followToday();
    this.#refinance.followToday();
    EventBus.emit('Loans:Refreshed');
  }

  async selectLoan(value: unknown): Promise<void> {
    const id = normaliseLoanId(value);
    if (id === this.#selected) return;
    if (id === null) this.#sections.portfolioView = 'active';
    await this.#showAnew(id);
    if (this.#selected !== id && findLoan(id)) showLoanWarning('Loan Not Shown', 'This loan could not be read. Please try again.');
  }

  refreshLoanUi(): void {
    EventBus.emit('LoanRepayment:Change');
    EventBus.emit('LoanBalance:Change');
    this.#analytics.draw();
    populateSelectionElements(this.#selected);
    this.#sections.syncLoanLayout();
    if (this.#workspace.isExpanded) this.#sections.syncToolbarContext();
  }

  onLoansSelected(): void {
    this.#sections.syncLoanLayout();
    if (this.#workspace.isExpanded) this.#sections.syncToolbarContext();
    if (EventBus.get('Loader:Active') !== true) this.#analytics.revealNow();
  }

  /** The list shows the kind of loan that is chosen. */
  #followSelection(): void {
    const loan = findLoan(this.#selected);
    if (loan) this.#sections.portfolioView = loan.isArchived ? 'archived' : 'active';
  }

  #showAnew(id: LoanSelection): Promise<void> {
    this.#analytics.requestLoanGraphReveal();
    return this.setupLoans(id);
  }

  #isOnShow(): boolean {
    return document.getElementById('showLoansContainer')?.classList.contains('activeButtons') === true;
  }

  #attachListeners(): void {
    UiEvents.onClick('#expandLoanContainerIcon', () => this.#workspace.setExpanded(true));
    UiEvents.onClick('#addLoanFromEmptyState', () => {
      void this.#workspace.setExpanded(true);
      focusName();
    });
    leaveAtEscape(document.getElementById('loanExpansionPopup')!, () => this.#workspace.setExpanded(false));
    UiEvents.onClick('#loansUnread, #loansRetry', () => this.setupLoans());
    for (const id of selectorIds) UiElement.onEvent(id, 'change', 'Loans:select', () => this.selectLoan(UiElement.getValue(id)));

    for (const id of ['addNewLoan', 'addAdjustableLoan']) UiEvents.onClick(`#${id}`, () => whileBusy(id, () => this.#newLoan.addNewLoan()));
    for (const form of document.querySelectorAll<HTMLElement>('.loanForm')) sendByEnter(form);
    UiElement.onEvent('interestType', 'change', 'Loans:interest', () => this.#newLoan.interest.toggleInterestType());
    UiEvents.onClick('#addInterestPeriod', () => this.#newLoan.interest.addInterestPeriod());
    UiEvents.onClick('.removeInterestPeriod', (_event, { dataset }) =>
      this.#newLoan.interest.removeInterestPeriod(Number(dataset.interest_period)),
    );
    UiElement.onEvent('refinanceTermMode', 'change', 'Loans:term', () => this.#refinance.syncRemortgageTermFields());
    UiEvents.onClick('#refinanceLoan', () => whileBusy('refinanceLoan', () => this.#refinance.refinanceLoan()));

    UiEvents.onClick('.loanPortfolioTab', (_event, tab) => this.#sections.setLoanPortfolioView(tab));
    UiElement.onEvent('loanPortfolioTabs', 'keydown', 'Loans:tabs', (event) => this.#sections.handleLoanPortfolioTabKeydown(event));
    UiEvents.onClick('.loanMenuToggle', ({ detail }, toggle) => this.#menu.toggle(toggle, detail > 0));
    UiEvents.onClick('.viewLoanPayments', (_event, { dataset }) => this.#viewLoanPayments(dataset));
    UiEvents.onClick('.viewLoanRateStructure', (_event, item) => {
      this.#menu.close();
      toggleLoanDropdown(item);
    });
    UiEvents.onClick('.editLoan', (_event, { dataset }) => this.#editLoan(dataset.loan_id));
    UiEvents.onClick('.deleteLoan', (_event, { dataset }) => {
      const loan = findLoan(dataset.loan_id);
      this.#menu.close();
      if (loan) this.#deleteDialog.open(loan);
    });
    UiEvents.onClick('#confirmLoanDeletion', () => this.#deleteDialog.confirm());
    UiEvents.onClick('.deleteLoanPeriod', (_event, { dataset }) => this.#rates.deleteLoanPeriod(dataset));
    UiEvents.onClick('.deleteLoanRefinance', (_event, button) => whileBusy(button, () => this.#rates.deleteLoanRefinance(button.dataset)));
    UiEvents.onClick('.toggleDetails', (_event, toggle) => toggleMetricDetails(toggle));
  }

  #viewLoanPayments({ loan_id: id, loan_name: name = '' }: DOMStringMap): void {
    this.#menu.close();
    const loanId = normaliseLoanId(id);
    if (loanId === null) return;
    EventBus.emit('ToolBar:ApplyLoanFilter', { loanId, loanName: name.trim() });
    void this.#workspace.setExpanded(false).then(bringLedgerIntoView);
  }

  async #editLoan(value: unknown): Promise<void> {
    const id = normaliseLoanId(value);
    this.#menu.close();
    if (id === null) return;
    await this.selectLoan(id);
    this.#sections.loanOptionsToggle('refinance');
    this.#refinance.begin(id);
  }
}

function focusName(): void {
  document.getElementById('newLoanName')?.focus({ preventScroll: true });
}
