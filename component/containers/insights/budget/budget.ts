import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus } from '#core/eventBus';
import { LumetoService } from '#core/service/lumetoService';
import { Retry } from '#core/service/retry';
import { readFresh } from '#core/state/fresh';
import type { BudgetInsights } from '#domain/budgets';
import { describeBudgetScope, getBudgetViewSignature, getViewDetails, type BudgetViewDetails } from './figures/view';
import { getBudgetDisplayPeriod, normaliseBudgetDisplayPeriod } from './figures/displayPeriods';
import { joinMotion, type BudgetMotion } from './motion';
import { BudgetPreview } from './preview/budgetPreview';
import { togglePreviewBudgetSummaryDetails } from './preview/heroHeader';
import { saveBudget, withDisplayPeriod } from './plan/budgetPlan';
import { showBudgetWarning } from './plan/budgetWarning';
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
    EventBus.subscribe('Budgets:Selected', ({ fromPanelIds }) => this.#welcomeBack(fromPanelIds)),
    EventBus.subscribe('Loader:RevealStart', () => this.#reveal()),
  ];

  override onInit(): void {
    UiEvents.onClick('.previewBudgetHeader', (_event, header) =>
      this.#preview.select(header.closest<HTMLElement>('.previewBudgetSelector')?.dataset.preview_budget_key),
    );
    UiEvents.onClick('#previewBudgetSummaryToggle', togglePreviewBudgetSummaryDetails);
    UiEvents.onClick('#previewBudgetGraphModeToggle', () => this.#preview.toggleGraphMode());
    UiEvents.onClick('#budgetUnread', () => this.setupBudgets());
    UiEvents.onClick('.budgetViewTransactions', (_event, { dataset }) => this.#viewTransactions(dataset.budget_view_transactions!));
    UiEvents.onClick('.previewBudgetPeriodOption', (_event, { dataset }) => {
      this.#previewBudgetMenu.close();
      void this.setBudgetDisplayPeriod(dataset.budget_period!, dataset.budget_period_value);
    });
    this.#previewBudgetMenu.attachListeners();
  }

  override async afterInit(): Promise<void> {
    await this.setupBudgets();
  }

  override onDestroy(): void {
    this.#retry.stop();
    for (const unsubscribe of this.#subscriptions) unsubscribe();
    this.#previewBudgetMenu.close();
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
    this.#preview.showAgain({ indicators: true });
    const { success, message } = await saving;
    if (success) return;
    this.#preview.showAgain({});
    showBudgetWarning('Period Not Saved', message ?? 'The period could not be saved. Please try again.');
  }

  #viewTransactions(key: string): void {
    this.#previewBudgetMenu.close();
    if (this.#latest) viewBudgetTransactions(key, this.#latest.insights, this.#latest.view);
  }

  #draw(): void {
    if (!this.#latest) return;
    const { view, insights } = this.#latest;
    const motion = this.#motion;
    this.#motion = {};
    this.#preview.show({ insights, title: describeBudgetScope(view, insights.scopeYears) }, motion);
  }

  /** The last figures stay, but never under the name of other months. */
  #showUnread(isUnread: boolean, view: BudgetViewDetails): void {
    const isOther = !this.#latest || getBudgetViewSignature(this.#latest.view) !== getBudgetViewSignature(view);
    UiElement.getId('budgetUnread').el!.hidden = !isUnread;
    document.getElementById('previewBudgetContainer')!.classList.toggle('isUnread', isUnread && isOther);
  }

  #welcomeBack(fromPanelIds: readonly string[]): void {
    if (fromPanelIds.length === 0) return;
    this.#preview.rows.countFromZero();
    this.#preview.showAgain({ indicators: true });
  }

  #reveal(): void {
    this.#preview.rows.countFromZero();
    this.#preview.showAgain({ indicators: true });
  }
}
