import '#containers/shared-ui/date/customDate';
import '#containers/shared-ui/select/customSelect';
import { UiElement } from '#core/elements/element';
import { markInvalid } from '#core/elements/invalidFields';
import { MoneyField } from '#core/elements/moneyField';
import { UserState } from '#core/state/userState';
import type { RowUpdates } from '#domain/api/ledgerChanges';
import { amountEditor, idOf, rowEditor, written, type EditField } from './editTemplates';

type Value = string | number;
type Control = HTMLElement & { value: string };

/** A category, say, may have been deleted or made meanwhile. */
const offers = ({ options }: EditField, wanted: Value): boolean => !options || options.some(({ text, value = text }) => value === wanted);

/** The fields of a row under edit. They keep what was typed wherever the row goes. */
export class RowForm {
  readonly element = Object.assign(document.createElement('div'), { className: 'rowEditor' });
  readonly #amount = Object.assign(document.createElement('div'), { className: 'rowEditorAmount' });
  readonly #fields: readonly EditField[];
  /** As the fields showed it at first, which may differ from how it is stored. */
  #before: Map<EditField, Value> | null = null;
  #focused: HTMLElement | null = null;
  #isBusy = false;

  constructor(fields: readonly EditField[]) {
    this.#fields = fields;
    const amount = fields.find(({ name }) => name === 'amount');
    new UiElement(this.element).html(rowEditor(fields.filter((field) => field !== amount)));
    if (amount) new UiElement(this.#amount).html(amountEditor(Number(amount.value)));
    for (const part of [this.element, this.#amount])
      part.addEventListener('focusin', ({ target }) => (this.#focused = target as HTMLElement));
  }

  /** True when the form stands in the row for the first time. */
  mount(row: HTMLElement): boolean {
    const main = row.querySelector<HTMLElement>(':scope > .mainTransactionRow');
    if (!main || row.contains(this.element)) return false;
    main.after(this.element);
    if (this.#amount.childElementCount > 0) main.querySelector('.editAmount')!.append(this.#amount);
    if (this.#before) {
      // The row was written anew under somebody's hands, or hides its arrow now.
      const { activeElement } = document;
      if (activeElement === document.body || row.contains(activeElement)) this.#focused?.focus({ preventScroll: true });
      return false;
    }
    for (const field of this.#fields.filter(({ type }) => type === 'money')) {
      const control = new UiElement(this.control(field.name)!).setInputBehaviour(field.isSigned ? 'signed-num' : 'num');
      if (field.name === 'amount') control.attachRightAlignedSymbol(UserState.CURRENCY);
      else control.attachSymbol(UserState.CURRENCY);
    }
    this.#before = new Map(this.#fields.map((field) => [field, this.#read(field)]));
    return true;
  }

  remove(): void {
    this.element.remove();
    this.#amount.remove();
  }

  get names(): (keyof RowUpdates)[] {
    return this.#fields.map(({ name }) => name);
  }

  control(name: keyof RowUpdates): Control | null {
    const field = this.#fields.find((each) => each.name === name);
    const selector = field && `#${idOf(field)}`;
    return selector ? (this.element.querySelector<Control>(selector) ?? this.#amount.querySelector<Control>(selector)) : null;
  }

  get hasFocus(): boolean {
    return [this.element, this.#amount].some((part) => part.contains(document.activeElement));
  }

  /** The amount stands above the others: whoever began below it would go past all of them and never meet it. */
  focusFirst(): void {
    const first = this.#fields.find(({ type }) => type === 'money') ?? this.#fields[0];
    const control = this.control(first.name);
    control?.focus({ preventScroll: true });
    if (control instanceof HTMLInputElement) control.select();
  }

  /** Where somebody was at last. */
  focusLast(): void {
    if (this.#focused) this.#focused.focus({ preventScroll: true });
    else this.focusFirst();
  }

  /** As it was typed, for another form of the same row; null for what nobody has touched, which may have changed by then. */
  get typed(): (string | null)[] {
    return this.#fields.map((field) => (this.#isTouched(field) ? this.control(field.name)!.value : null));
  }

  type(texts: readonly (string | null)[]): void {
    for (const [index, field] of this.#fields.entries()) {
      const text = texts[index];
      // The other loans are yet to come.
      if (text === null || !(field.name === 'loanId' || offers(field, text))) continue;
      new UiElement(this.control(field.name)!).value(text).trigger('input').trigger('change');
    }
  }

  /** Another device has changed the row: what nobody has touched here shows it. */
  follow(fields: readonly EditField[]): void {
    const before = this.#before;
    if (!before) return;
    // Together, for a card takes the fund with it.
    const untouched = this.#fields.filter((field) => !this.#isTouched(field));
    for (const field of untouched) {
      const value = fields.find(({ name }) => name === field.name)?.value;
      if (value === undefined || !offers(field, value)) continue;
      const control = new UiElement(this.control(field.name)!);
      if (field.type === 'money') MoneyField.write(control.el, written(value));
      else control.value(value);
      control.trigger('change');
      before.set(field, this.#read(field));
    }
  }

  /** All that the fields hold, to be compared. */
  get text(): string {
    return JSON.stringify(this.#fields.map((field) => this.#read(field)));
  }

  /** Also by something that can't be read yet. */
  get isChanged(): boolean {
    return this.#fields.some((field) => this.#isTouched(field));
  }

  #isTouched(field: EditField): boolean {
    const isUnreadable = field.type === 'money' && MoneyField.read(this.control(field.name)).problem !== undefined;
    return isUnreadable || this.#read(field) !== this.#before?.get(field);
  }

  /** What the field holds now: an amount that can't be read counts as 0. */
  value(name: keyof RowUpdates): Value {
    const field = this.#fields.find((each) => each.name === name);
    return field ? this.#read(field) : '';
  }

  /** What the person changed; null when a field is missing or can't be taken, which the field then says. */
  changes(): Partial<Record<keyof RowUpdates, Value>> | null {
    const wrong = this.#fields.find((field) => field.type === 'money' && this.#refuses(field));
    if (wrong) return null;
    const missing = this.#fields.filter((field) => !field.isOptional && this.#read(field) === '' && this.#before?.get(field) !== '');
    if (missing.length > 0) {
      this.mark(...missing.map(({ name }) => name));
      return null;
    }
    const changed = this.#fields.filter((field) => this.#read(field) !== this.#before?.get(field));
    return Object.fromEntries(changed.map((field) => [field.name, this.#read(field)]));
  }

  /** Rings the fields, and leads to the first one. */
  mark(...names: (keyof RowUpdates)[]): void {
    markInvalid(names.map((name) => this.control(name)));
  }

  /** While the server is asked, nothing is sent again or called off. */
  get isBusy(): boolean {
    return this.#isBusy;
  }

  set isBusy(isBusy: boolean) {
    this.#isBusy = isBusy;
    for (const button of this.element.querySelectorAll<HTMLButtonElement>('.editButtonsRow > button')) button.disabled = isBusy;
  }

  #refuses(field: EditField): boolean {
    const control = this.control(field.name);
    const { amount, problem } = MoneyField.read(control);
    const refusal = problem ?? (amount === 0 && !field.isOptional && !field.isSigned ? 'Enter an amount above zero.' : undefined);
    if (refusal && control) MoneyField.refuse(control, refusal);
    return refusal !== undefined;
  }

  #read(field: EditField): Value {
    const control = this.control(field.name)!;
    if (field.type === 'money') return MoneyField.read(control).amount ?? (field.isOptional ? 0 : '');
    return control.value.trim();
  }
}
