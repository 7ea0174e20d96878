import { rewriteTyped, typeText } from '#core/elements/typedText';
import { isActive, isByKeyboard } from '../control/focusMarks';
import { isTypedAtEnd, pasteWhole, selectAtFirstPress } from '../control/typing';
import { readFinishedText, toDisplay } from './dateRules';

/** The text field of a date control: always full, and yet easy to type into. */
export class DateField {
  /** By the user, since the last date was picked or given. */
  #isTyped = false;

  constructor(readonly input: HTMLInputElement) {}

  get text(): string {
    return this.input.value;
  }

  get isActive(): boolean {
    return isActive(this.input);
  }

  listen(signal: AbortSignal): void {
    selectAtFirstPress(this.input, signal);
    pasteWhole(this.input, (text) => toDisplay(readFinishedText(text)), signal);
    this.input.addEventListener('beforeinput', (event) => this.#typeOver(event), { signal });
    this.input.addEventListener('input', () => (this.#isTyped = true), { signal });
  }

  /** Without a needless write, which would send the caret to the end. */
  show(text: string): void {
    if (this.input.value !== text) this.input.value = text;
    this.#isTyped = false;
  }

  showWhileTyping(text: string, event: Event): void {
    const next = isTypedAtEnd(this.input, event) ? text : this.text;
    rewriteTyped(this.input, event, next, next.length);
  }

  /** Shows what is wrong, if anything. A form may refuse a date that is sound in itself. */
  mark(fault: string, isRefused: boolean): void {
    const { input } = this;
    input.classList.toggle('is-invalid', fault !== '');
    input.ariaInvalid = String(isRefused || fault !== '');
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

  /** A full field would take nothing more, wherever the caret is. */
  #typeOver(event: InputEvent): void {
    const { value, maxLength, selectionStart: caret, selectionEnd } = this.input;
    if (event.inputType !== 'insertText' || value.length < maxLength || caret === null || caret !== selectionEnd) return;
    if (/^\d$/.test(event.data ?? '')) this.#giveWayToDigit(caret);
    if (/^[./-]$/.test(event.data ?? '')) this.#finishNumber(caret, event);
  }

  #giveWayToDigit(caret: number): void {
    const next = this.text.slice(caret).search(/\d/);
    if (next >= 0) this.input.setSelectionRange(caret + next, caret + next + 1);
    // Behind a date that is typed already, one digit too many does nothing.
    else if (!this.#isTyped) this.input.select();
  }

  /** "1/" means the first, whatever digits of the old date follow. */
  #finishNumber(caret: number, event: InputEvent): void {
    const typed = /\d+$/.exec(this.text.slice(0, caret))?.[0];
    const rest = /^\d*[./-]/.exec(this.text.slice(caret))?.[0];
    if (!typed || !rest) return;
    event.preventDefault();
    this.input.setSelectionRange(caret - typed.length, caret + rest.length);
    typeText(`${typed.padStart(2, '0')}/`);
  }
}
