import { readFields } from '#containers/shared-ui/unfinished/formFields';
import { UiElement } from '#core/elements/element';
import { clearProblem } from '#core/elements/fieldProblem';
import type { SelectOption } from '#core/elements/inputTools';
import { UserState } from '#core/state/userState';
import { entryModes, fieldsOfSomeModes, isEntryMode, type ManualEntryMode } from './entryModes';
import { FundChoice, offersAlready } from './fundChoice';
import { MerchantIconPreview } from './merchantIconPreview';
import { PaymentSpread } from './paymentSpread';

const usualChoiceNames = { category: 'Category', cardType: 'Card' };
/** What is typed for one entry alone. */
export const typedFields = ['inputAmount', 'merchantInput', 'transactionDescriptionInput', 'manualLoanOverpayment'];
const formOf = () => document.getElementById('addToLedgerInputs');

/** The form's fields: which of them a kind of entry has, and what they offer. */
export const EntryForm = {
  get mode(): ManualEntryMode {
    const mode = formOf()?.dataset.manualEntryMode;
    return isEntryMode(mode) ? mode : 'spending';
  },

  /** An entry like the last one of its kind keeps category and card; to another kind they mean nothing. */
  configure(mode: ManualEntryMode): void {
    const form = formOf();
    if (!form) return;
    const keepsChoices = mode === EntryForm.mode;
    const { add, fields, merchant = 'Merchant', amountPlaceholder = 'Amount', choiceNames = usualChoiceNames } = entryModes[mode];
    form.dataset.manualEntryMode = mode;
    for (const id of fieldsOfSomeModes) {
      const field = document.getElementById(id);
      if (field) field.hidden = !fields.includes(id);
    }
    const isRepayment = mode === 'creditRepay';
    document.getElementById('cardField')?.classList.toggle('manualFieldWide', isRepayment);
    UiElement.getId('cardType').el!.hidden = isRepayment;
    UiElement.getId('manualEntryTitle').value(mode);
    UiElement.getId('addToLedger').text(add);
    UiElement.getId('merchantInputLabel').text(merchant);
    UiElement.getId('merchantInput').placeholder(merchant);
    UiElement.getId('inputAmount').placeholder(amountPlaceholder).attr('aria-label', amountPlaceholder);
    for (const [id, name] of Object.entries(choiceNames)) UiElement.getId(id).attr('aria-label', name);
    for (const id of ['inputAmount', 'manualLoanOverpayment']) UiElement.getId(id).attachSymbol(UserState.CURRENCY);
    UiElement.getId('merchantRegion').value(UserState.REGION ?? '');
    EntryForm.offerChoices(keepsChoices);
    FundChoice.update();
    EntryForm.followMovement();
  },

  /** The categories and cards that there are now: somebody may have added one while the form was open. */
  offerChoices(keepsChoices = true): void {
    const { categories, cards } = entryModes[EntryForm.mode];
    offer('category', categories?.() ?? [], keepsChoices);
    offer('cardType', cards?.() ?? [], keepsChoices);
  },

  /** What belongs to one entry alone. */
  empty(): void {
    PaymentSpread.reset();
    for (const id of typedFields) {
      const field = UiElement.getId(id).value('').el;
      if (field) clearProblem(field);
    }
    FundChoice.reset();
    MerchantIconPreview.reset({ animate: false });
  },

  get isEmpty(): boolean {
    return typedFields.every((id) => !UiElement.getValue(id));
  },

  /** Tells whether somebody has gone on to the next entry since. */
  get typed(): string {
    return JSON.stringify([EntryForm.mode, PaymentSpread.months, readFields(typedFields)]);
  },

  focus(): void {
    document.getElementById(entryModes[EntryForm.mode].firstField)?.focus();
  },

  /** Interest always comes in. */
  followMovement(): void {
    if (EntryForm.mode === 'restEasy' && UiElement.getValue('category') === 'Interest') UiElement.getId('cardType').value('Deposit');
  },
};

function offer(id: string, options: SelectOption[], keepsChoice: boolean): void {
  const select = document.getElementById(id);
  if (!select) return;
  if (keepsChoice && offersAlready(select, options)) return;
  const chosen = UiElement.getValue(id);
  const isOffered = keepsChoice && options.some(({ text, disabled }) => text === chosen && !disabled);
  select.replaceChildren();
  new UiElement(select).addOptions(options).value(isOffered ? chosen : '');
}
