import type { LedgerEntry } from '#domain/ledger/entry';
import { ledgerMatcher } from '#domain/ledger/matching';
import { ALL_MONTHS, ALL_YEARS, type ProcessTransactionsQuery } from '#domain/ledger/query';
import type { ProcessTransactionsReply } from '#domain/ledger/replies';
import { searchableText } from '#domain/ledger/search';
import type { Answer } from '#core/apiClient';
import { EventBus } from '#core/eventBus';
import { FinancialState } from '#core/financialState';
import { LumetoService } from '#core/lumetoService';
import { sameList } from '#core/selections';
import { getStored, tryStored } from '#core/storage';
import { getAppliedVersion, isUnread } from '#core/storeVersions';
import { UserState } from '#core/userState';
import type { BankImportPresentation } from '../bankReview/bankImportPresentation';
import { isLedgerChanging } from '../changes/ledgerMutations';
import type { ListRevealAnimation, RevealContext } from '../listRevealAnimation';
import { failedState } from '../rows/emptyStates';
import { TransactionRowTemplates } from '../rows/transactionRowTemplates';
import { hasLedgerList, showLedgerRows } from './ledgerList';
import { LedgerRows } from './ledgerRows';
import { applyLedgerTotals, recountLedgerTotals } from './ledgerTotals';
import { LoanLedger } from './loanLedger';
import { getRestEasyTransactionEntries, shownKinds, stripRestEasyFiltersFromGroups, stripRestEasyFiltersFromSelection } from './reserveRows';
import { sameRows } from './sameRows';
import { SessionTransactionOrder } from './sessionTransactionOrder';
import { SummaryPanel } from './summaryPanel';
import { chosenFilters, getToolbarDateFilters, matchesScope, readToolbarFilters, type LedgerFilterState } from './toolbarFilters';

export interface TransactionEngineOptions {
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

type Processed = Answer<ProcessTransactionsReply>;

/** A burst of changes, such as a word being typed, asks the server once. */
const burst = 250;

/**
 * Shows the ledger as the tool bar wants it. What the page holds is listed at
 * once; the server's answer then brings the totals, and the rows if they differ.
 */
export class TransactionEngine {
  readonly summary: SummaryPanel;
  readonly #lumetoService = new LumetoService();
  readonly #loanLedger = new LoanLedger(this.#lumetoService);
  readonly #order = new SessionTransactionOrder();
  readonly #bankImports?: BankImportPresentation;
  readonly #animation?: ListRevealAnimation;
  /** The ledger's rows as they were last listed. */
  #listed: readonly LedgerEntry[] = [];
  /** All that the list was drawn from; the view comes first. */
  #drawnFrom: readonly unknown[] = [];
  #localChanges = 0;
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
    const isCurrent = (): boolean => !context || this.#animation!.isCurrent(context);
    const isListed = !isUnread('transactions');
    const reading = this.#read(state, isCurrent, refreshRestEasy);
    // Its failure is met below, after the rows that are here already.
    reading.catch(() => {});
    try {
      if (isListed && !(await this.#list(state, this.#storedEntries(state), context))) return;
      const reply = await reading;
      if (!isCurrent()) return;
      if (reply?.success || reply?.stale) await this.#apply(reply as ProcessTransactionsReply, state, isListed ? undefined : context);
      else if (!isListed) this.#showFailure(context);
    } catch (failure) {
      if (!isListed && isCurrent()) this.#showFailure(context);
      throw failure;
    }
  }

  /** Lists what the stores hold, without a request. False while the page has no list. */
  renderLocalSpendingList(): boolean {
    this.#localChanges++;
    if (!hasLedgerList()) return false;
    const state = readToolbarFilters();
    this.#draw(state, this.#storedEntries(state));
    return true;
  }

  /** Null for a load that was overtaken, or whose answer is older than what the page shows. */
  async #read(state: LedgerFilterState, isCurrent: () => boolean, refreshRestEasy: boolean): Promise<Processed | null> {
    const sinceLast = performance.now() - this.#lastLoad;
    this.#lastLoad = performance.now();
    if (sinceLast < burst) await new Promise((resolve) => setTimeout(resolve, burst));
    if (!isCurrent()) return null;
    const changes = this.#localChanges;
    const [reply] = await Promise.all([
      this.#lumetoService.processTransactions(toQuery(state), getAppliedVersion('transactions')),
      this.#loanLedger.refresh(),
      refreshRestEasy && this.#refreshRestEasy(),
    ]);
    // Whoever changes the ledger loads it again when the change is through.
    return changes === this.#localChanges && !isLedgerChanging() ? reply : null;
  }

  async #refreshRestEasy(): Promise<void> {
    try {
      const reply = await this.#lumetoService.getComputedRestEasy();
      if (!reply?.success || !Array.isArray(reply.entries)) return;
      if (!sameRows(reply.entries, FinancialState.REST_EASY.ENTRY)) FinancialState.REST_EASY.ENTRY = reply.entries;
    } catch (failure) {
      console.warn('Failed to refresh Rava Devi transaction rows', failure);
    }
  }

  #storedEntries(state: LedgerFilterState): LedgerEntry[] {
    if (!shownKinds(state).ledger) return [];
    const isShown = ledgerMatcher(toLedgerQuery(state), UserState.CARDS, rememberedText);
    return FinancialState.TRANSACTION.LIST.filter(isShown);
  }

  /** False when a newer load has taken over. */
  async #list(state: LedgerFilterState, entries: readonly LedgerEntry[], context?: RevealContext): Promise<boolean> {
    if (context && !(await this.#animation!.exit(context))) return false;
    recountLedgerTotals();
    this.#draw(state, entries);
    if (context) this.#animation!.reveal(context);
    return true;
  }

  async #apply(reply: ProcessTransactionsReply, state: LedgerFilterState, context?: RevealContext): Promise<void> {
    const { data, credit, globalTotals, subscriptionTracking } = reply;
    const { TRANSACTION, CREDIT } = FinancialState;
    const flags = { ...TRANSACTION.SUBSCRIPTION_FLAGS, ...subscriptionTracking?.transactionFlags };
    if (!sameRows([flags], [TRANSACTION.SUBSCRIPTION_FLAGS])) TRANSACTION.SUBSCRIPTION_FLAGS = flags;
    const entries = !data || !shownKinds(state).ledger || sameRows(data, this.#listed) ? this.#listed : data;
    if (context) await this.#list(state, entries, context);
    else this.#draw(state, entries);
    if (globalTotals) applyLedgerTotals(globalTotals);
    CREDIT.ENTRY = credit?.entries ?? [];
    CREDIT.CARD_BALANCES = credit?.cardBalances ?? [];
    tryStored(getCreditCardBalancesCacheKey(), JSON.stringify(CREDIT.CARD_BALANCES));
    EventBus.emit('Transaction:RenderCreditOutstandingCards');
    EventBus.emit('Financial:TotalsUpdated');
  }

  #draw(state: LedgerFilterState, ledgerEntries: readonly LedgerEntry[]): void {
    const { REST_EASY, TRANSACTION, LOANS, SINKING_FUND } = FinancialState;
    const view = JSON.stringify(state);
    const known = [TRANSACTION.SUBSCRIPTION_FLAGS, TRANSACTION.SUBSCRIPTION_DETAILS, LOANS.LIST, SINKING_FUND.COLOUR, UserState.MERCHANT_ICONS];
    const from = [view, ledgerEntries, REST_EASY.ENTRY, ...known];
    if (sameList(from, this.#drawnFrom)) return;
    const isNewView = view !== this.#drawnFrom[0];
    this.#drawnFrom = from;
    this.#listed = ledgerEntries;
    const entries = [...ledgerEntries, ...getRestEasyTransactionEntries(REST_EASY.ENTRY, state)];
    this.summary.renderFilterSummary(entries, state);
    if (!hasLedgerList()) return;
    const rows = new LedgerRows(entries, { order: this.#order, complete: (entry) => this.#complete(entry), emptyState: () => emptyState(state) });
    showLedgerRows(rows, isNewView);
    this.#bankImports?.scheduleVisibilityCheck();
  }

  #showFailure(context?: RevealContext): void {
    this.#drawnFrom = [];
    if (hasLedgerList()) showLedgerRows(new LedgerRows([], { order: this.#order, complete: (entry) => entry, emptyState: failedState }), true);
    this.#animation?.cancel(context);
  }

  #complete(entry: LedgerEntry): LedgerEntry & { sinkingFundColour?: string } {
    const [row] = this.#bankImports?.decorateEntries([entry]) ?? [entry];
    if (row.ledger === 'LoanRepay') {
      const { isArchived, isUnavailable } = this.#loanLedger.getLifecycle(row.loanId, row.isArchived);
      return { ...row, isArchived, isLoanLifecycleUnavailable: isUnavailable };
    }
    const sinkingFundColour = FinancialState.SINKING_FUND.COLOUR[row.sinkingFund ?? ''] ?? '';
    return row.ledger === 'Spending' ? { ...row, sinkingFundColour, subscription: getTransactionSubscription(row) } : row;
  }
}

/** The ledger is searched again with every letter typed. */
const texts = new WeakMap<LedgerEntry, string>();

function rememberedText(entry: LedgerEntry): string {
  let text = texts.get(entry);
  if (text === undefined) texts.set(entry, (text = searchableText(entry)));
  return text;
}

function toLedgerQuery(state: LedgerFilterState) {
  return {
    months: state.selectedMonths,
    years: state.selectedYears,
    search: state.search,
    searchFields: state.searchFields,
    filter: stripRestEasyFiltersFromSelection(state.filter),
    filterMode: state.filterMode,
    filterGroups: stripRestEasyFiltersFromGroups(state.filterGroups),
  };
}

function toQuery(state: LedgerFilterState): ProcessTransactionsQuery {
  const { months, years, search, searchFields, filter, filterMode, filterGroups } = toLedgerQuery(state);
  return {
    month: months,
    months,
    viewYear: years,
    viewYears: years,
    search,
    searchFields,
    filter,
    filterMode,
    filterGroups,
    includeDpaAllocations: false,
    currency: UserState.CURRENCY,
  };
}

function emptyState(state: LedgerFilterState) {
  const { dateMonth: month, selectedMonths: months, viewYear: year, selectedYears: years } = state;
  const isEverywhere = month === ALL_MONTHS && year === ALL_YEARS;
  if (state.search || chosenFilters(state).length > 0) return TransactionRowTemplates.emptyFilterState({ isEverywhere });
  return TransactionRowTemplates.emptyPeriodState({ month, months, year, years });
}

export function getCreditCardBalancesCacheKey(): string {
  return `transaction.credit.cardBalances.${getStored('userId')?.trim() || 'default'}`;
}

/** What is known of a recurring payment; the newest knowledge wins. */
export function getTransactionSubscription({ id = 0, subscription, isSubscription: state }: LedgerEntry): LedgerEntry['subscription'] {
  const { SUBSCRIPTION_FLAGS: flags, SUBSCRIPTION_DETAILS: details } = FinancialState.TRANSACTION;
  if (subscription || flags[id] || details[id]) return { ...subscription, ...flags[id], ...details[id] } as LedgerEntry['subscription'];
  if (state !== 'tracked' && state !== 'cancelled' && state !== 'alert') return undefined;
  return { label: 'SUB', tone: state, state, isTracked: state === 'tracked' };
}

