import { isActive } from '../control/focusMarks';
import { isTypedAtEnd } from '../control/typing';
import { isColourText, normaliseColour } from './colours';

/** The field for a colour's code. Three digits name a colour already, and may yet be the first half of another. */
export class HexField {
  /** Three digits as they were typed, while the field shows them written out as six. */
  #short = '';
  #keepsText = false;
  #colour = '';

  constructor(
    private readonly input: HTMLInputElement,
    private readonly onColour: (colour: string) => void,
  ) {}

  listen(signal: AbortSignal): void {
    this.input.addEventListener('beforeinput', () => this.#goOnFromShort(), { signal });
    this.input.addEventListener('input', (event) => this.#read(event), { signal });
    this.input.addEventListener('blur', () => isActive(this.input) || this.show(this.#colour), { signal });
  }

  show(colour: string): void {
    this.#colour = colour;
    if (this.#keepsText) return;
    this.#short = '';
    const text = colour.toUpperCase();
    if (this.input.value !== text) this.input.value = text;
  }

  #read(event: Event): void {
    const text = this.input.value;
    if (!isColourText(text)) return;
    const isAtEnd = isTypedAtEnd(this.input, event);
    this.#keepsText = !isAtEnd;
    this.onColour(normaliseColour(text));
    this.#keepsText = false;
    if (isAtEnd && text.length <= '#abc'.length) this.#short = text;
  }

  #goOnFromShort(): void {
    const { input } = this;
    const isAtEnd = input.selectionStart === input.value.length;
    if (this.#short && isAtEnd) input.value = this.#short;
    this.#short = '';
  }
}
