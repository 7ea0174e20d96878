import '#containers/shared-ui/date/customDate';
import '#containers/shared-ui/select/customSelect';
import { HalfTyped } from '#containers/shared-ui/unfinished/halfTyped';
import { UiElement } from '#core/elements/element';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus } from '#core/eventBus';
import { MerchantResolver } from '#core/merchants/merchantResolver';
import { bringIntoView } from '#core/motion/intoView';
import type { LumetoService } from '#core/service/lumetoService';
import type { BankReviewRow } from '#domain/bankRecords';
import type { BankAccount } from '#domain/banks';
import { BrokerageReview } from '../brokerageReview/brokerageReview';
import type { LedgerViews } from '../views/ledgerViews';
import { findAccountWithoutCard, isReserveUnlinked, renderAccountSummary, renderTabCounts } from './accountSummary';
import { changeSource } from './decisions/decisionContext';
import { RowFeedback } from './decisions/rowFeedback';
import type { FormContext } from './markup/detailForm';
import { OpenRecords } from './openRecords';
import { ReconciliationTab } from './reconciliationTab';
import { RecordControls } from './recordControls';
import { BankActivity } from './records/bankActivity';
import { ReviewLoans } from './records/loans';
import type { ReviewFilter } from './records/recordPages';
import { accountName } from './records/recordWords';
import { ReviewChoices, type Choice } from './records/reviewChoices';
import { ReviewList } from './reviewList';
import { ReviewSummary } from './reviewSummary';

const listId = 'bankSyncReviewList';

/** Where banks and brokerages have something to ask: the views "Bank activity" and "Brokerage activity" of the ledger's column. */
export class BankSyncReview {
  readonly #loans: ReviewLoans;
  readonly #choices: ReviewChoices;
  readonly #feedback = new RowFeedback();
  readonly #activity: BankActivity;
  readonly #brokerage: BrokerageReview;
  readonly #records: OpenRecords;
  readonly #list: ReviewList;
  readonly #summary: ReviewSummary;
  readonly #tab: ReconciliationTab;
  readonly #controls: RecordControls;
  /** The ledger isn't drawn anew under the review, but once it shows again. */
  #hasLedgerNews = false;
  #unsubscribers: (() => void)[] = [];

  constructor(
    lumetoService: LumetoService,
    private readonly views: LedgerViews,
  ) {
    this.#loans = new ReviewLoans(lumetoService);
    this.#choices = new ReviewChoices(this.#loans, (row) => this.#accountOf(row)?.configuredCard ?? null);
    this.#brokerage = new BrokerageReview(lumetoService, () => this.#showCounts());
    this.#activity = new BankActivity(lumetoService, {
      readOthers: () => Promise.all([this.#loans.read(), this.#brokerage.refresh()]),
      onChange: () => this.#render(),
    });
    this.#records = new OpenRecords({
      choices: this.#choices,
      contextOf: (row) => this.#formContext(row),
      feedback: this.#feedback,
      merchants: new MerchantResolver(lumetoService),
      onSuggestion: (row, suggestion) => this.#controls.takeSuggestion(row, suggestion),
      onResize: () => this.#list.refreshHeights(),
    });
    this.#list = new ReviewList(this.#activity, this.#choices, this.#records, this.#feedback);
    this.#summary = new ReviewSummary(this.#activity, this.#brokerage);
    this.#tab = new ReconciliationTab(views);
    const context = { lumetoService, activity: this.#activity, choices: this.#choices, feedback: this.#feedback };
    this.#controls = new RecordControls(context, this.#list, this.#records, () => this.#isShown);
  }

  attachListeners(): void {
    this.#addViews();
    this.#brokerage.attachListeners();
    this.#tab.attachListeners();
    this.#controls.attachListeners(listId);
    UiElement.onEvent('bankSyncReviewRetry', 'click', 'reviewRetry', () => this.#activity.refresh());
    UiElement.onEvent('chooseBankCard', 'click', 'reviewCard', () => this.#chooseCard());
    UiElement.onEvent('bankSyncAccountSelect', 'change', 'reviewAccount', () => this.#selectAccount());
    UiEvents.onClick('.bankSyncFilterTab', (_event, { dataset }) =>
      this.#showFilter(dataset.bank_sync_filter === 'history' ? 'history' : 'needs_review'),
    );
    this.#subscribe();
  }

  async initialise(): Promise<void> {
    HalfTyped.keep<[string, Choice][]>('bankReview', {
      read: () => this.#choices.read(),
      putBack: (choices) => {
        this.#choices.putBack(choices);
        this.#render();
      },
    });
    HalfTyped.keep('brokerageReview', this.#brokerage);
    await this.#activity.refresh();
    if (this.#activity.accounts.length === 0) return;
    // Written while nobody waits, the first records show at once.
    const writing = requestIdleCallback(() => this.#list.render());
    this.#unsubscribers.push(() => cancelIdleCallback(writing));
  }

  /** For the ledger and the subscriptions, whenever they are shown. */
  tellLedger(): void {
    if (!this.#hasLedgerNews) return;
    this.#hasLedgerNews = false;
    EventBus.emit('Financial:SpendingList', { source: 'bank_sync_action_deferred' });
  }

  destroy(): void {
    for (const unsubscribe of this.#unsubscribers.splice(0)) unsubscribe();
    this.#summary.drop();
    this.#list.destroy();
    this.#brokerage.forget();
  }

  #addViews(): void {
    this.views.add('bank', {
      summary: ['bankActivitySummary'],
      panels: ['bankSyncReviewPanel'],
      list: { contentId: listId, viewportId: 'bankSyncReviewScroll', tableId: 'bankSyncReviewPanel' },
      render: () => this.#render(),
    });
    this.views.add('brokerage', {
      summary: ['brokerageActivitySummary', 'brokerageActivityPanel'],
      panels: [],
      render: () => this.#brokerage.render(),
    });
  }

  #subscribe(): void {
    const refresh = () => void this.#activity.refresh();
    this.#unsubscribers = [
      EventBus.batchSubscribe('LinkedBank:NewBank LinkedBank:Revoked LinkedBank:BankStateUpdated Portfolio:Invalidated', refresh),
      EventBus.subscribe('BankSync:Refresh', (request) => this.#activity.refresh({ rejectOnError: request?.rejectOnError === true })),
      EventBus.subscribe('BankSync:SettingChosen', (change) => void (change.inHand = this.#choices.inHand())),
      EventBus.subscribe('BankSync:OpenReview', (request) => this.#openReview(request)),
      EventBus.subscribe('BankSync:OpenActivity', () => this.views.setView('bank')),
      EventBus.subscribe('BankSync:OpenCashflow', () => this.views.setView('cashflow')),
      EventBus.subscribe('Realtime:ResourcesChanged', ({ source, resources }) => {
        if (source !== changeSource || !resources.includes('transactions')) return;
        this.#hasLedgerNews = true;
        if (!['bank', 'brokerage'].includes(this.views.activeView)) this.tellLedger();
      }),
      EventBus.subscribe('Transaction:RenderCreditOutstandingCards', () => this.#isShown && this.#list.render()),
      EventBus.subscribe('BankSync:ProductTourCapture', (snapshot) => (snapshot.transactionView = this.views.activeView)),
      EventBus.subscribe('BankSync:ProductTourReset', () => this.#startAnew()),
      EventBus.subscribe('BankSync:ProductTourReveal', ({ view = 'cashflow' }) => {
        const isEmpty = ['bank', 'brokerage'].includes(view) && !this.#hasSomething;
        return this.views.setView(isEmpty ? 'cashflow' : view, { refresh: true });
      }),
    ];
  }

  get #isShown(): boolean {
    return this.views.activeView === 'bank';
  }

  get #hasSomething(): boolean {
    return (
      this.#activity.accounts.length > 0 ||
      this.#activity.loadError !== '' ||
      this.#brokerage.rows.length > 0 ||
      this.#brokerage.error !== ''
    );
  }

  /** The tour's samples go, and what the user has typed stays. */
  async #startAnew(): Promise<void> {
    this.#activity.forget();
    this.#brokerage.forget();
    await this.#activity.refresh();
  }

  #accountOf({ accountId }: BankReviewRow): BankAccount | undefined {
    return this.#activity.accounts.find((account) => account.accountId === accountId);
  }

  #formContext(row: BankReviewRow): FormContext {
    const { accounts } = this.#activity;
    const accountLabel = accountName(this.#accountOf(row), accounts);
    return { accountLabel, entersSavings: isReserveUnlinked(accounts), choices: this.#choices, loans: this.#loans };
  }

  #render(): void {
    renderAccountSummary(this.#activity);
    renderTabCounts(this.#activity);
    for (const tab of document.querySelectorAll<HTMLElement>('.bankSyncFilterTab')) {
      const isActive = tab.dataset.bank_sync_filter === this.#activity.filter;
      tab.classList.toggle('isActive', isActive);
      tab.ariaPressed = String(isActive);
    }
    if (this.#isShown) this.#list.render();
    this.#showCounts();
  }

  #showCounts(): void {
    const { bank, brokerage } = this.#summary.counts;
    this.#tab.showCounts(bank, brokerage);
    void this.#summary.publish();
  }

  async #showFilter(filter: ReviewFilter): Promise<void> {
    this.#list.scrollToTop();
    await this.#activity.show({ filter });
  }

  #selectAccount(): void {
    const accountId = UiElement.getValue('bankSyncAccountSelect')?.trim() ?? '';
    if (accountId === this.#activity.accountId) return;
    this.#list.scrollToTop();
    void this.#activity.show({ accountId });
  }

  async #chooseCard(): Promise<void> {
    const accountId = findAccountWithoutCard(this.#activity)?.accountId;
    // By the time that somebody is back here the button may be gone.
    this.#list.focusRecord('');
    await EventBus.emitAsync('LinkedBank:OpenSettingsConnection');
    if (accountId) EventBus.emit('BankSync:ChooseCard', accountId);
  }

  async #openReview({ activity, accountId = '', bankImportId = '' }: ReviewRequest = {}): Promise<void> {
    bringIntoView('transaction-container');
    const { bank, brokerage } = this.#summary.counts;
    const isBrokerage = activity ? activity === 'brokerage' : bank === 0 && brokerage > 0;
    if (isBrokerage) return this.views.setView('brokerage');
    await this.views.setView('bank');
    await this.#activity.show({ filter: 'needs_review', ...(bankImportId && { accountId }) });
    if (!bankImportId) return;
    await this.#activity.refresh();
    if ((await this.#openRecord(bankImportId)) || (await this.#openRecord(bankImportId, 'history'))) return;
    await this.#activity.show({ filter: 'needs_review' });
  }

  /** False for a record that the tab doesn't list. */
  async #openRecord(bankImportId: string, filter: ReviewFilter = 'needs_review'): Promise<boolean> {
    await this.#activity.show({ filter });
    const id = this.#activity.list.representativeOf(bankImportId);
    const element = await this.#list.reveal(id);
    const row = this.#list.recordOf(id);
    if (!element || !row) return false;
    if (!this.#choices.isOpen(id)) this.#records.toggle(element, row);
    return true;
  }
}

interface ReviewRequest {
  activity?: 'bank' | 'brokerage';
  accountId?: string;
  bankImportId?: string;
}

declare module '#core/eventBus' {
  interface Topics {
    'BankSync:OpenCashflow': void;
    'BankSync:ProductTourCapture': { transactionView?: string };
    'BankSync:ProductTourReset': void;
    'BankSync:ProductTourReveal': { view?: string };
  }
}
