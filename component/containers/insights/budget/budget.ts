import '#containers/shared-ui/select/customSelect';
import { HalfTyped } from '#containers/shared-ui/unfinished/halfTyped';
import { bringLedgerIntoView } from '#containers/transaction-graphs/ledgerInView';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus } from '#core/eventBus';
import { LumetoService } from '#core/service/lumetoService';
import { Retry } from '#core/service/retry';
import { readFresh } from '#core/state/fresh';
import type { BudgetInsights } from '#domain/budgets';
import { leaveAtEscape } from '../expandedLayer';
import { ExpandedWorkspace } from '../expandedWorkspace';
import { BudgetCards } from './cards/budgetCards';
import { getBudgetDisplayPeriod, normaliseBudgetDisplayPeriod } from './figures/displayPeriods';
import { describeBudgetScope, getBudgetViewSignature, getViewDetails, type BudgetViewDetails } from './figures/view';
import { BudgetActions } from './forms/budgetActions';
import { NewBudgetCreator } from './forms/newBudgetCreator';
import { joinMotion, type BudgetMotion } from './motion';
import { saveBudget, withDisplayPeriod } from './plan/budgetPlan';
import { warnNotSaved } from './plan/budgetWarning';
import { BudgetPreview } from './preview/budgetPreview';
import { togglePreviewBudgetSummaryDetails } from './preview/heroHeader';
import { PreviewBudgetMenu } from './preview/previewBudgetMenu';
import { viewBudgetTransactions } from './viewTransactions';

/** What the server last said, and of which months and years. */
interface ReadInsights {
  view: BudgetViewDetails;
  insights: BudgetInsights;
}

/** Budgets: what may be spent, what has been, and how long the rest will last. */
export class Budget extends Container {
  static override readonly containerId = 'Budget';

  readonly #service = new LumetoService();
  readonly #preview = new BudgetPreview();
  readonly #previewBudgetMenu = new PreviewBudgetMenu();
  readonly #cards = new BudgetCards();
  readonly #workspace = new ExpandedWorkspace({
    popupId: 'budgetExpansionPopup',
    previewId: 'previewBudgetContainer',
    openerId: 'expandBudgetsIcon',
    openClass: 'is-budget-popup-open',
    entry: { distance: 8, duration: 180 },
    closeForms: () => {
      this.#newBudgetCreator.close();
      this.#budgetActions.close();
    },
    draw: (isExpanded) => isExpanded && this.#latest && this.#cards.open(this.#latest.insights),
    syncToolbarContext: () => this.#syncToolbarContext(),
  });
  readonly #newBudgetCreator = new NewBudgetCreator((name, year) => this.#showCreated(name, year));
  readonly #budgetActions = new BudgetActions({
    statOf: (name) => this.#latest?.insights.budgetStats.find((stat) => stat.name === name),
    onSaved: ({ name, earlierName, isEdited }) => {
      this.#preview.follow(earlierName, name);
      return this.setupBudgets({ isStatic: true, entryName: isEdited ? name : undefined });
    },
    onDeleted: (name) => this.#showDeleted(name),
  });
  readonly #retry = new Retry(() => this.setupBudgets());
  #latest: ReadInsights | null = null;
  #request = 0;
  #motion: BudgetMotion = {};

  readonly #subscriptions = [
    EventBus.batchSubscribe('FinancialMonth:Change Shortcut:SpendingMonth', () => this.setupBudgets({ graph: true, indicators: true })),
    EventBus.subscribe('FinancialYear:Change', ({ animate }) => this.setupBudgets({ graph: animate, indicators: animate })),
    EventBus.subscribe('Financial:SpendingList', (request) => {
      // The server doesn't know yet what was changed ahead of it.
      if (!request?.localOnly) void this.setupBudgets();
    }),
    EventBus.subscribe('Budget:PreviewAmountsReveal', () => this.#preview.rows.countFromZero()),
    EventBus.subscribe('Budgets:Selected', ({ fromPanelIds }) => {
      if (this.#workspace.isExpanded) this.#syncToolbarContext();
      else if (fromPanelIds.length > 0) this.#reveal();
    }),
    EventBus.subscribe('Loader:RevealStart', () => this.#reveal()),
    // Whoever asks for a preview wants to see it, and the tool bar has lost its way back.
    EventBus.subscribe('Shortcut:PreviewBudget', (request) => {
      if (!request?.skipDefaultToolbarContext) void this.#workspace.setExpanded(false);
    }),
    EventBus.batchSubscribe('SinkingFund:Selected Loans:Selected', () =>
      this.#workspace.setExpanded(false, { animate: false, syncToolbarContext: false }),
    ),
    EventBus.subscribe('Shortcut:ExpandBudget', (options) => this.#workspace.setExpanded(true, options)),
    EventBus.subscribe('Budget:CollapseRequested', (options) => this.#workspace.setExpanded(false, options)),
    EventBus.subscribe('Budget:NewBudgetRequested', () => this.#newBudgetCreator.newBudget()),
    EventBus.subscribe('Budget:CloseNewBudgetDropdown', () => this.#newBudgetCreator.close()),
  ];

  override onInit(): void {
    this.#attachListeners();
    this.#previewBudgetMenu.attachListeners();
    this.#budgetActions.setup();
    this.#newBudgetCreator.setupNewBudgetInputs();
  }

  override async afterInit(): Promise<void> {
    await this.setupBudgets();
    this.#keepForm('newBudget', this.#newBudgetCreator);
    this.#keepForm('budgetSettings', this.#budgetActions);
  }

  override onDestroy(): void {
    this.#retry.stop();
    for (const unsubscribe of this.#subscriptions) unsubscribe();
    this.#previewBudgetMenu.close();
    this.#workspace.destroy();
    this.#preview.destroy();
  }

  /** Asks how the budgets stand in the months and years on view. Of several requests only the last one draws. */
  async setupBudgets(motion: BudgetMotion = {}): Promise<void> {
    const request = ++this.#request;
    this.#motion = joinMotion(this.#motion, motion);
    const view = getViewDetails();
    const { viewMonths, viewYears, isAllYears } = view;
    const ask = () => this.#service.getBudgetInsights(viewMonths, viewYears, isAllYears);
    const reply = await readFresh(['transactions', 'budgets'], ask).catch(() => null);
    if (request !== this.#request) return;
    const insights = reply?.success === true ? reply.processed : undefined;
    if (insights) this.#latest = { view, insights };
    this.#retry.note(!insights);
    this.#showUnread(!insights, view);
    if (insights) this.#draw();
  }

  /** The choice travels with the plan to the user's other devices. */
  async setBudgetDisplayPeriod(key: string, value: unknown): Promise<void> {
    const period = normaliseBudgetDisplayPeriod(value);
    if (!period || period === getBudgetDisplayPeriod(key)) return;
    const saving = saveBudget((plan) => withDisplayPeriod(plan, key, period));
    this.#showAgain({ indicators: true });
    const saved = await saving;
    if (saved.success) return;
    this.#showAgain({});
    warnNotSaved('Period Not Saved', saved, 'The period could not be saved. Please try again.');
  }

  #attachListeners(): void {
    UiEvents.onClick('.previewBudgetHeader', (_event, header) =>
      this.#preview.select(header.closest<HTMLElement>('.previewBudgetSelector')?.dataset.preview_budget_key),
    );
    UiEvents.onClick('#previewBudgetSummaryToggle', togglePreviewBudgetSummaryDetails);
    UiEvents.onClick('#previewBudgetGraphModeToggle', () => this.#preview.toggleGraphMode());
    UiEvents.onClick('#budgetUnread, .budgetRetry', () => this.setupBudgets());
    UiEvents.onClick('#expandBudgetsIcon', () => this.#workspace.setExpanded(true));
    leaveAtEscape(document.getElementById('budgetExpansionPopup')!, () => this.#workspace.setExpanded(false));
    UiEvents.onClick('#previewBudgetCreateFirst', async () => {
      await this.#workspace.setExpanded(true);
      this.#newBudgetCreator.newBudget();
    });
    UiEvents.onClick('.budgetViewTransactions', (_event, { dataset }) => this.#viewTransactions(dataset.budget_view_transactions!));
    UiEvents.onClick('.previewBudgetPeriodOption', (_event, { dataset }) => {
      this.#previewBudgetMenu.close();
      void this.setBudgetDisplayPeriod(dataset.budget_period!, dataset.budget_period_value);
    });
    UiElement.onEvent('budgetGraphList', 'change', 'Budget:period', ({ target }) => {
      const select = target as HTMLElementTagNameMap['custom-select'];
      void this.setBudgetDisplayPeriod(select.dataset.budget_period!, select.value);
    });
  }

  /** It stands in the expanded workspace. */
  #keepForm<Typed>(name: string, form: { read(): Typed | undefined; putBack(typed: Typed): void; close(): void }): void {
    HalfTyped.keep<Typed>(name, {
      read: () => form.read(),
      putBack: async (typed) => {
        await this.#workspace.setExpanded(true, { animate: false });
        form.putBack(typed);
      },
      close: () => form.close(),
    });
  }

  #syncToolbarContext(): void {
    const context = this.#workspace.isExpanded ? { mode: 'budget-expanded', view: 'budget' } : { mode: 'default', view: '' };
    EventBus.emit('ToolBar:Context', context);
  }

  #viewTransactions(key: string): void {
    this.#previewBudgetMenu.close();
    if (this.#latest) viewBudgetTransactions(key, this.#latest.insights, this.#latest.view);
    void this.#workspace.setExpanded(false).then(bringLedgerIntoView);
  }

  /** A budget of another year takes the whole workspace there. */
  #showCreated(name: string, year: number): void {
    const { viewYears, isAllYears } = getViewDetails();
    void this.setupBudgets({ isStatic: true, entryName: name });
    if (isAllYears || viewYears.includes(year)) return;
    const years = document.querySelector<HTMLElementTagNameMap['custom-select']>('#selectYear');
    if (!years) return;
    years.value = [String(year)];
    years.dispatchEvent(new Event('change', { bubbles: true }));
  }

  async #showDeleted(name: string): Promise<void> {
    const stat = this.#latest?.insights.budgetStats.find((each) => each.name === name);
    // In other years of the view it may still stand.
    if (stat?.years.length === 1) await this.#cards.animateBudgetCardRemoval(name);
    await this.setupBudgets({ isStatic: true });
  }

  #draw(): void {
    const motion = this.#motion;
    this.#motion = {};
    this.#showAgain(motion);
  }

  #showAgain(motion: BudgetMotion): void {
    if (!this.#latest) return;
    const { view, insights } = this.#latest;
    this.#preview.show({ insights, title: describeBudgetScope(view, insights.scopeYears) }, motion);
    if (!this.#workspace.isExpanded) return;
    this.#cards.show(insights, motion);
    this.#budgetActions.followPlan();
    this.#newBudgetCreator.followPlan();
  }

  /** Figures that are still on their way grow when they come. */
  #reveal(): void {
    if (!this.#latest) this.#motion = joinMotion(this.#motion, { indicators: true });
    this.#preview.rows.countFromZero();
    this.#preview.showAgain({ indicators: true });
  }

  /** The last figures stay, but never under the name of other months. */
  #showUnread(isUnread: boolean, view: BudgetViewDetails): void {
    const isOther = !this.#latest || getBudgetViewSignature(this.#latest.view) !== getBudgetViewSignature(view);
    document.getElementById('budgetUnread')!.hidden = !isUnread || isOther;
    for (const id of ['previewBudgetContainer', 'budgetGraphContainers'])
      document.getElementById(id)!.classList.toggle('isUnread', isUnread && isOther);
  }
}
