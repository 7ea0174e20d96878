/**
 * Lets screen readers hear which row is highlighted. The open list stands at the end of the page, in a tree of its own
 * that the trigger can't point into, so the row is repeated beside the trigger.
 */
export class RowEcho {
  readonly #rows: readonly HTMLElement[];
  #turn = 0;

  constructor(
    private readonly trigger: HTMLElement,
    private readonly list: HTMLElement,
  ) {
    this.#rows = [...list.children] as HTMLElement[];
  }

  name(label: string): void {
    this.list.ariaLabel = label;
  }

  repeat(row: HTMLElement | null, shown: readonly HTMLElement[]): void {
    this.list.hidden = !row;
    if (!row) return this.trigger.removeAttribute('aria-activedescendant');
    // Two take turns: a text that changes in the same row goes unheard.
    this.#turn = 1 - this.#turn;
    const echo = this.#rows[this.#turn];
    this.#rows.forEach((each) => (each.hidden = each !== echo));
    echo.textContent = row.ariaLabel ?? row.querySelector('.select-option-label')!.textContent;
    echo.ariaSelected = row.ariaSelected;
    echo.ariaPosInSet = String(shown.indexOf(row) + 1);
    echo.ariaSetSize = String(shown.length);
    this.trigger.setAttribute('aria-activedescendant', echo.id);
  }
}
