import type { Day } from '#domain/dates';
import { isCompleteUserInput, normaliseDateValue, readFinishedText } from './dateRules';

interface ModelOwner {
  /** Held without a choice; null where the date may be empty. */
  getDefault(): Day | null;
  /** Shows what is held now; the typed text only when it is no longer being typed. */
  show(text: 'rewrite' | 'leave'): void;
  announce(name: 'input' | 'change', from: Day | null): void;
}

/** The one date that a control holds, on its way from the first typed character to the commit. */
export class CustomDateModel {
  value: Day | null = null;
  /** What stands in the text field is no date; the held one stays for those who ask for it. */
  isTextInvalid = false;
  #isDefault = true;
  #edit: { from: Day | null } | null = null;

  constructor(private readonly owner: ModelOwner) {}

  /** Without a day it holds the default one. Nobody hears of it. */
  write(day: Day | null): void {
    this.#isDefault = day === null;
    this.#settle(day);
  }

  /** The limits may have come after the date: one that nobody chose follows them. */
  settleDefault(): void {
    if (this.#isDefault) this.#settle(null);
  }

  /** After each keystroke. */
  type(text: string): void {
    const day = normaliseDateValue(text);
    const isEmpty = !text.trim();
    this.isTextInvalid = !isEmpty && day === null && isCompleteUserInput(text);
    if (isEmpty || day !== null) this.#change(day, 'leave');
    else this.owner.show('leave');
  }

  /** When the user is done with the text. */
  commitInputValue(text: string): void {
    const day = readFinishedText(text);
    this.isTextInvalid = day === null && text.trim() !== '';
    if (this.isTextInvalid) return this.owner.show('leave');
    this.#settle(day);
    this.#flushChange();
  }

  selectDate(day: Day): void {
    this.#change(day, 'rewrite');
    this.#flushChange();
  }

  #settle(day: Day | null): void {
    this.isTextInvalid = false;
    this.value = day ?? this.owner.getDefault();
    this.owner.show('rewrite');
  }

  #change(day: Day | null, text: 'rewrite' | 'leave'): void {
    const from = this.value;
    if (day !== null) this.isTextInvalid = false;
    this.#isDefault = false;
    this.value = day;
    this.owner.show(text);
    if (day === from) return;
    this.#edit ??= { from };
    this.owner.announce('input', from);
  }

  #flushChange(): void {
    const edit = this.#edit;
    this.#edit = null;
    if (edit && edit.from !== this.value) this.owner.announce('change', edit.from);
  }
}
