import { rewriteTyped } from '#core/elements/typedText';
import { isActive } from '../control/focusMarks';
import { isTypedAtEnd, pasteWhole, selectAtFirstPress } from '../control/typing';
import { isColourText, normaliseColour } from './colours';

/** The field for a colour's code. Three digits name a colour already, and may yet be the first half of another. */
export class HexField {
  #colour = '';
  /** Three digits as they were typed, while the field shows them written out as six. */
  #short = '';
  /** The same, once the user types on. */
  #resumed = '';
  #isReading = false;

  constructor(
    private readonly input: HTMLInputElement,
    private readonly onColour: (colour: string) => void,
  ) {}

  listen(signal: AbortSignal): void {
    selectAtFirstPress(this.input, signal);
    pasteWhole(this.input, (text) => (isColourText(text) ? normaliseColour(text).toUpperCase() : ''), signal);
    this.input.addEventListener('beforeinput', (event) => this.#resume(event), { signal });
    this.input.addEventListener('input', (event) => this.#read(event), { signal });
    this.input.addEventListener('blur', () => isActive(this.input) || this.#rewrite(), { signal });
  }

  show(colour: string): void {
    this.#colour = colour;
    if (!this.#isReading) this.#rewrite();
  }

  #rewrite(): void {
    const text = this.#colour.toUpperCase();
    if (this.input.value !== text) this.input.value = text;
    this.#short = '';
  }

  #read(event: Event): void {
    const { input } = this;
    if (this.#resumed) this.#typeOn(event as InputEvent);
    const text = input.value;
    if (!isColourText(text)) return;
    const colour = normaliseColour(text);
    if (isTypedAtEnd(input, event)) {
      rewriteTyped(input, event, colour.toUpperCase(), colour.length);
      this.#short = text.length <= '#abc'.length ? text : '';
    }
    this.#isReading = true;
    this.onColour(colour);
    this.#isReading = false;
  }

  /** The digits written out give way to the next character, which then joins those that were typed. */
  #resume({ inputType }: InputEvent): void {
    const { input } = this;
    const typesOn = ['insertText', 'deleteContentBackward'].includes(inputType) && input.selectionStart === input.value.length;
    this.#resumed = typesOn ? this.#short : '';
    this.#short = '';
    if (this.#resumed) input.select();
  }

  #typeOn(event: InputEvent): void {
    const next = event.inputType.startsWith('delete') ? this.#resumed.slice(0, -1) : this.#resumed + this.input.value;
    this.#resumed = '';
    rewriteTyped(this.input, event, next, next.length);
  }
}
