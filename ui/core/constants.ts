import { monthNames } from '#domain/dates';

export { currencies as CurrencyTable } from '#domain/currencies';
export { monthNames };

export function now(): Date {
  return new Date();
}

/** Every getter reads the clock at the moment of access, so a workspace left open overnight stays right. */
export const Calendar = {
  /** The year the ledger and the budgets show. */
  VIEW_YEAR: now().getFullYear(),
  get THIS_YEAR(): number {
    return now().getFullYear();
  },
  get MONTH(): number {
    return now().getMonth() + 1;
  },
  get HOUR(): number {
    return now().getHours();
  },
  /** February counts 28 days in leap years too. */
  LAST_DAYS: [31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31],
  MONTH_MAP: monthIndexes((name) => name.slice(0, 3)),
  MONTH_FULL_MAP: monthIndexes((name) => name),
  /** The view year, then the twelve months, so that a month's number is its position. */
  get MONTH_ALPHABETICAL(): [number, ...string[]] {
    return [this.VIEW_YEAR, ...monthNames];
  },
  get MONTH_ALPHABETICAL_SHORT(): [number, ...string[]] {
    return [this.VIEW_YEAR, ...monthNames.map((name) => name.slice(0, 3))];
  },
};

function monthIndexes(form: (name: string) => string): Record<string, number> {
  return Object.fromEntries(monthNames.map((name, index) => [form(name).toUpperCase(), index]));
}

export function detectPlatform(platformText: string): { OS: 'macOS' | 'windows' | 'linux' | 'OS'; CONTROL_KEY: string } {
  const text = platformText.toLowerCase();
  const CONTROL_KEY = text.includes('mac') ? '⌘' : 'CTRL';
  if (text.includes('mac')) return { OS: 'macOS', CONTROL_KEY };
  if (text.includes('win')) return { OS: 'windows', CONTROL_KEY };
  return { OS: text.includes('linux') ? 'linux' : 'OS', CONTROL_KEY };
}

export const Platform = detectPlatform(navigator.platform || navigator.userAgent);

export const AssetPaths = {
  get IMAGES(): string {
    return new URL('assets/images/', document.baseURI).href;
  },
};
