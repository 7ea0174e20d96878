import { selectAtFirstPress } from '#containers/shared-ui/control/typing';
import '#containers/shared-ui/date/customDate';
import '#containers/shared-ui/select/customSelect';
import { HalfTyped } from '#containers/shared-ui/unfinished/halfTyped';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { sendByEnter } from '#core/elements/lineOfText';
import { MoneyField } from '#core/elements/moneyField';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus, type Remover } from '#core/eventBus';
import '#core/ledger/ledgerTopics';
import { regionOptions } from '#core/regionOptions';
import { LumetoService } from '#core/service/lumetoService';
import { MerchantResolver } from '#core/merchants/merchantResolver';
import { CreditCards } from './creditCards';
import { correctMainAccount } from './entries/countedTwice';
import { LedgerInserts } from './entries/ledgerInserts';
import { EntryAdding } from './entryAdding';
import { EntryForm, typedFields } from './entryForm';
import { entryModes, isEntryMode, type ManualEntryMode } from './entryModes';
import { anchorPanels, EntryPanel } from './entryPanel';
import { FundChoice } from './fundChoice';
import { putEntryBack, readEntry, type BegunEntry } from './keptEntry';
import { ManualLoanRepayment } from './manualLoanRepayment';
import { MerchantIconPreview } from './merchantIconPreview';
import { MerchantField } from './merchantField';
import { PaymentSpread } from './paymentSpread';
import { SpentDateInput } from './spentDateInput';

declare module '#core/eventBus' {
  interface Topics {
    'InputLedger:ManualEntryReady': void;
    'InputLedger:OpenManual': { mode: string };
    'Shortcut:ToggleTransInputs': string;
    'SinkingFund:Change': void;
  }
}

/** Where the user puts payments into the ledger by hand. */
export class InputLedger extends Container {
  static override readonly containerId = 'InputLedger';

  readonly #lumetoService = new LumetoService();
  readonly #inserts = new LedgerInserts(this.#lumetoService);
  readonly #merchants = new MerchantField(new MerchantResolver(this.#lumetoService));
  readonly #panel = new EntryPanel();
  readonly #cards = new CreditCards(this.#lumetoService, () => EntryForm.mode === 'creditRepay' && this.#panel.isOpen);
  readonly #loans = new ManualLoanRepayment(this.#lumetoService, this.#inserts);
  readonly #adding = new EntryAdding(this.#inserts, this.#loans, () => this.#merchants.forgetChoices());
  /** What stands above it may grow a moment after the window has changed. */
  readonly #mainArea = new ResizeObserver(anchorPanels);
  #subscriptions: Remover[] = [];

  override onInit(): void {
    this.#cards.restore();
    this.#subscriptions = [
      EventBus.subscribe('InputLedger:ManualEntryReady', () => this.#initialise()),
      EventBus.subscribe('InputLedger:CorrectMainAccount', () => correctMainAccount(this.#lumetoService)),
      EventBus.subscribe('InputLedger:OpenManual', ({ mode }) => this.#open(mode)),
      EventBus.subscribe('Review:SessionReady', () => this.#inserts.goOn()),
      EventBus.subscribe('Shortcut:ToggleTransInputs', (mode) => this.#toggle(mode)),
      EventBus.subscribe('SinkingFund:Change', () => FundChoice.update()),
      EventBus.subscribe('Loans:Change', () => this.#offerLoans({ isBegun: true })),
      EventBus.batchSubscribe('Financial:SpendingList Transaction:RenderCreditOutstandingCards Transaction:RefreshCreditBalances', () =>
        this.#cards.render(),
      ),
      EventBus.subscribe('Transaction:SyncCreditPage', () => this.#cards.sync()),
    ];
  }

  override afterInit(): void {
    UiEvents.onClick('#addToLedger', () => this.#adding.add());
    UiEvents.onClick('#addCreditCashAdvance', () => this.#adding.addCashAdvance());
    UiEvents.onClick('#closeManualEntries', () => this.#close());
    UiEvents.onClick('#applyDpa', () => PaymentSpread.apply());
    UiEvents.onClick('#useDpa', () => PaymentSpread.toggle());
    UiEvents.onClick('#closeDpa', () => PaymentSpread.reset());
    UiEvents.onClick('.creditOutstandingCard', (_event, card) => {
      this.#cards.choose(card);
      this.#adding.beginNext();
    });
    UiElement.onEvent(document, 'keydown', 'entryPanel', (event) => this.#panel.followKey(event, () => this.#close()));
    const main = document.querySelector('.main');
    if (main) this.#mainArea.observe(main);
  }

  override onDestroy(): void {
    this.#mainArea.disconnect();
    for (const unsubscribe of this.#subscriptions) unsubscribe();
  }

  /** Once the form stands in the page. */
  #initialise(): void {
    SpentDateInput.begin();
    MoneyField.mark('inputAmount', {
      get noMinus() {
        return entryModes[EntryForm.mode].noMinus;
      },
    });
    this.#loans.initialise();
    UiElement.getId('merchantRegion').addOptions(regionOptions());
    UiEvents.onChange('cardType', () => FundChoice.followCard(), 'change');
    UiEvents.onChange('category', () => EntryForm.followMovement(), 'change');
    UiElement.onEvent('dpaDurationInput', 'keydown', 'dpaApply', applyByEnter, { key: 'Enter' });
    UiElement.onEvent('applyDpaContainer', 'keydown', 'dpaCancel', cancelSpread, { key: 'Escape' });
    UiElement.onEvent('dpaDurationInput', 'input', 'dpaMonths', () => PaymentSpread.followMonths());
    for (const id of ['inputAmount', SpentDateInput.id])
      UiElement.onEvent(id, 'input', 'dpaSchedule', () => PaymentSpread.followAmountAndDate());
    this.#merchants.attach();
    for (const id of ['merchantInput', 'inputAmount']) {
      const field = document.getElementById(id) as HTMLInputElement;
      selectAtFirstPress(field, undefined, () => this.#adding.isFirstPress(field));
    }
    // Whoever comes back to an open form may type on where the focus has stayed.
    for (const id of typedFields) UiElement.onEvent(id, 'beforeinput', 'entryDate', () => this.#followToday());
    UiElement.onEvent('addToLedgerInputs', 'focusin', 'entryIsCurrent', () => {
      this.#followToday();
      EntryForm.offerChoices();
      FundChoice.update();
    });
    UiElement.onEvent('addToLedgerInputs', 'input', 'entryTyped', ({ target }) => this.#adding.beginNext((target as HTMLElement).id));
    // A field of text tells of its change only when it is left: by then the entry may have been added.
    UiElement.onEvent('addToLedgerInputs', 'change', 'entryChosen', ({ target }) => {
      if (!(target as HTMLElement).matches('input, textarea')) this.#adding.beginNext();
    });
    sendByEnter('addToLedgerInputs');
    MerchantIconPreview.reset({ animate: false });
    EntryForm.configure(EntryForm.mode);
    anchorPanels();
    HalfTyped.keep<BegunEntry>('entry', {
      read: () => (this.#panel.isOpen && !this.#adding.isSent ? readEntry() : undefined),
      putBack: (entry) => this.#putBack(entry),
      close: () => this.#close(),
    });
  }

  /** Leaves a form alone that is open for such an entry already. */
  #open(mode: string): void {
    const wanted = isEntryMode(mode) ? mode : EntryForm.mode;
    if (!this.#panel.isOpen || wanted !== EntryForm.mode) this.#show(wanted);
  }

  #toggle(mode: string): void {
    if (this.#panel.isOpen && mode === EntryForm.mode) this.#close();
    else this.#open(mode);
  }

  /** An empty form for such an entry. */
  #show(mode: ManualEntryMode, loanId?: number): void {
    anchorPanels();
    this.#adding.beginNext();
    if (!this.#panel.isOpen) SpentDateInput.begin();
    this.#panel.open();
    EntryForm.empty();
    this.#merchants.forgetChoices();
    EntryForm.configure(mode);
    this.#followToday();
    this.#cards.render();
    this.#cards.sync();
    this.#loans.renderBreakdown();
    this.#offerLoans({ wanted: loanId, isBegun: false });
    EntryForm.focus();
  }

  /** What was typed goes with the form: it is emptied when it opens again, and nobody sees it change while it fades. */
  #close(): void {
    PaymentSpread.reset();
    this.#panel.close();
  }

  /** The form keeps what it has stored, and the date stays with a row of entries; but not until the next morning. */
  #followToday(): void {
    SpentDateInput.followToday(this.#adding.isAtRest ? [] : typedFields);
  }

  /** The last payment of a loan ends it, and another one may have been added. */
  #offerLoans(payment: { wanted?: number; isBegun: boolean }): void {
    if (this.#panel.isOpen && EntryForm.mode === 'loanRepay') void this.#loans.offerLoans(payment);
  }

  #putBack(entry: BegunEntry): void {
    this.#show(entry.mode, Number(new Map(entry.values).get('manualLoanSelect')));
    putEntryBack(entry);
    if (entry.icon) this.#merchants.showIcon(entry.icon);
    this.#loans.renderBreakdown();
  }
}

function applyByEnter(event: KeyboardEvent): void {
  // The same key would press the button that has the focus next.
  event.preventDefault();
  PaymentSpread.apply();
}

function cancelSpread(event: KeyboardEvent): void {
  // The form below stays.
  event.preventDefault();
  PaymentSpread.reset();
}
