import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { isField } from '#core/elements/field';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus } from '#core/eventBus';
import { openMerchantSite } from '#core/hostBridge';
import type { ScopeChange, SpendingListRequest } from '#core/ledger/ledgerTopics';
import { showTransactionWarning } from '#core/ledger/transactionWarning';
import { breathe } from '#core/motion/motion';
import { LumetoService } from '#core/service/lumetoService';
import { LedgerDeletion } from './changes/ledgerDeletion';
import { EditEngine } from './editing/editEngine';
import { keepBadgeFocus } from './subscriptions/keepBadgeFocus';
import { SubscriptionList } from './subscriptions/subscriptionList';
import { SubscriptionTracker } from './subscriptions/subscriptionTracker';
import { TransactionEngine, type LedgerLoadOptions } from './engine/transactionEngine';
import { BadgeCards } from './interactions/badgeCards';
import { BankImportPresentation } from './interactions/bankImportPresentation';
import { BrokerageTrades, changeBrokeragePurchase } from './interactions/brokerageTrades';
import { DetachedOverlays } from './interactions/detachedOverlays';
import { answerEmptyState } from './interactions/emptyStateActions';
import { enterAtView } from './interactions/enterAtView';
import { RowMenus } from './interactions/rowMenus';
import { refreshTransactionDetailsHeight, TransactionDetails } from './interactions/transactionDetails';
import { refreshTransactionGroupHeight, transactionGroupToggle } from './interactions/transactionGroups';
import { ListRevealAnimation } from './listRevealAnimation';
import { BankSyncReview } from './bankReview/bankSyncReview';
import { LedgerViews } from './views/ledgerViews';
import { offeredActions } from './rows/rowActions';
import { MerchantIconFallback } from './rows/merchantIconFallback';

/** The ledger: the list of everything that moved money, and what can be done with its rows. */
export class Transaction extends Container {
  static override readonly containerId = 'Transaction';

  readonly #lumetoService = new LumetoService();
  readonly #listAnimation = new ListRevealAnimation({ deferInitialReveal: true });
  readonly #bankImports = new BankImportPresentation({ onSeen: (ids) => this.#lumetoService.markBankSyncTransactionsSeen(ids) });
  readonly #engine = new TransactionEngine({
    bankImportPresentation: this.#bankImports,
    transactionListAnimation: this.#listAnimation,
  });
  readonly #subscriptions = new SubscriptionTracker(this.#lumetoService);
  readonly #subscriptionList = new SubscriptionList((badge) => this.#overlays.returnFocus(badge));
  readonly #views = new LedgerViews();
  readonly #bankSync = new BankSyncReview(this.#lumetoService, this.#views);
  readonly #deletion = new LedgerDeletion(this.#lumetoService);
  readonly #edits = new EditEngine(this.#lumetoService, () => this.#engine.renderRowsAnew());
  readonly #overlays = new DetachedOverlays();
  readonly #menus = new RowMenus(this.#overlays);
  readonly #cards = new BadgeCards(this.#overlays);
  readonly #details = new TransactionDetails(() => this.#overlays.hideDetachedOverlay());
  readonly #trades = new BrokerageTrades(this.#lumetoService);
  readonly #subscriptionsToTopics = [
    EventBus.subscribe('Loader:RevealStart', ({ restoredWorkspace }) => {
      if (!restoredWorkspace) this.#reveal();
    }),
    EventBus.subscribe('Financial:SpendingList', (request) => this.#refresh(request)),
    EventBus.subscribe('Realtime:ResourcesChanged', ({ resources }) => {
      if (resources.includes('restEasy')) void this.#refresh({ refreshRestEasy: true });
    }),
    EventBus.subscribe('Spending:Search', (change) => this.#changeScope(change, { animateList: false })),
    EventBus.batchSubscribe('Spending:Filter FinancialMonth:Change FinancialYear:Change', (change) => this.#changeScope(change)),
    EventBus.batchSubscribe('HeatMap:SpendingMonth TransactionGraphs:DpaChanged', () => this.#changeScope()),
    EventBus.subscribe('Shortcut:SpendingMonth', () => this.#changeScope()),
    EventBus.subscribe('Shortcut:SaveEdit', () => this.#edits.saveTransactionEdit()),
    EventBus.subscribe('Transaction:EditOpening', ({ place }) => this.#edits.editOpening(place)),
    EventBus.subscribe('SubscriptionTracking:Updated', () => {
      this.#overlays.hideDetachedOverlay('subscription-hover');
      keepBadgeFocus(
        () => this.#showSubscriptions(),
        (badge) => this.#overlays.returnFocus(badge),
      );
    }),
    EventBus.subscribe('Transaction:GroupContentChanged', ({ group }) => refreshTransactionGroupHeight(group)),
    EventBus.subscribe('Transaction:DetailsContentChanged', ({ dropdown }) => refreshTransactionDetailsHeight(dropdown)),
  ];

  override onInit(): void {
    this.#attachListeners();
    new MerchantIconFallback().attachListeners();
    this.#bankImports.attachListeners();
    this.#edits.attachListeners();
    offeredActions.add('edit').add('track');
    this.#addViews();
    this.#bankSync.attachListeners();
    void this.#load();
    void this.#bankSync.initialise();
  }

  override onDestroy(): void {
    for (const unsubscribe of this.#subscriptionsToTopics) unsubscribe();
    this.#listAnimation.destroy();
    this.#bankImports.destroy();
    this.#bankSync.destroy();
    this.#views.destroy();
    this.#edits.close();
  }

  #addViews(): void {
    this.#views.attachListeners();
    this.#views.add('cashflow', {
      summary: ['transactionCashflowSummary'],
      panels: ['transactionTable'],
      // Its own: the ledger's loads go on while the view changes.
      list: {},
      render: () => {
        this.#bankSync.tellLedger();
        this.#bankImports.scheduleVisibilityCheck();
      },
    });
    this.#views.add('subscriptions', {
      summary: ['subscriptionActivitySummary'],
      panels: ['subscriptionListPanel'],
      list: { contentId: 'subscriptionList', tableId: 'subscriptionListPanel', viewportId: 'subscriptionListScroll' },
      render: () => {
        this.#bankSync.tellLedger();
        this.#subscriptionList.render(this.#subscriptions.items);
      },
    });
  }

  /** With the subscriptions, whose badges the rows carry. */
  #load(options?: LedgerLoadOptions): Promise<void> {
    void this.#subscriptions.hydrate().then(async (hasNews) => {
      if (!hasNews) return;
      await breathe();
      this.#showSubscriptions();
    });
    return this.#show(options);
  }

  #showSubscriptions(): void {
    this.#engine.renderRowsAnew();
    this.#subscriptionList.render(this.#subscriptions.items);
  }

  #show(options?: LedgerLoadOptions): Promise<void> {
    return this.#engine.setupSpending(options).catch((failure) => console.warn('The ledger could not be brought up to date', failure));
  }

  #reveal(): void {
    this.#listAnimation.releaseInitialReveal();
    this.#engine.summary.requestTransactionSummaryHeadlineReveal();
    this.#bankImports.scheduleVisibilityCheck();
  }

  /** Whoever asks with `emitAsync` hears when the ledger is up to date. */
  async #refresh({
    skipTransactionRefresh,
    rowsWait,
    localOnly,
    animateList = false,
    refreshRestEasy = false,
  }: SpendingListRequest = {}): Promise<void> {
    if (skipTransactionRefresh) return;
    if (rowsWait) await this.#engine.refreshFigures();
    else if (localOnly) this.#engine.renderLocalSpendingList();
    else await this.#load({ animateList, refreshRestEasy });
  }

  #changeScope(change?: ScopeChange, options?: LedgerLoadOptions): void {
    if (change?.skipTransactionRefresh) return;
    this.#overlays.hideDetachedOverlay();
    void this.#show(options);
  }

  #attachListeners(): void {
    const hideOverlay = (): void => this.#overlays.hideDetachedOverlay();
    const openDetails = (event: MouseEvent): void => this.#details.handleTransactionRowClick(event);
    // Two quick clicks on a row are clicks, not a wish to select a word. In a field they are just that.
    const keepUnselected = (event: MouseEvent): void => {
      if (event.detail > 1 && !isField(event.target as Element)) event.preventDefault();
    };

    UiEvents.onClick('.transactionDropdownToggle', (_event, button) =>
      this.#details.toggleTransactionDetails(button.dataset.transaction_id),
    );
    UiEvents.onClick('.brokerageTradeToggle', (_event, toggle) => this.#trades.toggleBrokerageTradeDetails(toggle));
    UiEvents.onClick('.brokeragePurchaseArrow', (_event, arrow) => changeBrokeragePurchase(arrow));
    UiEvents.onClick('.rowDropDownMenuIcon', (event, icon) => this.#menus.rowDropdownToggle(icon, event.detail === 0));
    UiEvents.onClick('.transactionGroupSummary', transactionGroupToggle);
    UiEvents.onClick('.deleteSpendingRow', ({ detail }, button) => {
      if (!button.dataset.isAsked) return askOnceMore(button);
      // The other half of a double click.
      if (detail > 1) return;
      // The menu gives the focus back while its row is still there.
      hideOverlay();
      void this.#deletion.deleteTransaction(button);
    });
    UiEvents.onClick('.trackSubscription', (_event, button) => {
      // So does it here, before its buttons are disabled. A badge's card stays until there is an answer.
      this.#overlays.hideDetachedOverlay('menu');
      void this.#subscriptions.update(button);
    });
    UiEvents.onClick('.txWebsite', (_event, line) => openWebsite(line));
    UiEvents.onClick('.transactionEmptyStateAction', (_event, button) => answerEmptyState(button.dataset.transactionEmptyAction));

    UiElement.onEvent('transactionContent', 'click', 'ledgerRowClick', openDetails);
    UiElement.onEvent('subscriptionList', 'click', 'ledgerRowClick', openDetails);
    UiElement.onEvent('subscriptionList', 'mousedown', 'ledgerRowPress', keepUnselected);
    UiElement.onEvent('subscriptionListScroll', 'scroll', 'hideRowOverlay', () => this.#overlays.hideWhenScrolled(), { passive: true });
    UiElement.onEvent('transactionContent', 'mousedown', 'ledgerRowPress', keepUnselected);
    UiElement.onEvent('transactionContent', 'keydown', 'ledgerEntry', enterAtView, { key: 'Tab' });
    UiElement.onEvent('transactionListScroll', 'scroll', 'hideRowOverlay', () => this.#overlays.hideWhenScrolled(), { passive: true });
    UiElement.onEvent(window, 'resize', 'hideRowOverlay', hideOverlay);
    UiElement.onEvent(window, 'keydown', 'hideRowOverlay', hideOverlay, { key: 'Escape' });
    UiElement.onEvent(document, 'keydown', 'rowOverlayKeys', (event) => this.#overlays.handleKeydown(event));
    UiElement.onEvent(document, 'keydown', 'rowMenuKeys', (event) => this.#menus.handleKeydown(event));
    UiElement.onEvent(document, 'click', 'rowOverlayOutsideClick', (event) => this.#overlays.handleDetachedOverlayDocumentClick(event));
    UiElement.onEvent(document, 'pointerover', 'badgeHover', (event) => this.#cards.handleIndicatorMouseOver(event));
    UiElement.onEvent(document, 'focusin', 'badgeFocus', (event) => this.#cards.handleSubscriptionIndicatorFocus(event));
    UiElement.onEvent(document, 'keydown', 'badgeKeys', (event) => this.#cards.handleSubscriptionIndicatorKeydown(event));
    UiElement.onEvent(document, 'click', 'badgeClick', (event) => this.#cards.handleSubscriptionIndicatorClick(event));
  }
}

/** It lies right below "Edit", and nothing brings a payment back. */
function askOnceMore(button: HTMLElement): void {
  button.dataset.isAsked = 'true';
  button.querySelector('span')!.textContent += ' for Good?';
}

async function openWebsite({ dataset }: HTMLElement): Promise<void> {
  const isOpen = await openMerchantSite(dataset.merchant ?? '', dataset.website ?? '').catch(() => false);
  if (!isOpen) showTransactionWarning('Website unavailable', 'The merchant website could not be opened.');
}
