import { rewriteTyped } from '#core/elements/typedText';
import { isActive, isByKeyboard } from '../control/focusMarks';
import { isTypedAtEnd } from '../control/typing';

/** The text field of a date control: always full, and yet easy to type into. */
export class DateField {
  #isFirstPress = false;

  constructor(readonly input: HTMLInputElement) {}

  get text(): string {
    return this.input.value;
  }

  get isActive(): boolean {
    return isActive(this.input);
  }

  listen(signal: AbortSignal): void {
    const { input } = this;
    input.addEventListener('beforeinput', (event) => this.#makeRoom(event), { signal });
    input.addEventListener('mousedown', () => (this.#isFirstPress = !this.isActive), { signal });
    input.addEventListener('click', () => this.#selectAtFirstPress(), { signal });
  }

  /** Without a needless write, which would send the caret to the end. */
  show(text: string): void {
    if (this.input.value !== text) this.input.value = text;
  }

  showWhileTyping(text: string, event: Event): void {
    const next = isTypedAtEnd(this.input, event) ? text : this.text;
    rewriteTyped(this.input, event, next, next.length);
  }

  /** Shows what is wrong, if anything. */
  mark(fault: string): void {
    const { input } = this;
    input.classList.toggle('is-invalid', fault !== '');
    input.ariaInvalid = String(fault !== '');
    input.title = fault;
  }

  /** What is typed next takes the place of the old date. */
  focus(options?: FocusOptions): void {
    this.input.focus(options);
    this.input.select();
  }

  /** After a look at the calendar; to those who use the pointer a marked date would only be noise. */
  focusAgain(): void {
    this.input.focus({ preventScroll: true });
    if (isByKeyboard()) this.input.select();
  }

  /** The field always holds a date, so a first click means all of it; later ones set the caret. */
  #selectAtFirstPress(): void {
    const { input } = this;
    if (this.#isFirstPress && input.selectionStart === input.selectionEnd) input.select();
    this.#isFirstPress = false;
  }

  /** In a full field the next digit gives way to the typed one, and the next separator to a typed one. */
  #makeRoom({ inputType, data }: InputEvent): void {
    const { input } = this;
    const { value, selectionStart: caret } = input;
    if (inputType !== 'insertText' || value.length < input.maxLength || caret === null || caret !== input.selectionEnd) return;
    const next = value.slice(caret).search(/\d/.test(data ?? '') ? /\d/ : /^[/-]/);
    if (next >= 0) input.setSelectionRange(caret + next, caret + next + 1);
  }
}
