import { EventBus } from '#core/eventBus';
import { applyLedgerTotals, recountLedgerTotals } from '#core/ledger/ledgerTotals';
import {
  chosenFilters,
  getToolbarDateFilters,
  matchesScope,
  readToolbarFilters,
  type LedgerFilterState,
} from '#core/ledger/toolbarFilters';
import type { Markup } from '#core/markup';
import { drawFirst, framePainted } from '#core/motion/drawingTurns';
import { pause } from '#core/motion/motion';
import type { Answer } from '#core/service/apiClient';
import { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import { readFresh } from '#core/state/fresh';
import { sameList } from '#core/state/selections';
import { getStored, tryStored } from '#core/state/storage';
import { getAppliedVersion, isUnread } from '#core/state/storeVersions';
import { contract } from '#domain/api/contract';
import type { LedgerEntry } from '#domain/ledger/entry';
import { ALL_MONTHS, ALL_YEARS } from '#domain/ledger/query';
import type { ProcessTransactionsReply } from '#domain/ledger/replies';
import { EditedRow } from '../editing/editedRow';
import type { BankImportPresentation } from '../interactions/bankImportPresentation';
import type { ListRevealAnimation, RevealContext } from '../listRevealAnimation';
import { failedState } from '../rows/emptyStates';
import { TransactionRowTemplates } from '../rows/transactionRowTemplates';
import { announceCashFlow } from './cashFlowNews';
import { IdleWork } from './idleWork';
import { hasLedgerList, showLedgerRows } from './ledgerList';
import { findNewestEntries, findStoredEntries, forgetOldTexts, textOf, toProcessQuery } from './ledgerQuery';
import { LedgerRows } from './ledgerRows';
import { LoanLedger } from './loanLedger';
import { getRestEasyTransactionEntries, shownKinds } from './reserveRows';
import { addKnowledge, rowSources } from './rowKnowledge';
import { sameRows } from './sameRows';
import { SessionTransactionOrder } from './sessionTransactionOrder';
import { SummaryPanel } from './summaryPanel';

interface TransactionEngineOptions {
  bankImportPresentation?: BankImportPresentation;
  /** The headline counts up only once the workspace shows. */
  deferSummaryHeadlineReveal?: boolean;
  transactionListAnimation?: ListRevealAnimation;
}

export interface LedgerLoadOptions {
  animateList?: boolean;
  /** Reads the reserve's movements anew. */
  refreshRestEasy?: boolean;
}

interface ReadOptions {
  isCurrent: () => boolean;
  refreshRestEasy: boolean;
  /** Resolves once the list can take the answer. */
  whenListed: () => Promise<unknown>;
}

/** A view of the ledger, ready to be shown. */
interface Draft {
  state: LedgerFilterState;
  /** All that it was made from; the view itself comes first. */
  from: readonly unknown[];
  ledgerEntries: readonly LedgerEntry[];
  entries: readonly LedgerEntry[];
  rows: LedgerRows;
  /** Only its newest days, and in the next frame all of it. */
  isBeginning?: boolean;
}

/** A burst of changes, such as a word being typed, asks the server once. */
const burst = 250;

/**
 * Shows the ledger as the tool bar wants it. What the page holds is listed at
 * once; the server's answer then confirms the sums, and brings rows only where
 * the page's own are older.
 */
export class TransactionEngine {
  readonly summary: SummaryPanel;
  readonly #lumetoService = new LumetoService();
  readonly #loanLedger = new LoanLedger(this.#lumetoService);
  readonly #order = new SessionTransactionOrder();
  readonly #bankImports?: BankImportPresentation;
  readonly #animation?: ListRevealAnimation;
  /** The first search and the first look at all years needn't wait for it. */
  readonly #preparation = new IdleWork<LedgerEntry>((entries) => {
    this.#order.observe(entries);
    entries.forEach(textOf);
  });
  #shown: Draft | null = null;
  /** The view whose sums stand above the list. */
  #summed: Draft | null = null;
  #lastLoad = Number.NEGATIVE_INFINITY;

  constructor({ bankImportPresentation, deferSummaryHeadlineReveal = true, transactionListAnimation }: TransactionEngineOptions = {}) {
    this.#bankImports = bankImportPresentation;
    this.#animation = transactionListAnimation;
    this.summary = new SummaryPanel({ deferHeadlineReveal: deferSummaryHeadlineReveal });
    EventBus.subscribe('Transaction:OrderIdentityConfirmed', (entry) => this.#order.confirmIdentity(entry));
  }

  readonly getToolbarDateFilters = getToolbarDateFilters;
  readonly matchesScope = matchesScope;

  /** Loads the ledger for the tool bar's months, years, search and filters. Rejects when the server can't be reached. */
  async setupSpending({ animateList = true, refreshRestEasy = true }: LedgerLoadOptions = {}): Promise<void> {
    const state = readToolbarFilters();
    const { selectedMonths: months, selectedYears: years, search, searchFields, filter, filterMode, filterGroups } = state;
    const context = this.#animation?.begin({ animateList, filter, filterGroups, filterMode, months, search, searchFields, years });
    const isCurrent = (): boolean => this.#isCurrent(context);
    const isListed = !isUnread('transactions');
    let listing = Promise.resolve(true);
    const reading = this.#read(state, { isCurrent, refreshRestEasy, whenListed: () => listing });
    // Its failure is met below, after the rows that are here already.
    reading.catch(() => {});
    if (isListed) drawFirst((listing = this.#listStored(state, context)));
    try {
      if (!(await listing)) return;
      const reply = await reading;
      if (!isCurrent()) return;
      if (reply) announceCashFlow(state, reply);
      if (reply?.success || reply?.stale) this.#apply(reply as ProcessTransactionsReply, state);
      else if (!isListed) this.#showFailure();
      if (!isListed && context) this.#animation!.reveal(context);
    } catch (failure) {
      if (isCurrent()) announceCashFlow(state);
      if (!isListed && isCurrent()) {
        this.#showFailure();
        this.#animation?.cancel(context);
      }
      throw failure;
    }
  }

  /** Everything that follows from the ledger but its rows. */
  async refreshFigures(): Promise<void> {
    recountLedgerTotals();
    EventBus.emit('Financial:TotalsUpdated', { localOnly: true });
    const state = readToolbarFilters();
    const ask = () => this.#lumetoService.processTransactions(toProcessQuery(state), getAppliedVersion('transactions'));
    const reply = await readFresh(contract['POST /api/transaction/process'].signedBy, ask).catch(() => null);
    if (!reply) return;
    announceCashFlow(state, reply);
    if (reply.success || reply.stale) this.#applyFigures(reply as ProcessTransactionsReply);
  }

  /** After a change of the ledger in the stores: lists it without a request. False while the page has no list. */
  renderLocalSpendingList(): boolean {
    if (!hasLedgerList()) return false;
    const state = readToolbarFilters();
    this.#show(this.#compose(state, findStoredEntries(state)));
    return true;
  }

  /** After news about the listed rows, such as who their subscriptions are. */
  renderRowsAnew(): void {
    const shown = this.#shown;
    if (shown && !shown.isBeginning) this.#show(this.#compose(shown.state, shown.ledgerEntries));
  }

  #isCurrent(context?: RevealContext): boolean {
    return !context || this.#animation!.isCurrent(context);
  }

  /** Null for a load that was overtaken. */
  async #read(
    state: LedgerFilterState,
    { isCurrent, refreshRestEasy, whenListed }: ReadOptions,
  ): Promise<Answer<ProcessTransactionsReply> | null> {
    const sinceLast = performance.now() - this.#lastLoad;
    this.#lastLoad = performance.now();
    // What somebody types shows first.
    await pause(sinceLast < burst ? burst : 0);
    if (!isCurrent()) return null;
    const others = Promise.all([this.#loanLedger.refresh(), refreshRestEasy && this.#refreshRestEasy()]);
    return readFresh(contract['POST /api/transaction/process'].signedBy, async () => {
      const reply = await this.#lumetoService.processTransactions(toProcessQuery(state), getAppliedVersion('transactions'));
      // A change may still overtake the answer while it waits to be shown.
      await Promise.all([others, whenListed()]);
      return reply;
    });
  }

  async #refreshRestEasy(): Promise<void> {
    try {
      const reply = await readFresh(['restEasy'], () => this.#lumetoService.getComputedRestEasy());
      if (!reply?.success || !Array.isArray(reply.entries)) return;
      if (!sameRows(reply.entries, FinancialState.REST_EASY.ENTRY)) FinancialState.REST_EASY.ENTRY = reply.entries;
    } catch (failure) {
      console.warn('Failed to refresh Rava Devi transaction rows', failure);
    }
  }

  /** False when a newer load has taken over. */
  async #listStored(state: LedgerFilterState, context?: RevealContext): Promise<boolean> {
    const leaving = context ? this.#animation!.exit(context) : true;
    // The old rows begin to fade, what is typed has its rows in view, and news leave the frame to whoever else hears of them.
    if (context?.animate === false && !this.#isShown(state)) this.#showNewest(state);
    if (context) await framePainted();
    const stores = storedLists();
    let draft = this.#compose(state, findStoredEntries(state));
    // Every step is a good part of a frame's work, and somebody may be typing.
    await pause();
    if (!(await leaving) || !this.#isCurrent(context)) return false;
    if (!sameList(stores, storedLists())) draft = this.#compose(state, findStoredEntries(state));
    this.#showRows(draft);
    if (context) this.#animation!.reveal(context);
    forgetOldTexts(FinancialState.TRANSACTION.LIST);
    this.#preparation.start(FinancialState.TRANSACTION.LIST);
    // Rows that move, and figures that count, in one frame would make it a long one.
    await (context?.animate ? framePainted() : pause());
    this.#showSummary();
    // No letter of a search has to wait for totals that it can't change.
    await framePainted();
    recountLedgerTotals();
    EventBus.emit('Financial:TotalsUpdated', { localOnly: true });
    return true;
  }

  #isShown(state: LedgerFilterState): boolean {
    return this.#shown?.from[0] === JSON.stringify(state);
  }

  /** At least the rows in view: the rest of them may take longer than a frame. */
  #showNewest(state: LedgerFilterState): void {
    if (!this.#shown) return;
    const { newest, moreFollow } = findNewestEntries(state);
    const draft = this.#compose(state, newest);
    if (draft) this.#showRows({ ...draft, isBeginning: moreFollow });
  }

  #apply(reply: ProcessTransactionsReply, state: LedgerFilterState): void {
    const { data, subscriptionTracking } = reply;
    const { TRANSACTION } = FinancialState;
    const flags = subscriptionTracking?.transactionFlags ?? {};
    const known = Object.keys(flags).map((id) => TRANSACTION.SUBSCRIPTION_FLAGS[id]);
    if (!sameRows(Object.values(flags), known)) TRANSACTION.SUBSCRIPTION_FLAGS = { ...TRANSACTION.SUBSCRIPTION_FLAGS, ...flags };
    const listed = this.#shown?.ledgerEntries ?? [];
    this.#show(this.#compose(state, !data || !shownKinds(state).ledger || sameRows(data, listed) ? listed : data));
    this.#applyFigures(reply);
  }

  #applyFigures({ credit, globalTotals }: ProcessTransactionsReply): void {
    const { CREDIT } = FinancialState;
    if (globalTotals) applyLedgerTotals(globalTotals);
    if (credit) {
      CREDIT.ENTRY = credit.entries;
      CREDIT.CARD_BALANCES = credit.cardBalances;
      tryStored(getCreditCardBalancesCacheKey(), JSON.stringify(credit.cardBalances));
    }
    EventBus.emit('Transaction:RenderCreditOutstandingCards');
    EventBus.emit('Financial:TotalsUpdated');
  }

  /** Null when that is what the page shows already. */
  #compose(state: LedgerFilterState, found: readonly LedgerEntry[]): Draft | null {
    const listed = this.#shown?.ledgerEntries ?? [];
    const ledgerEntries = sameList(found, listed) ? listed : found;
    const movements = FinancialState.REST_EASY.ENTRY;
    const from = [JSON.stringify(state), ledgerEntries, movements, EditedRow.current, ...rowSources()];
    // What was only the beginning may turn out to be all, and still has the room of more.
    if (this.#shown && !this.#shown.isBeginning && sameList(from, this.#shown.from)) return null;
    const entries = [...ledgerEntries, ...getRestEasyTransactionEntries(movements, state)];
    return { state, from, ledgerEntries, entries, rows: this.#createRows(entries, () => emptyState(state)) };
  }

  #createRows(entries: readonly LedgerEntry[], empty: () => Markup): LedgerRows {
    const complete = (entry: LedgerEntry) => addKnowledge(this.#bankImports?.decorateEntries([entry])[0] ?? entry, this.#loanLedger);
    return new LedgerRows(entries, { order: this.#order, complete, emptyState: empty, standsAlone: EditedRow.standsAlone });
  }

  #show(draft: Draft | null): void {
    this.#showRows(draft);
    this.#showSummary();
  }

  /** Its rows may be shown already, by a load that was overtaken before it came to their sums. */
  #showSummary(): void {
    if (!this.#shown || this.#shown === this.#summed) return;
    this.#summed = this.#shown;
    this.summary.renderFilterSummary(this.#shown.entries, this.#shown.state);
  }

  #showRows(draft: Draft | null): void {
    if (!draft) return;
    const isNewView = draft.from[0] !== this.#shown?.from[0];
    this.#shown = draft;
    if (!hasLedgerList()) return;
    showLedgerRows(draft.rows, isNewView, draft.isBeginning);
    this.#bankImports?.scheduleVisibilityCheck();
  }

  #showFailure(): void {
    this.#shown = null;
    if (hasLedgerList()) showLedgerRows(this.#createRows([], failedState), true);
  }
}

/** Every change of them makes new ones. */
function storedLists(): unknown[] {
  return [FinancialState.TRANSACTION.LIST, FinancialState.REST_EASY.ENTRY, EditedRow.current];
}

function emptyState(state: LedgerFilterState): Markup {
  const { dateMonth: month, selectedMonths: months, viewYear: year, selectedYears: years } = state;
  const isEverywhere = month === ALL_MONTHS && year === ALL_YEARS;
  if (state.search || chosenFilters(state).length > 0) return TransactionRowTemplates.emptyFilterState({ isEverywhere });
  const hasMore = FinancialState.TRANSACTION.LIST.length + FinancialState.REST_EASY.ENTRY.length > 0;
  return TransactionRowTemplates.emptyPeriodState({ month, months, year, years, hasMore });
}

function getCreditCardBalancesCacheKey(): string {
  return `transaction.credit.cardBalances.${getStored('userId')?.trim() || 'default'}`;
}
