import '#containers/shared-ui/date/customDate';
import '#containers/shared-ui/select/customSelect';
import { BegunWork } from '#containers/shared-ui/unfinished/begunWork';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { isLineOfText } from '#core/elements/lineOfText';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus, type Remover } from '#core/eventBus';
import '#core/ledger/ledgerTopics';
import { regionOptions } from '#core/regionOptions';
import { LumetoService } from '#core/service/lumetoService';
import { isTourActive } from '#core/service/tourGate';
import { MerchantResolver } from '#core/merchants/merchantResolver';
import { CreditCards } from './creditCards';
import { LedgerInserts } from './entries/ledgerInserts';
import type { KeptSending } from './entries/newEntries';
import { EntryAdding } from './entryAdding';
import { EntryForm, typedFields } from './entryForm';
import { isEntryMode, type ManualEntryMode } from './entryModes';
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
    /** What has been begun is taken down in the snapshot, with the way to put it back. */
    'InputLedger:ProductTourCapture': { putEntryBack?: () => void };
    'Shortcut:ToggleTransInputs': string;
    'SinkingFund:Change': void;
  }
}

/** Over a new start of the workspace. */
interface KeptEntries {
  /** The one in the form comes last. */
  entries: BegunEntry[];
  sending?: KeptSending;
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
  /** Entries of other kinds that were left half typed while the form was open. */
  readonly #setAside = new Map<ManualEntryMode, BegunEntry>();
  #subscriptions: Remover[] = [];

  override onInit(): void {
    this.#cards.restore();
    this.#subscriptions = [
      EventBus.subscribe('InputLedger:ManualEntryReady', () => this.#initialise()),
      EventBus.subscribe('InputLedger:OpenManual', ({ mode }) => this.#open(mode)),
      EventBus.subscribe('InputLedger:ProductTourCapture', (snapshot) => (snapshot.putEntryBack = this.#keepEntry())),
      EventBus.subscribe('Workspace:KeepWork', (work) => (work.entries = this.#keepEntries())),
      EventBus.subscribe('Review:SessionReady', () => BegunWork.goOn<KeptEntries>('entries', (kept) => this.#goOn(kept))),
      EventBus.subscribe('Shortcut:ToggleTransInputs', (mode) => this.#toggle(mode)),
      EventBus.subscribe('SinkingFund:Change', () => FundChoice.update()),
      EventBus.subscribe('Loans:Change', () => this.#followLoans()),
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
    UiEvents.onClick('.creditOutstandingCard', (_event, card) => this.#cards.choose(card));
    UiElement.onEvent(document, 'keydown', 'entryPanel', (event) => this.#panel.followKey(event, () => this.#leave()));
    UiElement.onEvent(window, 'resize', 'anchorEntryPanels', anchorPanels);
  }

  override onDestroy(): void {
    for (const unsubscribe of this.#subscriptions) unsubscribe();
  }

  /** Once the form stands in the page. */
  #initialise(): void {
    SpentDateInput.begin();
    UiElement.getId('inputAmount').setInputBehaviour('num');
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
    // Whoever comes back to an open form may type on where the focus has stayed.
    for (const id of typedFields) UiElement.onEvent(id, 'beforeinput', 'entryDate', () => this.#followToday());
    UiElement.onEvent('addToLedgerInputs', 'focusin', 'entryIsCurrent', () => {
      this.#followToday();
      EntryForm.offerChoices();
      FundChoice.update();
    });
    for (const type of ['input', 'change']) UiElement.onEvent('addToLedgerInputs', type, 'entryTyped', () => this.#adding.beginNext());
    UiElement.onEvent('addToLedgerInputs', 'keydown', 'entryKeys', (event) => addByEnter(event), { key: 'Enter' });
    MerchantIconPreview.reset({ animate: false });
    EntryForm.configure(EntryForm.mode);
    anchorPanels();
  }

  /** Leaves a form alone that is open for such an entry already. */
  #open(mode: string): void {
    const wanted = isEntryMode(mode) ? mode : EntryForm.mode;
    if (!this.#panel.isOpen || wanted !== EntryForm.mode) this.#show(wanted);
  }

  #toggle(mode: string): void {
    const wanted = isEntryMode(mode) ? mode : EntryForm.mode;
    if (this.#panel.isOpen && wanted === EntryForm.mode) this.#leave();
    else this.#show(wanted);
  }

  #show(mode: ManualEntryMode): void {
    anchorPanels();
    this.#putAside();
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
    void this.#takeUp(mode);
    EntryForm.focus();
  }

  /** The form keeps what it has stored, and the date stays with a row of entries; but not until the next morning. */
  #followToday(): void {
    SpentDateInput.followToday(this.#adding.isAtRest ? [] : typedFields);
  }

  #putAside(): void {
    if (this.#panel.isOpen && !this.#adding.isStored && !isTourActive()) this.#setAside.set(EntryForm.mode, readEntry());
  }

  async #takeUp(mode: ManualEntryMode): Promise<void> {
    const offered = mode === 'loanRepay' ? this.#loans.offerLoans() : undefined;
    const entry = this.#setAside.get(mode);
    if (!entry || isTourActive()) return;
    this.#setAside.delete(mode);
    this.#putBack(entry);
    const { typed } = EntryForm;
    await offered;
    // Its loan can only be chosen now.
    if (offered && typed === EntryForm.typed) this.#putBack(entry);
  }

  #putBack(entry: BegunEntry): void {
    putEntryBack(entry);
    if (entry.icon) this.#merchants.showIcon(entry.icon);
    this.#loans.renderBreakdown();
  }

  /** The last payment of a loan ends it, and another one may have been added. */
  #followLoans(): void {
    if (this.#panel.isOpen && EntryForm.mode === 'loanRepay') void this.#loans.offerLoans();
  }

  #keepEntry(): () => void {
    const { isOpen } = this.#panel;
    const entry = readEntry();
    const putIconBack = MerchantIconPreview.keep();
    const putLoansBack = this.#loans.keep();
    return () => {
      putLoansBack();
      putEntryBack(entry);
      putIconBack();
      this.#loans.renderBreakdown();
      if (isOpen) this.#panel.open();
      this.#followLoans();
    };
  }

  #keepEntries(): KeptEntries | undefined {
    const { isStored, isOnItsWay } = this.#adding;
    const entries = [...this.#setAside.values()];
    if (this.#panel.isOpen && !isStored && !isOnItsWay) entries.push(readEntry());
    const sending = this.#inserts.keep();
    return entries.length > 0 || sending ? { entries, sending } : undefined;
  }

  /** With what was half typed or on its way when the workspace ended. */
  #goOn({ entries, sending }: KeptEntries): void {
    if (sending) this.#inserts.goOn(sending);
    for (const entry of entries) if (isEntryMode(entry.mode)) this.#setAside.set(entry.mode, entry);
    this.#showLatest();
  }

  /** True when an entry had been set aside. Tours open and close the form for themselves. */
  #showLatest(): boolean {
    const latest = [...this.#setAside.keys()].at(-1);
    if (!latest || isTourActive()) return false;
    this.#show(latest);
    return true;
  }

  /** Nothing that was typed goes with a key. */
  #leave(): void {
    if (this.#adding.isStored) this.#close();
  }

  /** Another entry that was left half typed comes back first: hidden, it would be forgotten. */
  #close(): void {
    EntryForm.empty();
    if (!this.#showLatest()) this.#panel.close();
  }
}

/** Enter in a field adds the entry, as the button does. */
function addByEnter(event: KeyboardEvent): void {
  if (event.defaultPrevented || event.isComposing || !isLineOfText(event)) return;
  event.preventDefault();
  document.getElementById('addToLedger')?.click();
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
