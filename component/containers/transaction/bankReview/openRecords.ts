import { UiElement } from '#core/elements/element';
import { MoneyField } from '#core/elements/moneyField';
import type { MerchantResolver, MerchantSuggestion } from '#core/merchants/merchantResolver';
import { reducedMotion } from '#core/motion/motion';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import type { BankReviewRow } from '#domain/bankRecords';
import { openHeight, shutHeight } from '../interactions/heightAnimation';
import { redrawInPlace } from './redrawInPlace';
import type { RowFeedback } from './decisions/rowFeedback';
import { reviewDetails, type FormContext } from './markup/detailForm';
import type { ReviewChoices } from './records/reviewChoices';
import { recordIcon, recordTitle } from './markup/reviewRow';

const idOf = (row: BankReviewRow) => row.lumetoBankTransaction.bankImportId;
const partOf = (element: HTMLElement, selector: string) => element.querySelector<HTMLElement>(selector);

interface Hooks {
  choices: ReviewChoices;
  contextOf: (row: BankReviewRow) => FormContext;
  feedback: RowFeedback;
  merchants: MerchantResolver;
  onSuggestion: (row: BankReviewRow, suggestion: MerchantSuggestion) => void;
  /** A row has become higher or lower. */
  onResize: () => void;
}

/** The forms below the records that the user has opened. Each is written from its record and the user's choices alone. */
export class OpenRecords {
  /** What each form was written from. */
  readonly #written = new WeakMap<HTMLElement, string>();
  /** Rows that say something else than their records. */
  readonly #changed = new WeakSet<HTMLElement>();

  constructor(private readonly hooks: Hooks) {}

  /** Brings a row in the page up to date with what the user has done with it. */
  sync(element: HTMLElement, row: BankReviewRow): void {
    const { choices } = this.hooks;
    if (choices.has(idOf(row)) || this.#changed.has(element)) this.syncSummary(element, row);
    if (!choices.isOpen(idOf(row))) return;
    const holder = partOf(element, '.bankReviewDropdown')!;
    this.#write(holder, row);
    holder.style.display = 'block';
    this.#mark(element, true);
  }

  /** Name, second line and icon follow the form. */
  syncSummary(element: HTMLElement, row: BankReviewRow): void {
    const values = this.hooks.choices.valuesOf(row);
    const { name, caption } = recordTitle(values);
    const summary = partOf(element, '.bankReviewSummary')!;
    const [nameLine, captionLine] = [partOf(summary, '.editName')!, partOf(summary, '.rowCaption')!];
    if (nameLine.textContent === name && captionLine.textContent === caption) return;
    this.#changed.add(element);
    const hasNewName = nameLine.textContent !== name;
    nameLine.textContent = name;
    captionLine.textContent = caption;
    if (hasNewName) new UiElement(partOf(summary, '.bankReviewMerchantIcon')).html(recordIcon(row, values));
  }

  toggle(element: HTMLElement, row: BankReviewRow): void {
    const { choices } = this.hooks;
    const holder = partOf(element, '.bankReviewDropdown')!;
    if (choices.isOpen(idOf(row))) {
      choices.close(idOf(row));
      this.hooks.feedback.forget(idOf(row));
      this.#mark(element, false);
      shutHeight(holder, () => {
        holder.style.display = 'none';
        this.hooks.onResize();
      });
      return;
    }
    choices.open(row);
    this.#write(holder, row);
    holder.style.display = 'block';
    this.#mark(element, true);
    openHeight(holder, () => {
      this.hooks.onResize();
      showWhole(element);
    });
    const first = partOf(holder, '.bankReviewFields [data-bank_review_name], .bankReviewFields custom-select') ?? partOf(holder, 'button');
    first?.focus({ preventScroll: true });
  }

  /** After a choice that changes other fields as well. */
  rewrite(element: HTMLElement, row: BankReviewRow): void {
    const holder = partOf(element, '.bankReviewDropdown')!;
    this.#written.delete(holder);
    this.#write(holder, row);
    this.syncSummary(element, row);
    this.hooks.onResize();
  }

  #mark(element: HTMLElement, isOpen: boolean): void {
    element.classList.toggle('isExpanded', isOpen);
    partOf(element, '.bankReviewSummary')!.ariaExpanded = String(isOpen);
  }

  #write(holder: HTMLElement, row: BankReviewRow): void {
    const context = this.hooks.contextOf(row);
    const { ledger, loan } = context.choices.valuesOf(row);
    const surroundings = [
      UserState.CARDS.CREDIT,
      FinancialState.CREDIT.CARD_BALANCES,
      context.loans.offered(row),
      context.accountLabel,
      context.choices.cardOf(row),
    ];
    const source = JSON.stringify([row, ledger, loan, surroundings]);
    if (this.#written.get(holder) !== source) {
      this.#written.set(holder, source);
      redrawInPlace(holder, () => new UiElement(holder).html(reviewDetails(row, context)));
      this.#equip(holder, row, context);
      this.#tellOfNews(row);
    }
    this.hooks.feedback.show(idOf(row));
  }

  /** The bank has changed the record under the user's hands. */
  #tellOfNews(row: BankReviewRow): void {
    const { choices, feedback } = this.hooks;
    if (choices.isOutdated(row) && !feedback.isBusy(idOf(row)))
      feedback.guide(idOf(row), 'Bank details changed. Review the current source before confirming your retained choices.');
  }

  #equip(holder: HTMLElement, row: BankReviewRow, { choices }: FormContext): void {
    for (const field of holder.querySelectorAll<HTMLInputElement>('.bankReviewMoney')) MoneyField.mark(field);
    const input = holder.querySelector<HTMLInputElement>('.bankReviewMerchantField');
    if (!input) return;
    this.hooks.merchants.attach({
      input,
      resolveRegion: () => choices.valuesOf(row).region || UserState.REGION || '',
      suggestionMinWidth: 300,
      onSelect: (suggestion) => this.hooks.onSuggestion(row, suggestion),
    });
  }
}

/** As much of an opened record as there is room for; only the list itself moves. */
function showWhole(element: HTMLElement): void {
  const scroller = element.closest('.transactionListScroll');
  if (!scroller) return;
  const [record, view] = [element.getBoundingClientRect(), scroller.getBoundingClientRect()];
  const below = Math.max(0, record.bottom - view.bottom);
  const above = record.top - view.top;
  const top = above < 0 ? above : Math.min(above, below);
  if (top) scroller.scrollBy({ top, behavior: reducedMotion.matches ? 'auto' : 'smooth' });
}
