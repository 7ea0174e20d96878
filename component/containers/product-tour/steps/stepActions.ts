/*
 * Maps each named tour step to the state the workspace must be in and brings it there. The table
 * `actions` holds, per step, which panels stay open, whether the ledger is left filtered, and what
 * to show. `StepActions.runStepAction` reads one entry, closes everything else, brings back the
 * full ledger if an earlier step had narrowed it, and only then opens what the step needs. Much of
 * that work goes out as events on `EventBus`. One flag carries over from step to step, so calls
 * must run one after another.
 */
import '#containers/bulk/bulkTopics';
import type { TourStage } from '#containers/bulk/bulk-import/tour/tourStages';
import type { ManualEntryMode } from '#containers/input-ledger/entryModes';
import type { GraphView } from '#containers/transaction-graphs/graphTabs';
import { EventBus } from '#core/eventBus';
import { animationsDone } from '../run/animationsDone';
import { patience } from '../run/patience';
import { showDeferredPayment, showEntry, showSpending } from './entryActions';
import { showBudgets, showLoanList, showLoans, showNewBudget, showPanel } from './planningActions';
import { closePanels, press, uncoverWorkspace, type Kept } from './clearWorkspace';

/**
 * All three are optional, so `{}` is a full entry: the step only clears the workspace and opens
 * nothing.
 */
interface Action {
  /** Stays open, because the step shows more of it. */
  keeps?: Kept;
  /** Leaves the ledger with some of its rows. */
  filters?: boolean;
  /**
   * May return a promise or nothing; the runner awaits either, so an entry that hands back no
   * promise is not waited for.
   */
  show?(): unknown;
}

const entry = (mode: ManualEntryMode): Action => ({ keeps: 'manual', show: () => showEntry(mode) });
/**
 * `animate: false` asks for the graph without its own motion. No `keeps` is set, so every panel is
 * closed first.
 */
const graph = (view: GraphView): Action => ({
  show: () => patience()(EventBus.emitAsync('TransactionGraphs:SelectView', { view, animate: false, refreshGraph: true })),
});
/**
 * All stages keep `bulk`, so going from one stage to the next leaves that panel standing and only
 * the event changes what it shows.
 */
const importStage = (stage: TourStage): Action => ({
  keeps: 'bulk',
  show: () => EventBus.emitAsync('BulkImport:ProductTourStep', { stage }),
});
/**
 * The optional `show` runs right after the event is emitted, and its result is dropped: a promise
 * returned there would not be awaited. Only `docsOnPage` passes one, to set `open` on the outline
 * if it is in the page by then.
 */
const guide = (docsKey: string, show?: () => unknown): Action => ({
  keeps: 'docs',
  show: () => {
    EventBus.emit('Docs:Open', { docsKey });
    show?.();
  },
});
const settingsTab = (tab: string): Action => ({ keeps: 'settings', show: () => EventBus.emitAsync('Settings:OpenTab', { tab }) });

/** What each step shows, in a workspace with nothing open but what is kept. */
const actions = {
  main: {},
  ledgerData: {},
  filters: { show: () => press('toolbarFilterToggle') },
  filterPresets: { show: () => press('toolbarPresetToggle') },
  ledgerMenu: { show: showLedgerMenu },
  manualSpending: { keeps: 'manual', show: showSpending },
  dpa: { keeps: 'manual', show: showDeferredPayment },
  manualIncome: entry('income'),
  manualCredit: entry('creditRepay'),
  manualRestEasy: entry('restEasy'),
  fetch: { show: showBankActivity },

  bulkImport: { show: () => EventBus.emitAsync('Bulk:OpenImport') },
  bulkImportSeed: importStage('seed'),
  bulkImportConnections: importStage('mapping'),
  bulkImportIfBlock: importStage('ifBlock'),
  bulkImportLabels: importStage('labels'),
  bulkImportCategories: importStage('categories'),
  bulkImportReview: importStage('review'),
  bulkEdit: { show: () => EventBus.emitAsync('Bulk:OpenEdit', { ledger: 'Spending', name: 'Pret A Manger' }) },

  graphTabs: graph('cashflow'),
  cashflow: graph('cashflow'),
  restEasyHeader: {},
  restEasyGraph: graph('restEasy'),
  restEasyLedgerData: { filters: true, show: showReserveMovements },
  gaussian: graph('gaussian'),
  heatmap: graph('heatmap'),
  portfolio: {},
  investmentBar: {},
  netWorth: {},

  budget: { show: () => showPanel('showBudgetsContainer') },
  budgetExpanded: { keeps: 'budget', show: showBudgets },
  budgetCreate: { keeps: 'budget', show: showNewBudget },
  sinkingFund: { show: () => showPanel('showSinkingFunContainer') },
  loans: { show: () => showPanel('showLoansContainer') },
  loansExpanded: { keeps: 'loans', show: () => showLoans('analytics') },
  loanEntries: { keeps: 'loans', show: showLoanList },
  loanInputs: { keeps: 'loans', show: () => showLoans('loans') },
  loanRefinance: { keeps: 'loans', show: () => showLoans('refinance') },
  loanRepayments: { filters: true, show: showLoanPayments },
  loanPayments: entry('loanRepay'),

  recentChanges: { show: () => EventBus.emitAsync('RecentChanges:Open') },
  monthlyReport: { show: () => EventBus.emitAsync('MonthlyReport:OpenLatest') },
  docs: guide('documentationIntro'),
  docsSearch: guide('documentationIntro'),
  docsBrowse: guide('documentationIntro'),
  docsOnPage: guide('transactionLedger', () => document.getElementById('docsOutline')?.setAttribute('open', '')),
  docsArticle: guide('transactionLedger'),
  docsTourButton: guide('transactionLedger'),

  settingsCategories: settingsTab('categories'),
  settingsFinance: settingsTab('finance'),
  settingsServices: settingsTab('connected-accounts'),
  settingsInterface: settingsTab('interface'),
  settingsAccount: settingsTab('account'),
  settingsShortcuts: settingsTab('shortcuts'),
  settingsHelp: settingsTab('help'),
  bugReport: settingsTab('bug-report'),
  logoutInfo: {},
  finish: {},
} satisfies Record<string, Action>;

/**
 * Derived from the table's keys, which `satisfies` leaves exact. A step or scope that names an
 * unknown action therefore fails to compile, and a new action needs its entry above.
 */
export type StepAction = keyof typeof actions;

/** Brings the workspace to what a step talks about, whichever step was shown before. */
export class StepActions {
  /**
   * Whether the step last run left the ledger filtered. It outlives a single call, since the step
   * that filters is not the one that tidies up.
   */
  #isFiltered = false;

  async runStepAction(name: StepAction): Promise<void> {
    // The annotation widens the entry to `Action`; without it the exact types of entries such as
    // `{}` have no `keeps` or `show` to read.
    const { keeps, filters = false, show }: Action = actions[name];
    // Read before anything closes or opens, while the focus is still where the user left it.
    const focused = document.activeElement;
    closePanels(keeps);
    await uncoverWorkspace(keeps);
    // Restores only on the way out of a filtered step: `restEasyLedgerData` sets the flag, `main`
    // after it resets the ledger once, and the step after `main` skips this. It must come before
    // `show`, which may act on the ledger.
    if (this.#isFiltered && !filters) await showWholeLedger();
    // Set before `show` is awaited, so if that fails halfway through filtering, the next
    // unfiltered step still resets the ledger.
    this.#isFiltered = filters;
    await show?.();
    await animationsDone();
    // What opens takes the focus, and whoever goes on with Back would lose it.
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  }

  /**
   * Keeps no panel, and leaves the ledger's filter and its flag as they are.
   */
  closeTransientPanels(): void {
    closePanels();
  }
}

async function showLedgerMenu(): Promise<void> {
  const menu = document.querySelector<HTMLElementTagNameMap['custom-select']>('#selectLedger');
  menu?.openDropdown();
  // Nobody has to keep the pointer over it while they read.
  menu?.stopDropdownMouseTracking();
}

/**
 * One `patience()` wraps both calls, and the refresh is awaited first so that the review opens
 * after it.
 */
async function showBankActivity(): Promise<void> {
  const read = patience();
  await read(EventBus.emitAsync('BankSync:Refresh'));
  await read(EventBus.emitAsync('BankSync:OpenReview', { activity: 'bank' }));
}

async function showReserveMovements(): Promise<void> {
  const filters = document.querySelector<HTMLElementTagNameMap['custom-select']>('#selectCategory');
  if (filters) filters.value = ['restEasy::all'];
  // The value is set first, so listeners read the new choice. The event is sent by hand because
  // setting a value from code fires none on native controls, and it bubbles to reach listeners
  // further up.
  filters?.dispatchEvent(new Event('change', { bubbles: true }));
  await showLedgerAnew();
}

async function showLoanPayments(): Promise<void> {
  EventBus.emit('ToolBar:ApplyLoanFilter');
  await showLedgerAnew();
}

async function showWholeLedger(): Promise<void> {
  press('restFilterOptions');
  await showLedgerAnew();
}

/**
 * Asks for the list again and then scrolls to its top, in that order, so that the new rows are
 * seen from the first one. Shared by both filtered views and by the reset.
 */
async function showLedgerAnew(): Promise<void> {
  await patience()(EventBus.emitAsync('Financial:SpendingList', { animateList: false }));
  document.getElementById('transactionListScroll')?.scrollTo({ top: 0, behavior: 'instant' });
}
