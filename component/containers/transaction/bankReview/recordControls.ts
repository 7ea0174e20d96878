import { formatDate } from '#core/dates';
import { UiElement } from '#core/elements/element';
import { MoneyField } from '#core/elements/moneyField';
import { EventBus } from '#core/eventBus';
import type { MerchantSuggestion } from '#core/merchants/merchantResolver';
import { categoriesOf } from '#core/merchants/ownMerchants';
import type { BankReviewRow } from '#domain/bankRecords';
import type { DecisionContext } from './decisions/decisionContext';
import { importRecord } from './decisions/importing';
import { reconcileRecord } from './decisions/reconciling';
import { confirmTransfer, resolveRecord } from './decisions/resolving';
import { saveDetails } from './decisions/savingDetails';
import { regularPartText } from './markup/loanFields';
import type { OpenRecords } from './openRecords';
import { reviewFields, type ReviewField } from './records/reviewChoices';
import type { ReviewList } from './reviewList';

type Decision = (context: DecisionContext, row: BankReviewRow, button: HTMLElement) => Promise<void>;

/** What the buttons of a record do, by their class. */
const decisions: Record<string, Decision> = {
  bankSyncReviewImport: importRecord,
  bankSyncReviewIgnore: (context, row, button) => resolveRecord(context, row, 'ignore', button),
  bankSyncReviewKeep: (context, row, button) =>
    context.choices.hasNewDetails(row) ? importRecord(context, row, button) : resolveRecord(context, row, 'keep', button),
  bankSyncReviewRemove: (context, row, button) => resolveRecord(context, row, 'remove', button),
  bankSyncReviewRestore: (context, row, button) => resolveRecord(context, row, 'restore', button),
  bankSyncBrokerageTransfer: confirmTransfer,
  bankSyncReconcile: reconcileRecord,
  bankSyncReviewSaveDetails: saveDetails,
};

/** What somebody does with the records in the list: opens them, fills them in and decides. */
export class RecordControls {
  constructor(
    private readonly context: DecisionContext,
    private readonly list: ReviewList,
    private readonly records: OpenRecords,
    private readonly isShown: () => boolean,
  ) {}

  attachListeners(listId: string): void {
    UiElement.onEvent(listId, 'click', 'reviewClick', (event) => this.#handleClick(event));
    UiElement.onEvent(listId, 'keydown', 'reviewKeys', (event) => this.#handleKey(event));
    for (const type of ['input', 'change']) UiElement.onEvent(listId, type, 'reviewChoice', (event) => this.#handleChoice(event));
  }

  async #handleClick({ target }: MouseEvent): Promise<void> {
    if (!(target instanceof Element)) return;
    const summary = target.closest<HTMLElement>('.bankReviewSummary');
    if (summary) return this.#toggle(summary);
    const button = target.closest<HTMLElement>('button');
    if (button?.matches('.bankReviewRetry')) return this.context.activity.refresh();
    const row = this.list.recordOf(button?.dataset.bank_import_id);
    const decide = button && Object.entries(decisions).find(([name]) => button.classList.contains(name))?.[1];
    if (!row || !decide) return;
    const id = row.lumetoBankTransaction.bankImportId;
    const next = this.list.neighbourOf(id);
    await decide(this.context, row, button);
    const { activeElement } = document;
    if ((activeElement === document.body || !activeElement?.checkVisibility()) && this.isShown()) this.#focusAfter(id, next);
  }

  /** The clicked button is gone: the focus goes to what can be done next with the record, or to the next record. */
  #focusAfter(id: string, next = ''): void {
    const place = this.list.recordOf(id) ? id : next;
    const buttons = this.list.elementOf(place)?.querySelectorAll<HTMLElement>('[data-bank_review_emphasis=primary]:enabled') ?? [];
    const main = this.context.choices.isOpen(id) && [...buttons].find((button) => button.checkVisibility());
    if (main) main.focus();
    else this.list.focusRecord(place);
  }

  #handleKey(event: KeyboardEvent): void {
    const { target, key } = event;
    if (!(target instanceof HTMLElement) || (key !== 'Enter' && key !== ' ')) return;
    if (!target.matches('.bankReviewSummary')) return;
    event.preventDefault();
    this.#toggle(target);
  }

  #toggle(summary: HTMLElement): void {
    const id = summary.dataset.bank_review_dropdown!;
    const row = this.list.recordOf(id);
    if (row && !this.context.feedback.isBusy(id)) this.records.toggle(summary.closest<HTMLElement>('.bankReviewRow')!, row);
  }

  /** Every keystroke counts: the form may be drawn anew at any moment. */
  #handleChoice({ target, type }: Event): void {
    if (!(target instanceof HTMLElement)) return;
    const element = target.closest<HTMLElement>('.bankReviewRow');
    const row = this.list.recordOf(element?.dataset.bank_review_row);
    if (!element || !row) return;
    if (target.dataset.bank_review_remember) return this.context.choices.remember(row, (target as HTMLInputElement).checked);
    const field = reviewFields.find((name) => target.dataset[`bank_review_${name}`]);
    if (!field) return;
    this.context.choices.set(row, field, readField(target, field));
    if (field === 'overpayment') {
      const regular = element.querySelector('[data-bank_review_scheduled]');
      const { amount, problem } = MoneyField.read(target);
      if (regular) regular.textContent = regularPartText(row, problem ? null : (amount ?? 0));
    }
    if (type === 'change') this.#followChoice(element, row, field);
    this.#syncNotice(element, row);
  }

  #followChoice(element: HTMLElement, row: BankReviewRow, field: ReviewField): void {
    if (field === 'ledger' || field === 'loan') this.records.rewrite(element, row);
    else this.records.syncSummary(element, row);
    if (field === 'ledger' && this.context.choices.valuesOf(row).ledger === 'CreditRepay') EventBus.emit('Transaction:SyncCreditPage');
  }

  /** While somebody types already: coming as the field is left, it would push away the button that is being clicked. */
  #syncNotice(element: HTMLElement, row: BankReviewRow): void {
    const notice = element.querySelector<HTMLElement>('.bankReviewDetailsNotice');
    const isHidden = !this.context.choices.hasNewDetails(row);
    if (!notice || notice.hidden === isHidden) return;
    notice.hidden = isHidden;
    this.list.refreshHeights();
  }

  takeSuggestion(row: BankReviewRow, { name, region, regionLabel, category }: MerchantSuggestion): void {
    this.context.choices.set(row, 'name', name);
    this.context.choices.offer(row, { region: regionLabel || region, categories: [category, ...categoriesOf(name)] });
    const element = this.list.elementOf(row.lumetoBankTransaction.bankImportId);
    if (element) this.records.rewrite(element, row);
  }
}

function readField(target: HTMLElement, field: ReviewField): string {
  const text = String((target as HTMLInputElement).value ?? '');
  if (field === 'confirmed_date') return text && formatDate(text, 'YYYY-MM-DD', 'DD/MM/YYYY');
  // An amount that can be read is kept as a number: a new field takes it in any region.
  return field === 'own_amount' || field === 'overpayment' ? String(MoneyField.read(target).amount ?? text) : text;
}
