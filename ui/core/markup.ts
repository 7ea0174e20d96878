import { html, type Markup } from '#domain/markup';
import { formatAmount, isBelowZero } from './amounts';
import { UserState } from './state/userState';

export { escapeHtml, html, Markup, type MarkupValue } from '#domain/markup';
export { normaliseName } from '#domain/merchants';

/** Free text for a data attribute whose reader decodes it again. */
export function encodeDataValue(value: unknown = ''): string {
  return encodeURIComponent(String(value ?? ''));
}

export function formatSignedMoney(amount = 0): string {
  const text = `${UserState.CURRENCY}${formatAmount(Math.abs(amount))}`;
  return isBelowZero(amount) ? `- ${text}` : text;
}

export function optionMarkup({
  value = '',
  label = '',
  selected = false,
}: {
  value?: string | number;
  label?: string;
  selected?: boolean;
}): Markup {
  return html`<option value="${value}"${selected ? ' selected' : ''}>${label}</option>`;
}

/** The hint under a merchant name that was changed, naming what the file said. */
export function wasNameMarkup({ originalName = '' }: { originalName?: string }): Markup {
  return html`Was: <b>${originalName}</b>`;
}

const tones = ['neutral', 'good', 'warn', 'danger'] as const;
type InsightTone = (typeof tones)[number];

export function toneOrNeutral(tone: unknown): InsightTone {
  return tones.find((known) => known === tone) ?? 'neutral';
}

export function capitalise(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1).toLowerCase();
}

export function titleCase(text: string): string {
  return text.split(' ').map(capitalise).join(' ');
}

export function truncate(text: string, limit: number): string {
  return text.length <= limit ? text : `${text.slice(0, limit)}...`;
}

export function isTruthyText(value: unknown): boolean {
  return ['true', '1', 'yes', 'y'].includes(String(value).toLowerCase());
}

/** Takes three, six or eight hexadecimal digits; an alpha given with the colour is left aside. */
export function hexToRgba(colour: string, alpha: number): string {
  const digits = colour.replace('#', '');
  const pairs = digits.length === 3 ? Array.from(digits, (digit) => digit + digit) : (digits.match(/../g) ?? []);
  const channels = pairs.slice(0, 3).map((pair) => Number.parseInt(pair, 16));
  return `rgba(${channels.join(', ')}, ${alpha})`;
}

export function copyToClipboard(text: string): Promise<void> {
  return navigator.clipboard.writeText(text);
}

/** Least number of single-character insertions, deletions and replacements that turn one text into the other. */
export function levenshtein(a: string, b: string): number {
  let previous = Array.from({ length: b.length + 1 }, (_, column) => column);
  for (let row = 1; row <= a.length; row += 1) {
    const current = [row];
    for (let column = 1; column <= b.length; column += 1) {
      const replacement = previous[column - 1] + (a[row - 1] === b[column - 1] ? 0 : 1);
      current.push(Math.min(previous[column] + 1, current[column - 1] + 1, replacement));
    }
    previous = current;
  }
  return previous[b.length];
}

interface DatedEntry {
  date?: string | null;
}

function dayOf(entry: DatedEntry): number {
  const [day, month, year] = String(entry.date ?? '')
    .split('/')
    .map((part) => Number.parseInt(part, 10));
  return new Date(year ?? NaN, (month ?? NaN) - 1, day ?? NaN).getTime();
}

/** Where a dated entry goes in a list sorted newest first: after all of its own day. */
export function dateInsertionIndex(entry: DatedEntry, list: readonly DatedEntry[]): number {
  const day = dayOf(entry);
  let low = 0;
  let high = list.length;
  while (low < high) {
    const middle = Math.floor((low + high) / 2);
    if (day > dayOf(list[middle])) high = middle;
    else low = middle + 1;
  }
  return low;
}
