/*
 * Remembers how the workspace stood before a tour and puts it back afterwards. Focus and scroll
 * offsets are read the moment an instance is made, the rest when `capture` runs, so both must
 * happen while the user's own page still shows. `restore` replays the captured state through the
 * selects, a tab click and events, waiting at several steps until areas have drawn. `scroll` and
 * `focus` then deal with what depends on finished layout.
 */
import type { CustomSelect } from '#containers/shared-ui/select/customSelect';
import { startAtLedger } from '#containers/shared-ui/dialogKeyboard';
import { EventBus, type Topics } from '#core/eventBus';

interface Chosen {
  id: string;
  options: Node[];
  value: string | string[];
}

/** What areas write their own part into. */
type Areas = Topics['BankSync:ProductTourCapture'] & Topics['Loans:ProductTourCapture'] & Topics['ToolBar:ProductTourCapture'];

/**
 * Elements without an id are dropped, since `restore` can find a select again only by its id.
 */
const withId = <E extends HTMLElement>(selector: string) => [...document.querySelectorAll<E>(selector)].filter(({ id }) => id);
const scrolledNow = () =>
  [...document.querySelectorAll('body *')].filter(({ scrollTop, scrollLeft }) => scrollTop !== 0 || scrollLeft !== 0);
const dataOf = (selector: string) => document.querySelector<HTMLElement>(selector)?.dataset;

/** How the user had arranged their workspace: what was open, chosen and scrolled to. */
export class WorkspacePresentation {
  private readonly focused = document.activeElement;
  /**
   * Offsets are copied as numbers, because the live element's own values move when it is scrolled.
   * An element resting at 0/0 is not in the map, which `scroll` takes to mean that it belongs at
   * the start.
   */
  private readonly scrolled = new Map(scrolledNow().map((each) => [each, { top: each.scrollTop, left: each.scrollLeft }]));
  private fiscalTab = '';
  private graphView: 'cashflow' | 'restEasy' | 'gaussian' | 'heatmap' = 'cashflow';
  private toolbarMode = '';
  private settingsTab: string | undefined;
  private selects: Chosen[] = [];
  /** The guide that is open beside the ledger. */
  private guide: string | undefined;
  private readonly areas: Areas = {};

  capture(): void {
    this.fiscalTab = document.querySelector('.fiscalButtons.activeButtons')?.id ?? '';
    this.graphView = EventBus.get('TransactionGraphs:ActiveView') ?? 'cashflow';
    this.toolbarMode = dataOf('#toolBarContainer')?.toolbar_mode ?? '';
    this.settingsTab = dataOf('.settingsNavBarActive')?.settingsTab;
    // The options are cloned with their contents, so the list can be rebuilt even if the live
    // children are replaced or altered meanwhile.
    this.selects = withId<CustomSelect>('custom-select').map((select) => ({
      id: select.id,
      options: [...select.children].map((option) => option.cloneNode(true)),
      value: select.value,
    }));
    this.guide = dataOf('#docsSideContainer[data-state="open"] [data-docs-guide-key][aria-current="page"]')?.docsGuideKey;
    EventBus.emit('BankSync:ProductTourCapture', this.areas);
    EventBus.emit('Loans:ProductTourCapture', this.areas);
    EventBus.emit('ToolBar:ProductTourCapture', this.areas);
  }

  /** The stores hold the user's own data again. `drawn` waits until an area shows them. */
  async restore(drawn: (work: Promise<unknown>) => Promise<void>): Promise<void> {
    for (const select of withId<CustomSelect>('custom-select')) select.closeDropdown();
    // The options go in first, are parsed next, and the value comes last, when the options it
    // refers to are in place. A select that has left the page is passed over.
    for (const { id, options, value } of this.selects) {
      const select = document.getElementById(id) as CustomSelect | null;
      select?.replaceChildren(...options);
      select?.parseOptions();
      select?.setValue(value);
    }
    EventBus.emit('ToolBar:ProductTourRestore', this.areas.filters);
    const atOnce = { animate: false, syncToolbarContext: false };
    // Both areas are collapsed before either is expanded again further down, so the expanding
    // starts from one known arrangement.
    await drawn(
      Promise.all([EventBus.emitAsync('Budget:CollapseRequested', atOnce), EventBus.emitAsync('Loans:CollapseRequested', atOnce)]),
    );
    EventBus.emit('ToolBar:Context', { mode: 'default' });
    EventBus.emit('Settings:ProductTourReset', { tab: this.settingsTab });
    // If no element has the remembered id any more, the budgets button is clicked instead.
    (document.getElementById(this.fiscalTab) ?? document.getElementById('showBudgetsContainer'))?.click();
    await drawn(EventBus.emitAsync('TransactionGraphs:SelectView', { view: this.graphView, animate: false, refreshGraph: true }));
    // The mode is a single value, so at most one of these two expansions runs.
    if (this.toolbarMode === 'loans-expanded') await drawn(EventBus.emitAsync('Shortcut:ExpandLoans', { animate: false }));
    if (this.toolbarMode === 'budget-expanded') await drawn(EventBus.emitAsync('Shortcut:ExpandBudget', { animate: false }));
    EventBus.emit('Loans:ProductTourRestore', this.areas.loans);
    EventBus.emit('MonthlyReport:ProductTourReset');
    // The reset is started in either case, but waited for only when the captured view is not
    // 'cashflow'.
    const reset = EventBus.emitAsync('BankSync:ProductTourReset');
    // The ledger needs nothing of the bank's.
    if (this.areas.transactionView !== 'cashflow') await drawn(reset);
    await drawn(EventBus.emitAsync('BankSync:ProductTourReveal', { view: this.areas.transactionView }));
    if (this.guide) EventBus.emit('Docs:Open', { docsKey: this.guide });
  }

  /** When everything has been drawn. */
  scroll(): void {
    const start = { top: 0, left: 0 };
    // An element drawn anew is unknown to the map, so this pass sends it to the start. The next
    // loop then moves it to the place of its predecessor with the same id; the other order would
    // undo that.
    for (const each of scrolledNow()) if (!this.scrolled.has(each)) each.scrollTo({ ...start, behavior: 'instant' });
    for (const [each, place] of this.scrolled) {
      // Some have been drawn anew.
      const present = each.isConnected ? each : document.getElementById(each.id);
      present?.scrollTo({ ...place, behavior: 'instant' });
    }
  }

  focus(): void {
    // Whatever the tour has closed last has passed the focus on.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    // `preventScroll` keeps the browser from bringing the element into view, which would shift the
    // places that `scroll` sets.
    if (this.focused instanceof HTMLElement) this.focused.focus({ preventScroll: true });
    startAtLedger();
  }
}
