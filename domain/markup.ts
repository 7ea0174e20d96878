const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

/** Escapes a value for element text and for quoted attribute values alike. */
export function escapeHtml(value: unknown): string {
  if (value === null || value === undefined) return '';
  return String(value).replace(/[&<>"']/g, (character) => entities[character]);
}

/** Finished markup. `html` puts it into other markup as it stands; anything else gets escaped. */
export class Markup {
  constructor(readonly text: string) {}

  toString(): string {
    return this.text;
  }
}

export type MarkupValue = Markup | string | number | boolean | null | undefined | readonly MarkupValue[];

function toMarkupText(value: MarkupValue): string {
  if (value instanceof Markup) return value.text;
  if (Array.isArray(value)) return value.map(toMarkupText).join('');
  return escapeHtml(value);
}

/**
 * The one way to write markup. Every value is escaped, except markup made by `html` itself; lists are joined;
 * null and undefined leave nothing. Booleans are written out, as ARIA attributes want them.
 */
export function html(parts: TemplateStringsArray, ...values: MarkupValue[]): Markup {
  return new Markup(parts.reduce((text, part, index) => text + toMarkupText(values[index - 1]) + part));
}
