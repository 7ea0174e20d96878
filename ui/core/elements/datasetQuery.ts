type DatasetValue = string | number | boolean | null | undefined;

/** Names of data attributes, as written after "data-", and the values or words they must hold. */
export type DatasetQuery = Record<string, DatasetValue | readonly DatasetValue[]>;

/** Text inside a quoted CSS string or `url()`. */
export function escapeCssString(text: string): string {
  return text.replace(/["\\]/g, '\\$&').replace(/\n/g, '\\A ').replace(/\r/g, '\\D ');
}

function condition(name: string, value: DatasetValue): string {
  const text = String(value ?? '').trim();
  const operator = text === '' || /\s/.test(text) ? '=' : '~=';
  return `[data-${name}${operator}"${escapeCssString(text)}"]`;
}

/** A selector for elements that meet every condition; empty when there is none. */
export function datasetSelector(query: DatasetQuery): string {
  return Object.entries(query ?? {})
    .filter(([name]) => /^[\w-]+$/.test(name))
    .flatMap(([name, value]) => [value].flat().map((one) => condition(name, one as DatasetValue)))
    .join('');
}
