import { rewriteTyped, typeText } from '#core/elements/typedText';
import { isActive, isByKeyboard } from '../control/focusMarks';
import { isTypedAtEnd, pasteWhole, selectAtFirstPress } from '../control/typing';
import { normaliseDateValue, toDisplay } from './dateRules';

/** The text field of a date control: always full, and yet easy to type into. */
export class DateField {
  constructor(readonly input: HTMLInputElement) {}

  get text(): string {
    return this.input.value;
  }

  get isActive(): boolean {
    return isActive(this.input);
  }

  listen(signal: AbortSignal): void {
    selectAtFirstPress(this.input, signal);
    pasteWhole(this.input, (text) => toDisplay(normaliseDateValue(text)), signal);
    this.input.addEventListener('beforeinput', (event) => this.#typeOver(event), { signal });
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

  /** In a full field a digit takes the place of the next one, and a separator ends the number it is typed in. */
  #typeOver(event: InputEvent): void {
    const { input } = this;
    const { value, selectionStart: caret } = input;
    const { inputType, data } = event;
    if (inputType !== 'insertText' || value.length < input.maxLength || caret === null || caret !== input.selectionEnd) return;
    const [before, after] = [value.slice(0, caret), value.slice(caret)];
    if (/\d/.test(data ?? '')) {
      const next = after.search(/\d/);
      if (next >= 0) input.setSelectionRange(caret + next, caret + next + 1);
      return;
    }
    const typed = /\d+$/.exec(before)?.[0];
    const rest = /^\d*[/-]/.exec(after)?.[0];
    if (!typed || !rest) return;
    event.preventDefault();
    input.setSelectionRange(caret - typed.length, caret + rest.length);
    typeText(`${typed.padStart(2, '0')}/`);
  }
}
