import { parseJson } from '#domain/json';
import type { CustomSelectOption } from './selectOptions';

type Options = readonly CustomSelectOption[];

/** The values that were meant: a list, a JSON list, texts joined by commas, or one text. */
export function readValues(value: unknown, options: Options): string[] {
  if (Array.isArray(value)) return value.map((entry) => String(entry ?? '').trim()).filter(Boolean);
  const text = String(value ?? '').trim();
  if (text === '') return [];
  if (text.startsWith('[')) return readJsonList(text);
  if (options.some((option) => option.value === text)) return [text];
  return text
    .split(',')
    .map((piece) => piece.trim())
    .filter(Boolean);
}

function readJsonList(text: string): string[] {
  const list = parseJson(text);
  return Array.isArray(list) ? readValues(list, []) : [];
}

/** What a multiple select holds for these values: known ones in the order of the options, and an exclusive one only by itself. */
export function normaliseValues(value: unknown, options: Options): string[] {
  const candidates = new Set(readValues(value, options));
  const allowed = options.filter((option) => !option.disabled);
  const chosen = allowed.filter((option) => candidates.has(option.value));
  const others = chosen.filter((option) => !option.exclusive);
  if (others.length > 0) return [...new Set(others.map((option) => option.value))];
  return (chosen.length > 0 ? chosen : allowed.filter((option) => option.exclusive)).slice(0, 1).map((option) => option.value);
}

export function toggleValue(values: readonly string[], value: string, options: Options): string[] {
  const isExclusive = (candidate: string) => options.some((option) => option.value === candidate && option.exclusive);
  if (isExclusive(value)) return [value];
  const others = values.filter((held) => held !== value && !isExclusive(held));
  return normaliseValues(values.includes(value) ? others : [...others, value], options);
}
