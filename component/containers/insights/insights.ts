import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus } from '#core/eventBus';
import { bringIntoView } from '#core/motion/intoView';
import { areExamplesShown } from '#core/service/tourGate';
import { getStored, tryStored } from '#core/state/storage';
import { UserState, type InterfaceSwitch } from '#core/state/userState';
import { PanelTransition } from './panelTransition';

/** Says which planning panel is shown now. */
export interface FiscalPanelSelection {
  /** The panels that were visible and are leaving. */
  fromPanelIds: string[];
  panelId: string;
  /** The tab that leads to it. */
  triggerId: string;
}

interface PreviewRequest {
  /** For those who set the tool bar themselves. */
  skipDefaultToolbarContext?: boolean;
}

declare module '#core/eventBus' {
  interface Topics {
    'Budgets:Selected': FiscalPanelSelection;
    'SinkingFund:Selected': FiscalPanelSelection;
    'SinkingFund:Deselected': void;
    'Loans:Selected': FiscalPanelSelection;
    'Shortcut:PreviewBudget': PreviewRequest | undefined;
    'Shortcut:PreviewSinkingFund': void;
    'Shortcut:PreviewLoans': PreviewRequest | undefined;
  }
}

interface FiscalView {
  panelId: string;
  container: string;
  interfaceSwitch: InterfaceSwitch;
  selectedEvent: 'Budgets:Selected' | 'SinkingFund:Selected' | 'Loans:Selected';
}

interface PanelSwitch {
  triggerId: string;
  panelId: string;
  buttonClass: string;
  panelClass: string;
  /** Where the chosen tab is remembered. */
  cacheKey: string;
  selectedEvent?: FiscalView['selectedEvent'];
}

const group = { buttonClass: 'fiscalButtons', panelClass: 'fiscalContainers', cacheKey: 'insight.fiscal.tab' };

/** The planning area below the graphs: budgets, sinking funds and loans behind a tab each. */
export class Insights extends Container {
  static override readonly containerId = 'Insights';

  /** By the id of the tab, in their order. */
  static readonly fiscalViews: Record<string, FiscalView> = {
    showBudgetsContainer: {
      panelId: 'budgetPreviewHost',
      container: 'budget-container',
      interfaceSwitch: 'BUDGETS',
      selectedEvent: 'Budgets:Selected',
    },
    showSinkingFunContainer: {
      panelId: 'sinkingFundContainer',
      container: 'sinking-fund-container',
      interfaceSwitch: 'SINKING_FUND',
      selectedEvent: 'SinkingFund:Selected',
    },
    showLoansContainer: {
      panelId: 'loansPreviewHost',
      container: 'loans-container',
      interfaceSwitch: 'LOANS',
      selectedEvent: 'Loans:Selected',
    },
  };

  readonly #transition = new PanelTransition();

  constructor(host: HTMLElement) {
    super(host);
    EventBus.subscribe('Shortcut:PreviewBudget', (request) => this.#choose({ id: 'showBudgetsContainer' }, request));
    EventBus.subscribe('Shortcut:PreviewLoans', (request) => this.#choose({ id: 'showLoansContainer' }, request));
    EventBus.subscribe('Shortcut:PreviewSinkingFund', () => this.#choose({ id: 'showSinkingFunContainer' }));
    EventBus.subscribe('Realtime:ResourcesChanged', ({ resources }) => resources.includes('config') && this.#followSwitches());
  }

  override onInit(): void {
    for (const [id, { container }] of Object.entries(Insights.fiscalViews)) {
      const show = () => (document.getElementById(id)!.hidden = false);
      // A panel that is switched off may come later.
      if (customElements.get(container)) show();
      else void customElements.whenDefined(container).then(show);
    }
    UiEvents.onClick('.fiscalButtons', (_event, button) => this.#choose(button));
  }

  override afterInit(): void {
    this.persistentUI();
  }

  #choose(tab: { id: string }, request?: PreviewRequest): void {
    this.toggleContainers(tab, request);
    if (!request) bringIntoView('insights-container');
  }

  /** True when the panel was changed, false when it is the one on show; undefined for anything that is no tab. */
  toggleContainers({ id }: { id: string }, { skipDefaultToolbarContext }: PreviewRequest = {}): boolean | undefined {
    const view = Object.hasOwn(Insights.fiscalViews, id) ? Insights.fiscalViews[id] : undefined;
    if (!view || !customElements.get(view.container)) return undefined;
    const leavesFunds = id !== 'showSinkingFunContainer' && UiElement.getId('sinkingFundContainer').isVisible();
    if (skipDefaultToolbarContext !== true) EventBus.emit('ToolBar:Context', { mode: 'default' });
    const { panelId, selectedEvent } = view;
    const isSwitched = this.togglePanel({ triggerId: id, panelId, selectedEvent, ...group });
    if (isSwitched && leavesFunds) EventBus.emit('SinkingFund:Deselected');
    return isSwitched;
  }

  togglePanel({ triggerId, panelId, buttonClass, panelClass, cacheKey, selectedEvent }: PanelSwitch): boolean {
    const panel = UiElement.getId(panelId);
    if (!panel.el || panel.isVisible()) return false;
    const token = this.#transition.nextPanelTransitionToken(panelClass);
    const others = UiElement.getClass(panelClass).filter(({ el }) => el !== panel.el);
    const leaving = others.filter((other) => other.isVisible());
    const hadFocus = leaving.some(({ el }) => el!.contains(document.activeElement));

    for (const { el } of UiElement.getClass(buttonClass)) {
      el!.classList.toggle('activeButtons', el!.id === triggerId);
      el!.ariaPressed = String(el!.id === triggerId);
    }
    for (const each of [panel, ...others]) each.clearAnimations();
    for (const other of others) if (!leaving.includes(other)) this.#transition.putAway(other);

    if (areExamplesShown()) {
      for (const other of leaving) this.#transition.putAway(other);
      panel.show('block');
      this.#transition.resetPanelTransitionStyles(panel);
    } else {
      for (const other of leaving) this.#transition.animatePanelExit(other, token, panelClass);
      this.#transition.animatePanelEntry(panel, token, panelClass);
      tryStored(cacheKey, triggerId);
    }
    const fromPanelIds = leaving.map(({ el }) => el!.id).filter(Boolean);
    if (selectedEvent) EventBus.emit(selectedEvent, { fromPanelIds, panelId, triggerId });
    // The new panel comes right after its tab.
    if (hadFocus) document.getElementById(triggerId)?.focus({ preventScroll: true });
    return true;
  }

  /** A panel that is switched off while it is on show gives its place to another one. */
  #followSwitches(): void {
    const views = Object.values(Insights.fiscalViews);
    for (const { panelId, interfaceSwitch } of views) if (!UserState.INTERFACE[interfaceSwitch]) UiElement.getId(panelId).hide();
    if (!views.some(({ panelId }) => UiElement.getId(panelId).isVisible())) this.persistentUI();
  }

  /** Opens the tab that was on show last, or the first one there is. */
  persistentUI(): void {
    const views = Object.entries(Insights.fiscalViews);
    const tabs = views
      .filter(([, view]) => UserState.INTERFACE[view.interfaceSwitch] && customElements.get(view.container))
      .map(([id]) => id);
    if (tabs.length === 0) return;
    const last = getStored(group.cacheKey) ?? '';
    this.toggleContainers({ id: tabs.includes(last) ? last : tabs[0] });
  }
}
