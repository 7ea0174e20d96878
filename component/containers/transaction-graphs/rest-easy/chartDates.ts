import { parseDayMonthYear } from '#core/dates';

/** Midnight UTC of the day a text names, or null. */
export function parseChartDate(value: unknown): Date | null {
  if (value instanceof Date) return isValid(value) ? value : null;
  const text = String(value ?? '').trim();
  if (!text) return null;
  const date = parseDayMonthYear(text) ?? new Date(/^\d{4}-\d{2}-\d{2}$/.test(text) ? `${text}T00:00:00Z` : text);
  return isValid(date) ? date : null;
}

const DAY_MS = 86_400_000;
const MONTHLY_GAP = 25;

const isValid = (date: Date) => !Number.isNaN(date.getTime());
const writer = (options: Intl.DateTimeFormatOptions) => new Intl.DateTimeFormat('en-GB', { ...options, timeZone: 'UTC' });
const fullDate = writer({ day: 'numeric', month: 'long', year: 'numeric' });

/** Short dates for an axis, and whole ones for its tooltips. What is no date stays as it is. */
export function chartDateLabels(labels: readonly string[]): { axis: string[]; titles: string[] } {
  const dates = labels.map(parseChartDate);
  const valid = dates.filter((date) => date !== null);
  // What a year began with may stand on its eve, which makes no second year of it.
  const years = valid.map((date, index) => new Date(date.getTime() + (index === 0 ? DAY_MS : 0)).getUTCFullYear());
  const isMultiYear = new Set(years).size > 1;
  const meanGap = valid.length < 2 ? 0 : (valid.at(-1)!.getTime() - valid[0].getTime()) / DAY_MS / (valid.length - 1);
  const short = writer({
    ...(meanGap < MONTHLY_GAP && { day: 'numeric' }),
    month: 'short',
    ...(isMultiYear && { year: '2-digit' }),
  });
  const write = (format: Intl.DateTimeFormat) => dates.map((date, index) => (date ? format.format(date) : labels[index]));
  return { axis: write(short), titles: write(fullDate) };
}
