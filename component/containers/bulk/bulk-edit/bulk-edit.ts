import { Modal } from '#containers/shared-ui/modal';
import type { FieldValues } from '#containers/shared-ui/unfinished/formFields';
import { HalfTyped } from '#containers/shared-ui/unfinished/halfTyped';
import { formatCount, formatMoney } from '#core/amounts';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { keepFocus } from '#core/elements/keepFocus';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus, type Remover } from '#core/eventBus';
import '#core/ledger/ledgerTopics';
import { chosenFilters, readToolbarFilters } from '#core/ledger/toolbarFilters';
import { breathe, pause } from '#core/motion/motion';
import { MerchantResolver } from '#core/merchants/merchantResolver';
import { LumetoService } from '#core/service/lumetoService';
import { isTourActive } from '#core/service/tourGate';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import type { BulkLedger } from '#domain/ledger/bulk';
import type { BulkEditSeed } from '../bulkTopics';
import { BulkForm } from './bulkForm';
import { sendBulkChange, type Outcome } from './bulkSending';
import { describeDeletion, describeLeftOut } from './consequences';
import { DialogPosition } from './dialogPosition';
import { MatchedRows } from './matchedRows';
import type { BulkChange } from './rule';
import { emptyPreview, isSameSelection, selectEntries, type BulkPreview } from './selection';
import { StatusLine } from './statusLine';

const fadeMs = 100;
const nouns: Record<BulkLedger, [one: string, many: string]> = {
  Spending: ['spending transaction', 'spending transactions'],
  Income: ['income entry', 'income entries'],
  CreditRepay: ['credit repayment', 'credit repayments'],
};

/** Finds the rows that somebody means, shows exactly those, and changes or deletes them in one step. */
export class BulkEdit extends Container {
  static override readonly containerId = 'BulkEdit';

  readonly #service = new LumetoService();
  readonly #form = new BulkForm(new MerchantResolver(this.#service), () => {
    this.#status.clear();
    this.#refreshPreview();
  });
  readonly #position = new DialogPosition();
  readonly #rows = new MatchedRows();
  readonly #status = new StatusLine();
  readonly #modal = new Modal({
    id: 'bulkEditModal',
    closeButtonId: 'cancelBulkEdit',
    firstFocusId: 'bulkEditCurrentName',
    get fadeMs() {
      return isTourActive() ? 0 : fadeMs;
    },
    staysBesideClicks: true,
    onDismiss: () => void this.close(),
  });
  #preview: BulkPreview = emptyPreview;
  #isBusy = false;
  #subscriptions: Remover[] = [];

  override onInit(): void {
    this.#form.attach();
    HalfTyped.keep('bulkEdit', this);
    this.#position.attach();
    UiEvents.onClick('#bulkEditSubmit', () => this.submit());
    UiEvents.onClick('#bulkEditSelectionListToggle', () => {
      this.#rows.toggle();
      this.#position.keepInWindow();
      document.getElementById('bulkEditSelectionListPanel')!.scrollIntoView({ block: 'nearest' });
    });
    this.#subscriptions = [
      EventBus.subscribe('BulkEdit:Open', (seed) => this.open(seed ?? undefined)),
      EventBus.subscribe('BulkEdit:Close', () => this.close()),
      EventBus.subscribe('BulkEdit:Toggle', () => (this.#modal.isOpen ? this.close() : this.open())),
      // Somebody else may change the very rows that are chosen here.
      EventBus.subscribe('Financial:SpendingList', () => this.#modal.isOpen && !this.#isBusy && this.#refreshPreview()),
    ];
  }

  override onDestroy(): void {
    for (const unsubscribe of this.#subscriptions) unsubscribe();
    this.#modal.close();
  }

  open(seed?: BulkEditSeed): void {
    this.#modal.open();
    this.#position.restore();
    this.#rows.toggle(false);
    this.#form.reset(seed);
  }

  read(): FieldValues | undefined {
    return this.#modal.isOpen && !this.#isBusy ? this.#form.read() : undefined;
  }

  putBack(values: FieldValues): void {
    this.open();
    this.#form.putBack(values);
  }

  /** False while it has to stay; nothing when it wasn't open. */
  async close(): Promise<boolean | undefined> {
    if (!this.#modal.isOpen) return undefined;
    if (this.#isBusy) return false;
    this.#position.cancelDrag();
    this.#modal.close();
    if (!isTourActive()) await pause(fadeMs);
    return true;
  }

  async submit(): Promise<void> {
    if (this.#isBusy || !this.#modal.isOpen) return;
    const shown = this.#preview;
    this.#refreshPreview();
    const change = this.#form.readChange();
    const problem = isSameSelection(shown, this.#preview)
      ? this.#findProblem(change)
      : 'The selection has changed. Check it and try again.';
    if (problem) return this.#status.say(problem, { isError: true, ms: 7000 });

    const isDeletion = change.operation === 'delete';
    // The first field has the focus once nothing is left to send.
    const outcome = await keepFocus(async () => {
      this.#setBusy(true);
      this.#status.say(isDeletion ? 'Deleting matched transactions...' : 'Applying bulk update...');
      const sent = await this.#send(change);
      await breathe();
      this.#setBusy(false);
      this.#refreshPreview();
      return sent;
    }, 'bulkEditLedger');
    if (!outcome.isDone) this.#status.say(outcome.message, { isError: true, ms: 7000 });
    else this.#status.say(isDeletion ? 'Selected transactions deleted.' : 'Bulk edit applied.', { ms: 4400 });
  }

  /** News that leave the selection as it is are no reason to ask again. */
  async #send(change: BulkChange): Promise<Outcome> {
    const rule = this.#form.readRule();
    const shown = this.#preview;
    const outcome = await sendBulkChange(this.#service, rule, change, shown);
    if (outcome.isDone || !outcome.hasMovedOn) return outcome;
    const now = this.#select(change);
    return isSameSelection(shown, now) ? sendBulkChange(this.#service, rule, change, now) : outcome;
  }

  #setBusy(isBusy: boolean): void {
    this.#isBusy = isBusy;
    document.getElementById('bulkEditBody')!.inert = isBusy;
    for (const id of ['bulkEditSubmit', 'cancelBulkEdit']) (document.getElementById(id) as HTMLButtonElement).disabled = isBusy;
  }

  #select(change: BulkChange): BulkPreview {
    const { selectedMonths: months, selectedYears: years, search, searchFields } = readToolbarFilters();
    const view = { months, years, search, searchFields };
    return selectEntries(FinancialState.TRANSACTION.LIST, this.#form.readRule(), change, { view, cards: UserState.CARDS });
  }

  #refreshPreview(): void {
    const change = this.#form.readChange();
    const preview = this.#select(change);
    const confirmation = document.getElementById('bulkDeleteConfirm') as HTMLInputElement;
    // Whoever understood what goes has to see it again when it is something else.
    if (change.operation === 'update' || !isSameSelection(this.#preview, preview)) confirmation.checked = false;
    this.#preview = preview;
    const { entries, total } = preview;
    const { ledger, scope } = this.#form.readRule();
    UiElement.getId('bulkEditPreviewCount').text(`${formatCount(entries.length)} ${nouns[ledger][entries.length === 1 ? 0 : 1]} selected`);
    UiElement.getId('bulkEditPreviewTotal').text(formatMoney(total));
    if (change.operation === 'delete')
      UiElement.getId('bulkDeleteWarningCopy').text(describeDeletion(entries, FinancialState.TRANSACTION.LIST, UserState.CARDS));
    const isFiltered = scope === 'currentView' && chosenFilters(readToolbarFilters()).length > 0;
    const notes = [isFiltered ? 'Filters don’t count here: use the fields above.' : '', describeLeftOut(preview.leftOut)];
    const leftOut = document.getElementById('bulkEditLeftOut')!;
    leftOut.textContent = notes.filter(Boolean).join(' ');
    leftOut.hidden = leftOut.textContent === '';
    this.#rows.show(entries);

    const problem = this.#findProblem(change);
    this.#status.hint(problem ?? '');
    (document.getElementById('bulkEditSubmit') as HTMLButtonElement).disabled = this.#isBusy || problem !== null;
    this.#position.keepInWindow();
  }

  /** What is missing before anything can be sent. */
  #findProblem({ operation, updates }: BulkChange): string | null {
    const { error, entries } = this.#preview;
    if (error) return error;
    if (entries.length === 0) return 'No transactions match the current selection.';
    if (operation === 'update') return Object.keys(updates).length > 0 ? null : 'Choose at least one field to update.';
    const isUnderstood = (document.getElementById('bulkDeleteConfirm') as HTMLInputElement).checked;
    return isUnderstood ? null : 'Confirm the permanent deletion warning.';
  }
}
