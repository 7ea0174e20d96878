import { rewriteTyped } from '#core/elements/typedText';
import { selectAtFirstPress } from '../control/typing';
import { joinChannels, readChannel, splitColour, type Channel } from './colours';
import { HexField } from './hexField';
import { PresetSwatches } from './presetSwatches';

interface ColourPanelOptions {
  onInput(colour: string): void;
  onPick(colour: string): void;
  /** Enter in a field: the colour is as it should be. */
  onDone(): void;
}

/** What the open panel offers: the code, the three channels and the ready colours, each showing what the others did. */
export class ColourPanel {
  readonly #hexInput: HTMLInputElement;
  readonly #hex: HexField;
  readonly #preview: HTMLElement;
  readonly #presets: PresetSwatches;
  readonly #channelFields: HTMLInputElement[];
  #colour = '';

  constructor(
    private readonly panel: HTMLElement,
    private readonly options: ColourPanelOptions,
  ) {
    this.#preview = panel.querySelector<HTMLElement>('.panel-swatch')!;
    this.#hexInput = panel.querySelector<HTMLInputElement>('.panel-hex')!;
    this.#hex = new HexField(this.#hexInput, options.onInput);
    this.#presets = new PresetSwatches(panel.querySelector<HTMLElement>('.panel-presets')!, options.onPick);
    this.#channelFields = [...panel.querySelectorAll<HTMLInputElement>('[data-channel]')];
  }

  listen(signal: AbortSignal): void {
    const { panel } = this;
    this.#hex.listen(signal);
    this.#presets.listen(signal);
    for (const field of this.#channelFields) {
      if (field.type === 'number') selectAtFirstPress(field, signal);
      field.addEventListener('input', (event) => this.#readChannel(field, event), { signal });
    }
    // Typing reaches the page as the picker's own events, not as the panel's, which stands elsewhere.
    panel.addEventListener('input', (event) => event.stopPropagation(), { signal });
    panel.addEventListener('keydown', (event) => this.#finish(event), { signal });
  }

  show(colour: string): void {
    this.#colour = colour;
    this.#hex.show(colour);
    this.#presets.mark(colour);
    this.#preview.style.setProperty('--picked-colour', colour);
    const channels = splitColour(colour);
    for (const [name, channel] of Object.entries(channels)) this.panel.style.setProperty(`--${name}`, String(channel));
    for (const field of this.#channelFields) {
      const text = String(channels[field.dataset.channel as Channel]);
      // Writing sends the caret to the end.
      if (field.value !== text) field.value = text;
    }
  }

  set disabled(isDisabled: boolean) {
    for (const field of [this.#hexInput, ...this.#channelFields]) field.disabled = isDisabled;
  }

  focus(): void {
    this.#hexInput.focus({ preventScroll: true });
    this.#hexInput.select();
  }

  #finish(event: KeyboardEvent): void {
    if (event.key !== 'Enter' || !(event.target instanceof HTMLInputElement)) return;
    // Or the same press would open the panel again, as the trigger has the focus next.
    event.preventDefault();
    this.options.onDone();
  }

  #readChannel(field: HTMLInputElement, event: Event): void {
    const value = readChannel(field.value);
    const text = String(value);
    rewriteTyped(field, event, text, text.length);
    this.options.onInput(joinChannels({ ...splitColour(this.#colour), [field.dataset.channel as Channel]: value }));
  }
}
