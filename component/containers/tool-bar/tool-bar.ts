import type { CustomSelectEventDetail } from '#containers/shared-ui/select/customSelect';
import { showLedger } from '#containers/transaction/views/showLedger';
import { chosenFilters, readToolbarFilters } from '#core/ledger/toolbarFilters';
import { Calendar } from '#core/constants';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { keepFocus } from '#core/elements/keepFocus';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus, type Remover } from '#core/eventBus';
import { bindBridge } from '#core/hostBridge';
import { sameList } from '#core/state/selections';
import { filterTokens } from '#domain/ledger/filters';
import { ContextModes, requestCollapse } from './contextModes';
import { FilterPresets } from './filterPresets';
import { followTypedSearch, groupIds, mirrorGroups, refreshChoices, showFilterState, writeFilters, writeScope } from './filterControls';
import {
  announceYears,
  applyBudgetCategoryFilter,
  applyLoanPaymentFilter,
  applySinkingFundFilter,
  clearCategoryFilters,
  followRenamedFund,
  restFilterOptions,
  showDays,
  toggleFilterMatchMode,
} from './filterRequests';
import { MonthlyReportButton } from './monthlyReportButton';
import { NewMonth } from './newMonth';
import { NotificationsButton } from './notificationsButton';
import { handleAppMenuToolbarAction, handleAppShortcutAction, selectLedger, showWithPanels } from './toolbarActions';
import { ToolbarPanels } from './toolbarPanels';

declare module '#core/eventBus' {
  interface Topics {
    'Budget:NewBudgetRequested': void;
    'Loans:Refreshed': void;
    'RecentChanges:Open': void;
    'Shortcut:filterTransaction': void;
    'Shortcut:searchTransaction': void;
    'SinkingFund:Change': void;
  }
}

/**
 * The strip between the overview and the ledger. Its controls are where the
 * ledger's months, years, search and filters live: others read them there.
 */
export class ToolBar extends Container {
  static override readonly containerId = 'ToolBar';

  readonly notifications = new NotificationsButton();
  readonly #presets = new FilterPresets();
  readonly #panels = new ToolbarPanels((open) => {
    this.#followStores();
    if (open === 'presets') void this.#presets.refresh();
  });
  readonly #contexts = new ContextModes();
  readonly #monthlyReport = new MonthlyReportButton();
  readonly #newMonth = new NewMonth();
  readonly #bridges: (Remover | undefined)[] = [];

  constructor(private readonly host: HTMLElement) {
    super(host);
    EventBus.subscribe('SinkingFund:ViewTransactions', applySinkingFundFilter);
    EventBus.subscribe('SinkingFund:Renamed', followRenamedFund);
    EventBus.subscribe('ToolBar:ApplyBudgetFilter', applyBudgetCategoryFilter);
    EventBus.subscribe('ToolBar:ApplyLoanFilter', (request) => {
      applyLoanPaymentFilter(request);
      this.#panels.close();
    });
    EventBus.subscribe('ToolBar:ShowDays', showDays);
    EventBus.subscribe('ToolBar:Context', (context) => this.#contexts.setToolbarContext(context));
    EventBus.subscribe('MonthlyReport:Availability', (availability) => this.#monthlyReport.syncMonthlyReportAvailability(availability));
    EventBus.subscribe('Shortcut:searchTransaction', () => this.#panels.toggle('search'));
    EventBus.subscribe('Shortcut:filterTransaction', () => this.#panels.toggle('filter'));
    // Everything after which the stores may hold other names, loans or years.
    EventBus.batchSubscribe('SinkingFund:Change Loans:Refreshed Financial:SpendingList Financial:TotalsUpdated', () =>
      this.#followStores(),
    );
    EventBus.batchSubscribe(
      'Spending:Search Spending:Filter FinancialMonth:Change FinancialYear:Change Shortcut:SpendingMonth HeatMap:SpendingMonth',
      showFilterState,
    );
  }

  override afterInit(): void {
    refreshChoices();
    writeScope({ months: [Calendar.MONTH], years: [Calendar.THIS_YEAR] });
    this.#attachListeners();
    this.notifications.onInit();
    this.#bridges.push(
      bindBridge('appMenu', 'onToolbarAction')?.(handleAppMenuToolbarAction),
      bindBridge('appShortcuts', 'onAction')?.(handleAppShortcutAction),
    );
    EventBus.emit('MonthlyReport:RequestAvailability');
    this.#contexts.setToolbarContext();
    showWithPanels(this.host);
  }

  override onDestroy(): void {
    this.notifications.onDestroy();
    this.#newMonth.onDestroy();
    for (const detach of this.#bridges.splice(0)) detach?.();
  }

  #attachListeners(): void {
    const onEvent = (id: string, type: string, handler: (event: Event) => void) => UiElement.onEvent(id, type, `ToolBar:${type}`, handler);
    const search = () => {
      showLedger();
      EventBus.emit('Spending:Search');
    };
    onEvent('searchSpending', 'input', () => {
      followTypedSearch();
      search();
    });
    onEvent('searchFields', 'change', search);
    onEvent('monthSelectSpending', 'change', () => EventBus.emit('FinancialMonth:Change'));
    onEvent('selectYear', 'change', () => announceYears());
    for (const [, id] of groupIds)
      onEvent(id, 'change', () => {
        showLedger();
        this.#announceFilters(mirrorGroups);
      });
    // Other panels choose a filter by writing it into the select that holds them all.
    onEvent('selectCategory', 'change', ({ currentTarget }) => {
      const filters = filterTokens((currentTarget as HTMLElementTagNameMap['custom-select']).value);
      this.#announceFilters(() => writeFilters(() => filters));
    });
    onEvent('selectLedger', 'select', (event) => selectLedger(event as CustomEvent<CustomSelectEventDetail>));

    this.#panels.attachListeners();
    this.#presets.attachListeners();
    this.#newMonth.attachListeners();
    UiEvents.onClick('#toolbarFilterMatchMode', toggleFilterMatchMode);
    UiEvents.onClick('#clearToolbarFilters', () => keepFocus(async () => clearCategoryFilters(), 'toolbarFilterMatchMode'));
    UiEvents.onClick('#restFilterOptions', (_event, button) => {
      restFilterOptions();
      // It goes; what stands beside it is the years, or in the loans' workspace the way back.
      const neighbours = ['selectYear', 'toolbarCollapseFiscal'].map((id) => document.getElementById(id));
      if (button.matches(':focus')) neighbours.find((neighbour) => neighbour?.checkVisibility())?.focus({ preventScroll: true });
    });
    UiEvents.onClick('#openRecentChanges', () => EventBus.emit('RecentChanges:Open'));
    UiEvents.onClick('#openMonthlyReport', () => this.#monthlyReport.openMonthlyReport());
    UiEvents.onClick('#newBudget', () => EventBus.emit('Budget:NewBudgetRequested'));
    UiEvents.onClick('#toolbarCollapseFiscal', requestCollapse);
    UiEvents.onClick('.toolbarLoanAction', (_event, { dataset }) => EventBus.emit('Loans:ToolbarAction', { action: dataset.loan_view! }));
  }

  #announceFilters(write: () => void): void {
    write();
    EventBus.emit('Spending:Filter');
  }

  /** A chosen filter may have gone from the stores; the ledger then shows what is left of the choice. */
  #followStores(): void {
    const chosen = () => chosenFilters(readToolbarFilters()).sort();
    const before = chosen();
    refreshChoices();
    if (sameList(before, chosen())) showFilterState();
    else EventBus.emit('Spending:Filter');
  }
}
