import { startAtLedger } from '#containers/shared-ui/dialogKeyboard';
import { HalfTyped } from '#containers/shared-ui/unfinished/halfTyped';
import { heldAtOpening } from '#containers/linked-brokerage/askAboutOpening';
import { describeHiddenRow, sayCountedTwice } from '#containers/input-ledger/entries/sayWhereItWent';
import { formatMoney } from '#core/amounts';
import { UiElement } from '#core/elements/element';
import { keepFocus } from '#core/elements/keepFocus';
import { isLineOfText } from '#core/elements/lineOfText';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus, type Topics } from '#core/eventBus';
import { changeLedger } from '#core/ledger/changeLedger';
import { readToolbarFilters } from '#core/ledger/toolbarFilters';
import { showTransactionWarning } from '#core/ledger/transactionWarning';
import { VirtualListRegistry } from '#core/lists/virtualListRegistry';
import { MerchantResolver, type MerchantSuggestion } from '#core/merchants/merchantResolver';
import { categoriesOf } from '#core/merchants/ownMerchants';
import { UNCONFIRMED } from '#core/service/lostAnswer';
import type { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import type { RowUpdates } from '#domain/api/ledgerChanges';
import { isBaselineIncome, type LedgerEntry, type LedgerKind } from '#domain/ledger/entry';
import { findOpeningDay, isUpToOpening } from '#domain/ledger/openingBalance';
import type { StoredRows } from '#domain/ledger/replies';
import { fromPence, toPence } from '#domain/money';
import { merchantIcons } from '../rows/icons';
import { editedKinds } from './editedKinds';
import { EditedRow } from './editedRow';
import type { EditField } from './editTemplates';
import { LoanPaymentEdit } from './loanPaymentEdit';
import { RowForm } from './rowForm';
import { followCard, readUpdates, toRequest } from './rowUpdates';

interface OpenEdit {
  /** The row's key in the list. */
  index: string;
  entry: LedgerEntry;
  form: RowForm;
  loan: LoanPaymentEdit | null;
  /** Another merchant's icon may stand in its place meanwhile. */
  icon: Element | null;
  /** In pixels from the top of the list. */
  place: number;
  /** What the form is to hold once the row comes into view: from before a tour or a new start of the page, or proposed. */
  typed?: (string | null)[];
  /** What was saved without success. */
  sent?: { updates: RowUpdates; text: string };
  /** Brings back what the ledger showed before it was opened for the user. */
  leave?: () => void;
}

/** What has been typed in a row, over a reload of the workspace. */
interface BegunEdit extends Pick<OpenEdit, 'index' | 'place'>, Pick<LedgerEntry, 'ledger' | 'id'> {
  typed: (string | null)[];
}

const warning = { title: 'Edit Failed', message: 'The transaction was not updated.' };

/** Edits one row of the ledger where it stands. */
export class EditEngine {
  readonly #merchants: MerchantResolver;
  #open: OpenEdit | null = null;
  /** Refused while somebody was typing in another row: each opens again once that one is done with. */
  #refused: OpenEdit[] = [];

  /** `redraw` brings the list's rows up to date, which held back while somebody was typing in one. */
  constructor(
    private readonly service: LumetoService,
    private readonly redraw: () => void,
  ) {
    this.#merchants = new MerchantResolver(service);
  }

  attachListeners(): void {
    HalfTyped.keep('edit', this);
    UiEvents.onClick('.editRow', (_event, { dataset }) => this.editTransaction(dataset));
    UiEvents.onClick('#saveTransactionEdit', () => this.saveTransactionEdit());
    UiEvents.onClick('#cancelTransactionEdit', () => this.cancelTransactionEdit());
    UiElement.onEvent('transactionContent', 'keydown', 'rowEditorKeys', (event) => this.#followKey(event));
    // The browser goes on from the field that has the focus by then.
    UiElement.onEvent(document, 'keydown', 'rowEditorTab', () => document.activeElement === document.body && this.#bringBack(), {
      key: 'Tab',
    });
  }

  read(): BegunEdit | undefined {
    if (!this.#open || !(this.#open.typed || this.#open.form.isChanged)) return undefined;
    const { index, place, form, entry, typed = form.typed } = this.#open;
    return { index, place, ledger: entry.ledger, id: entry.id, typed };
  }

  putBack(begun: BegunEdit): void {
    const entry = findEntry(begun.ledger, begun.id);
    if (!entry) return;
    const open = { ...openEdit(entry, begun.index, begun.place), typed: begun.typed };
    this.#begin(open);
    // It may have stood in a group, which is closed now.
    this.redraw();
    this.#bringBack();
    if (!open.form.element.isConnected) return warnOfUnsaved(entry, `Your changes to ${entry.name} aren’t saved yet.`);
    if (document.activeElement === document.body) open.form.focusFirst();
    findRow(open.index)?.scrollIntoView({ block: 'nearest' });
  }

  close(): void {
    if (this.#open) this.#end(this.#open);
  }

  /** Opens the opening balance. What a brokerage or savings held by then, and is missing there, is added in the form already. */
  async editOpening(place?: string): Promise<void> {
    const entry = FinancialState.TRANSACTION.LIST.find(isBaselineIncome);
    if (!entry || (await EventBus.emitAsync('Workspace:LeaveWork', { endsPage: false })).includes(false)) return;
    EventBus.emit('BankSync:OpenCashflow');
    const before: Topics['ToolBar:ProductTourCapture'] = {};
    EventBus.emit('ToolBar:ProductTourCapture', before);
    EventBus.emit('ToolBar:ShowDays', [entry.date]);
    // It may have been added since the notification.
    await Promise.all([EventBus.emitAsync('Financial:SpendingList'), EventBus.emitAsync('BrokerageCapital:Read')]);
    const amount = heldAtOpening(place);
    const row = { index: `income_${entry.id}`, flow: entry.ledger, db_id: String(entry.id) };
    const value = `${formatMoney(amount)} at ${place}`;
    const sum = fromPence(toPence(entry.amount) + toPence(amount)).toFixed(2);
    const note: EditField = { name: 'description', label: 'Now With', type: 'fixed', value };
    this.editTransaction(row, amount > 0 ? { note, amount: sum } : undefined);
    if (this.#open)
      this.#open.leave = () => {
        if (readToolbarFilters().search === entry.date) EventBus.emit('ToolBar:ProductTourRestore', before.filters);
      };
  }

  editTransaction({ index, flow, db_id }: DOMStringMap, proposed?: { note: EditField; amount: string }): void {
    const entry = findEntry(flow, Number(db_id));
    if (!index || !entry || !editedKinds[entry.ledger]) return;
    if (!this.#open?.form.isChanged) this.cancelTransactionEdit();
    if (this.#open) return this.#leadBack(this.#open);
    const open = openEdit(entry, index, 0, proposed ? [proposed.note] : []);
    if (proposed) open.typed = open.form.names.map((name) => (name === 'amount' ? proposed.amount : null));
    this.#begin(open);
    // The menu that was chosen from gives the focus back first.
    requestAnimationFrame(() => {
      if (this.#open !== open) return;
      open.form.focusFirst();
      findRow(index)?.scrollIntoView({ block: 'nearest' });
    });
  }

  /** Only one row is open at a time, and what was typed there isn't ours to drop. */
  #leadBack({ form, entry }: OpenEdit): void {
    const { name } = entry;
    requestAnimationFrame(() => {
      this.#bringBack();
      form.focusLast();
      form.element.scrollIntoView({ block: 'nearest' });
    });
    if (form.isBusy) showTransactionWarning('Still Saving', `Your changes to ${name} are on their way. Edit the next row after that.`);
    else warnOfUnsaved(entry, `Save or cancel your changes to ${name} first.`);
  }

  #begin(open: OpenEdit): void {
    this.#open = open;
    const isAlone = !findRow(open.index)?.closest('.transactionGroupRow');
    EditedRow.set({ row: open.entry, isAlone, mount: () => this.#mount(open) });
    this.#mount(open);
  }

  async saveTransactionEdit(): Promise<void> {
    const open = this.#open;
    if (!open || open.form.isBusy) return;
    EventBus.emit('Notification:DismissToast');
    this.#bringBack();
    if (open.typed) return this.#leadBack(open);
    if (open.loan) return this.#saveLoanPayment(open, open.loan);
    // Another device may have changed the rest of it since the editor opened.
    const entry = findEntry(open.entry.ledger, open.entry.id);
    if (!entry) {
      showTransactionWarning(warning.title, 'This entry is no longer in your ledger.');
      return this.cancelTransactionEdit();
    }
    const updates = readUpdates(open.form, entry);
    if (!updates) return;
    if (Object.keys(updates).length === 0) return this.cancelTransactionEdit();
    const row: LedgerEntry = { ...entry, ...(updates as Partial<LedgerEntry>), optimistic: true };
    if (entry.ledger === 'CreditRepay' && updates.card) row.name = updates.card;
    if (row.inOpening && row.inOpening !== 'twice')
      row.inOpening = isUpToOpening(row.date, findOpeningDay(FinancialState.TRANSACTION.LIST)) ? 'holds' : 'would';
    const { hasFocus } = open.form;
    this.#end(open);
    // Before the list is drawn anew, where the row may have no place any more.
    focusRow(open.index);
    const { title } = editedKinds[entry.ledger]!;
    const { name, card, date, amount, sinkingFund, category } = row;
    const saving = changeLedger({
      take: [entry],
      put: [row],
      alsoChanges: ['merchantMap'],
      // With another opening balance no payment counts twice any more.
      reads: isBaselineIncome(entry) ? ['transactions'] : [],
      send: () => this.service.edit({ id: entry.id!, tag: entry.ledger as LedgerKind, updates: toRequest(updates) }),
      // Another row may be open by then.
      warn: ({ message, isLost }) =>
        showTransactionWarning(isLost ? UNCONFIRMED : warning.title, `${entry.name}: ${message || warning.message}`),
      record: {
        title: `Edited ${title(row)}: ${name}`,
        amount,
        details: [date, entry.ledger === 'Income' ? category : card, sinkingFund && `Sinking fund: ${sinkingFund}`],
      },
    });
    this.#openRefused(hasFocus);
    const reply = await saving;
    if (reply.success) {
      if (!sayCountedTwice([row], reply, 'Entry Edited')) sayWhereItWent(row);
      return;
    }
    // What was typed is there for another try.
    this.#refused.push({ ...open, icon: null, sent: { updates, text: open.form.text } });
    this.#openRefused();
  }

  cancelTransactionEdit(): void {
    const open = this.#open;
    if (!open) return;
    const { hasFocus } = open.form;
    this.#end(open);
    if (hasFocus) focusRow(open.index);
    this.redraw();
    this.#openRefused(hasFocus);
  }

  #openRefused(takesFocus = false): void {
    const next = this.#open ? undefined : this.#refused.shift();
    if (!next) return;
    this.#begin(next);
    if (takesFocus) next.form.focusLast();
  }

  /** What is left of a loan is worked out by the server alone, so the editor stays until it has agreed. */
  async #saveLoanPayment(open: OpenEdit, loan: LoanPaymentEdit): Promise<void> {
    const payment = loan.read();
    if (!payment) return;
    const { total, ...updates } = payment;
    if (Object.keys(updates).length === 0) return this.cancelTransactionEdit();
    const { id, name, date } = open.entry;
    const { text } = open.form;
    const reply = await keepFocus(async () => {
      open.form.isBusy = true;
      const answer = await changeLedger({
        reads: ['loans', 'transactions'],
        alsoChanges: ['bankSync'],
        send: () => this.service.edit({ id: id!, tag: 'LoanRepay', updates }),
        warn: warning,
        record: { title: `Edited loan payment: ${name}`, amount: total, details: [updates.date ?? date] },
      });
      open.form.isBusy = false;
      return answer;
    });
    if (!reply.success) {
      open.sent = { updates, text };
      return;
    }
    if (this.#open === open) this.cancelTransactionEdit();
    const [stored] = (reply as StoredRows).stored ?? [];
    if (stored) sayWhereItWent(stored);
  }

  /** A row that was scrolled out of view has left the page, and the focus is nowhere. */
  #bringBack(): void {
    const scroller = document.getElementById('transactionListScroll');
    if (!this.#open || !scroller || this.#open.form.element.isConnected) return;
    scroller.scrollTop = this.#open.place;
    VirtualListRegistry.ID.TRANSACTION?.refresh();
  }

  #mount(open: OpenEdit): void {
    if (isStored(open)) return queueMicrotask(() => this.#open === open && this.cancelTransactionEdit());
    const row = findRow(open.index);
    if (row) open.place = placeOf(row);
    const entry = findEntry(open.entry.ledger, open.entry.id);
    if (!row && !entry) return this.#giveUp(open);
    if (entry && entry !== open.entry) {
      if (open.loan) open.loan.entry = entry;
      // Out of view until now, it begins with the row as it is.
      if (open.typed) Object.assign(open, openEdit(entry, open.index, open.place));
      else open.form.follow(editedKinds[entry.ledger]!.fields(entry));
    }
    if (entry) open.entry = entry;
    if (!row || row.contains(open.form.element)) return;
    row.classList.add('editingContainer');
    row.classList.toggle('brokerageEditing', Boolean(open.entry.brokerage));
    if (open.form.mount(row)) this.#prepare(open);
    if (open.typed) open.form.type(open.typed);
    delete open.typed;
    announceHeight(row);
  }

  /** Somebody has deleted the row elsewhere: without a word, what was typed would just be gone. */
  #giveUp(open: OpenEdit): void {
    this.#end(open);
    startAtLedger();
    showTransactionWarning(warning.title, `${open.entry.name} was deleted elsewhere and is no longer in your ledger.`);
  }

  #prepare({ form, loan, entry, index }: OpenEdit): void {
    loan?.prepare(this.service);
    const card = entry.ledger === 'Spending' ? form.control('card') : null;
    card?.addEventListener('change', () => followCard(form));
    if (card) followCard(form);
    const name = form.control('name');
    if (!(name instanceof HTMLInputElement)) return;
    const regionOf = () => String(form.value('region') || UserState.REGION || '');
    this.#merchants.attach({ input: name, resolveRegion: regionOf, onSelect: (suggestion) => this.#takeMerchant(form, index, suggestion) });
  }

  /** A merchant that is chosen from the list brings its icon, region and category. What was paid with stays: a name can't tell. */
  #takeMerchant(form: RowForm, index: string, suggestion: MerchantSuggestion): void {
    const region = suggestion.region || String(form.value('region') || UserState.REGION || '');
    const known = this.#merchants.getLocalMerchant(suggestion.name, region);
    const icon = findRow(index)?.querySelector<HTMLElement>('[data-merchant_icon]');
    if (icon && this.#open) {
      this.#open.icon ??= icon;
      const hash = UserState.INTERFACE.MERCHANT_ICON ? suggestion.hash : '';
      const holder = document.createElement('span');
      new UiElement(holder).html(merchantIcons(suggestion.name, index, region, hash));
      icon.replaceWith(...holder.children);
    }
    const wanted = {
      region: [suggestion.regionLabel || region],
      category: [suggestion.category || known.category, ...categoriesOf(suggestion.name)],
    };
    for (const [field, texts] of Object.entries(wanted)) {
      const select = form.control(field as keyof typeof wanted);
      const value = select && this.#merchants.resolveSelectValue(select.id, ...texts);
      if (value && value !== select.value) new UiElement(select).value(value).trigger('change');
    }
  }

  #end({ index, form, icon, leave }: OpenEdit): void {
    this.#open = null;
    EditedRow.set(null);
    const row = findRow(index);
    form.remove();
    row?.classList.remove('editingContainer', 'brokerageEditing');
    if (icon) row?.querySelector('[data-merchant_icon]')?.replaceWith(icon);
    if (row) announceHeight(row);
    leave?.();
  }

  /** Enter saves from a line of text, Escape leaves the row as it was. Lists and calendars take their own keys first. */
  #followKey(event: KeyboardEvent): void {
    const { target, key } = event;
    if (event.defaultPrevented || event.isComposing || !(target instanceof HTMLElement) || !target.closest('.editingContainer')) return;
    if (this.#open?.form.isBusy) return;
    if (key === 'Enter' && isLineOfText(event)) void this.saveTransactionEdit();
    else if (key === 'Escape') this.cancelTransactionEdit();
    else return;
    event.preventDefault();
  }
}

function openEdit(entry: LedgerEntry, index: string, place = 0, notes: readonly EditField[] = []): OpenEdit {
  const form = new RowForm([...editedKinds[entry.ledger]!.fields(entry), ...notes]);
  const loan = entry.ledger === 'LoanRepay' ? new LoanPaymentEdit(form, entry) : null;
  return { index, entry, form, loan, icon: null, place };
}

function findEntry(ledger: string | undefined, id: number | undefined): LedgerEntry | undefined {
  return id ? FinancialState.TRANSACTION.LIST.find((entry) => entry.id === id && entry.ledger === ledger) : undefined;
}

/** The answer alone was lost: the ledger has it all, and there is nothing left to save. */
function isStored({ entry: { ledger, id }, form, sent }: OpenEdit): boolean {
  const entry = sent && form.text === sent.text && findEntry(ledger, id);
  if (!entry || entry.optimistic) return false;
  return Object.entries(sent.updates).every(([name, value]) => (entry[name as keyof RowUpdates & keyof LedgerEntry] ?? null) === value);
}

function findRow(index: string): HTMLElement | undefined {
  const rows = document.querySelectorAll<HTMLElement>('#transactionContent .rowContainer');
  return [...rows].find(({ dataset }) => dataset.index === `row_${index}`);
}

function placeOf(row: HTMLElement): number {
  const content = document.getElementById('transactionContent')!;
  return row.getBoundingClientRect().top - content.getBoundingClientRect().top;
}

function announceHeight(row: HTMLElement): void {
  EventBus.emit('Transaction:DetailsContentChanged', { dropdown: row.querySelector<HTMLElement>(':scope > .transactionDropdown')! });
  const group = row.closest<HTMLElement>('.transactionGroupRow[open]');
  if (group) EventBus.emit('Transaction:GroupContentChanged', { group });
}

/** For whoever works by keyboard: where they came from. */
function focusRow(index: string): void {
  if (document.activeElement !== document.body) return;
  findRow(index)?.querySelector<HTMLElement>('.rowDropDownMenuIcon')?.focus({ preventScroll: true });
}

/** The row may stand in another month, or be left out by the search. */
function warnOfUnsaved(entry: LedgerEntry, text: string): void {
  showTransactionWarning('Unsaved Changes', [text, describeHiddenRow([entry])].filter(Boolean).join(' '));
}

function sayWhereItWent(row: LedgerEntry): void {
  const message = describeHiddenRow([row]);
  if (message) EventBus.emit('Notification:Show', { eyebrow: 'Transaction', title: 'Entry Edited', message, tone: 'success' });
}
