import { sanitiseFragment } from '../elements/sanitise';
import { html } from '../markup';

export interface ContentOptions {
  keep_parity: boolean;
  show_no_data_row: boolean;
  no_data_class: string;
  no_data_text: string;
}

interface Spacers {
  parity: HTMLElement;
  top: HTMLElement;
  bottom: HTMLElement;
}

/** The part of a virtual list that stands in the page: some rows between two spacers. */
export class ListContent {
  #spacers: Spacers | null = null;

  constructor(
    private readonly element: HTMLElement,
    private readonly options: ContentOptions,
    private readonly rowTag: () => string,
  ) {}

  /** Elements that stay are never taken out of the page, so focus, hover and running animations survive. */
  write(rows: readonly HTMLElement[]): void {
    const wanted = new Set<Element>(rows);
    const spacers = new Set<Element>(this.#spacers ? Object.values(this.#spacers) : []);
    for (const child of Array.from(this.element.children)) {
      if (!wanted.has(child) && !spacers.has(child)) child.remove();
    }
    let next = this.#spacers?.top.isConnected ? this.#spacers.top.nextElementSibling : this.element.firstElementChild;
    for (const row of rows) {
      if (row === next) next = next.nextElementSibling;
      else this.element.insertBefore(row, next);
    }
  }

  /** As high as the rows above and below; `start` is how many of them come before. */
  placeSpacers(above: number, below: number, start: number): void {
    this.#spacers ??= this.#buildSpacers();
    const { parity, top, bottom } = this.#spacers;
    if (above && !top.isConnected) this.element.prepend(...(this.options.keep_parity ? [parity, top] : [top]));
    if (below && !bottom.isConnected) this.element.append(bottom);
    setStyle(top, 'height', `${above}px`);
    setStyle(bottom, 'height', `${below}px`);
    if (!above) [parity, top].forEach((spacer) => spacer.remove());
    if (!below) bottom.remove();
    setStyle(this.element, 'counter-increment', `vantry-counter ${start}`);
  }

  #buildSpacers(): Spacers {
    const spacer = (kind: string) => {
      const el = document.createElement(this.rowTag());
      el.className = `vantry-extra-row vantry-${kind}`;
      // The browser holds on to a row in view while rows above it change their height, not to a spacer.
      el.style.overflowAnchor = 'none';
      return el;
    };
    return { parity: spacer('keep-parity'), top: spacer('top-space'), bottom: spacer('bottom-space') };
  }

  noDataRow(): HTMLElement[] {
    if (!this.options.show_no_data_row) return [];
    const row = document.createElement(this.rowTag());
    row.className = this.options.no_data_class;
    if (row.localName === 'tr') row.append(sanitiseFragment(html`<td colspan="100">${this.options.no_data_text}</td>`.text));
    else row.textContent = this.options.no_data_text;
    return [row];
  }
}

/** Writing even the same value makes the browser look at the whole list again. */
function setStyle({ style }: HTMLElement, property: string, value: string): void {
  if (style.getPropertyValue(property) !== value) style.setProperty(property, value);
}
