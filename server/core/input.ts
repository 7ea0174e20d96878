import { isRecord } from '#domain/json';

/** Reads of what a client sent: the value in its type, or the empty one. */
export function textOf(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

/** What stands before amounts. Some replies repeat it for each day of many years. */
export function currencySignOf(value: unknown): string {
  return textOf(value).slice(0, 8) || '£';
}

export function recordOf(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}

export function isTextList(value: unknown): value is string[] {
  return Array.isArray(value) && value.every((item) => typeof item === 'string');
}
