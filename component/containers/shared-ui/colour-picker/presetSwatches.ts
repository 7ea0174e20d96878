/**
 * Handles the row of ready colours by click and by keyboard. A table turns a key and the current
 * index into the next index, held between the first and the last without wrapping round. Moving
 * only shifts the focus; a click reports the colour, and the owner then calls mark to show which
 * swatch is chosen.
 */
const steps: Readonly<Record<string, (index: number, last: number) => number>> = {
  ArrowLeft: (index) => Math.max(index - 1, 0),
  ArrowRight: (index, last) => Math.min(index + 1, last),
  Home: () => 0,
  End: (_index, last) => last,
};

/** The row of ready colours: one stop for the Tab key, and arrows within. */
export class PresetSwatches {
  readonly #swatches: HTMLButtonElement[];

  constructor(
    private readonly row: HTMLElement,
    private readonly onPick: (colour: string) => void,
  ) {
    this.#swatches = [...row.querySelectorAll<HTMLButtonElement>('.preset-swatch')];
  }

  listen(signal: AbortSignal): void {
    this.row.addEventListener('click', ({ target }) => this.#pick(target as Element), { signal });
    this.row.addEventListener('keydown', (event) => this.#move(event), { signal });
  }

  mark(colour: string): void {
    const chosen = this.#swatches.find((swatch) => swatch.dataset.colour === colour);
    for (const swatch of this.#swatches) {
      swatch.ariaSelected = String(swatch === chosen);
      // With a colour that isn't among the swatches, the first one stays reachable by Tab;
      // otherwise the whole row would drop out of the tab order.
      swatch.tabIndex = swatch === (chosen ?? this.#swatches[0]) ? 0 : -1;
    }
  }

  #pick(target: Element): void {
    const colour = target.closest<HTMLElement>('.preset-swatch')?.dataset.colour;
    // A press in the gap between swatches finds no colour and does nothing.
    if (colour) this.onPick(colour);
  }

  #move(event: KeyboardEvent): void {
    const step = steps[event.key];
    if (!step) return;
    // Keeps the arrows, Home and End from scrolling as well.
    event.preventDefault();
    this.#swatches[step(this.#swatches.indexOf(event.target as HTMLButtonElement), this.#swatches.length - 1)]?.focus();
  }
}
