import { sanitiseFragment } from '../elements/sanitise';
import type { Markup } from '../markup';

/** Rows that are written only when they come into view. */
export interface RowSource {
  readonly length: number;
  /** Exactly one element, or nothing. */
  markup(index: number): string | Markup;
}

export type VirtualRows = readonly (string | Markup)[] | RowSource;

/** A row that stands in the page. */
export interface ShownRow {
  index: number;
  text: string;
  el: HTMLElement;
}

const noRows: RowSource = { length: 0, markup: () => '' };

export function toSource(rows: VirtualRows | null | undefined): RowSource {
  if (!rows) return noRows;
  return 'markup' in rows ? rows : { length: rows.length, markup: (index) => rows[index] };
}

export function joinRows(first: RowSource, second: RowSource): RowSource {
  return {
    length: first.length + second.length,
    markup: (index) => (index < first.length ? first.markup(index) : second.markup(index - first.length)),
  };
}

export function buildRows(texts: readonly string[]): HTMLElement[] {
  const rows = Array.from(sanitiseFragment(texts.join('')).children) as HTMLElement[];
  if (rows.length !== texts.length) throw new Error('Every row of a virtual list must be exactly one element');
  return rows;
}

/** What a row's element was made of, or is to be made of. */
type Reuse = (index: number, write: () => string) => { text: string; el?: HTMLElement };

/** While the list stays the same, its rows needn't be written again. */
export function byIndex(shown: readonly ShownRow[]): Reuse {
  const rows = new Map(shown.map((row) => [row.index, row]));
  return (index, write) => rows.get(index) ?? { text: write() };
}

/** In a new list, a row with the same markup is the same row. */
export function byText(shown: readonly ShownRow[]): Reuse {
  const elements = new Map<string, HTMLElement[]>();
  for (const { text, el } of shown) elements.set(text, [...(elements.get(text) ?? []), el]);
  return (_index, write) => {
    const text = write();
    return { text, el: elements.get(text)?.shift() };
  };
}
