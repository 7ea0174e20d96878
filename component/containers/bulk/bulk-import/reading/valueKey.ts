/** Two cells that differ in letter case or spacing only are the same value. */
export function normaliseCsvValueKey(value: unknown): string {
  const text = String(value ?? '').trim();
  // Asked for tens of thousands of cells at once, and nearly none needs it.
  return (unusualSpace.test(text) ? text.replace(/\s+/g, ' ') : text).toLowerCase();
}

const unusualSpace = /\s\s|[^\S ]/;

/** How an empty cell is called. */
export const blankLabel = 'Blank';

/** A column's value as a heading or choice: texts in capitals read better this way. */
export function formatColumnValue(value: unknown): string {
  const text = String(value ?? '')
    .trim()
    .toLowerCase();
  return text
    ? text.replace(/(^|[\s\-_/])([\p{L}\p{N}])/gu, (_all, before: string, first: string) => before + first.toUpperCase())
    : blankLabel;
}

/** The first few, for a sentence. */
export function quoteValues(values: readonly string[]): string {
  const named = values.slice(0, 3).map((value) => `"${value}"`);
  return [...named, ...(values.length > 3 ? [`${values.length - 3} more`] : [])].join(', ');
}

/** The first written form of each text; blanks are dropped. */
export function getUniqueTexts(texts: Iterable<unknown>): string[] {
  const first = new Map<string, string>();
  for (const each of texts) {
    const text = String(each ?? '').trim();
    const key = normaliseCsvValueKey(text);
    if (key && !first.has(key)) first.set(key, text);
  }
  return [...first.values()];
}
