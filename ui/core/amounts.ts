import { groupThousands } from '#domain/money';
import { UserState } from './state/userState';

export { splitAmount } from '#domain/instalments';

/** `toFixed` rounds from the exact stored value, halves away from zero; locale formatting would not. */
function fixed(value: number, places: number): string {
  const text = value.toFixed(places);
  return Number(text) === 0 ? text.replace('-', '') : text;
}

/** Whether an amount shows as less than zero; a rest below half a penny does not. */
export function isBelowZero(value: number): boolean {
  return Number(value.toFixed(2)) < 0;
}

/** Two decimals and commas between thousands, the same in every region. */
export function formatAmount(value: number | string): string {
  const number = typeof value === 'number' ? value : Number.parseFloat(value);
  if (!Number.isFinite(number)) return '–';
  const [units, decimals] = fixed(number, 2).split('.');
  return `${groupThousands(units)}.${decimals}`;
}

/** How many of something, as long as it is read by people. */
export function formatCount(count: number): string {
  return groupThousands(String(count));
}

export function formatMoney(value: unknown): string {
  if (typeof value !== 'number') return String(value);
  return `${isBelowZero(value) ? '-' : ''}${UserState.CURRENCY}${formatAmount(Math.abs(value))}`;
}

const compactUnits = [
  { size: 1_000_000_000, letter: 'B' },
  { size: 1_000_000, letter: 'M' },
  { size: 1_000, letter: 'K' },
];

/** For axes, which have a fixed width: beside a sign such as "CHF" there is no room for empty decimals. */
export function formatCompactMoney(value: unknown): string {
  if (typeof value !== 'number') return String(value);
  const magnitude = Math.abs(value);
  const unit = compactUnits.find(({ size }) => magnitude >= size);
  if (!unit || !Number.isFinite(value)) return formatMoney(value).replace(UserState.CURRENCY.length > 1 ? /\.00$/ : '', '');
  const text = (magnitude / unit.size).toFixed(1).replace('.0', '');
  return `${value < 0 ? '-' : ''}${UserState.CURRENCY}${text}${unit.letter}`;
}

export function roundTo(value: number, mode: 'float' | 'int' = 'float', places = 2): number {
  const rounded = Number(fixed(value, places));
  if (mode === 'float') return rounded;
  return mode === 'int' ? Math.trunc(rounded) : value;
}

/**
 * Cleans the text of an amount as banks and files write it, with a comma for the decimals.
 * Never feed it the workspace's own money texts: their commas part the thousands.
 */
export function parseMoneyText(text: unknown): string | number {
  if (typeof text !== 'string') return Number.NaN;
  return text
    .trim()
    .replaceAll('\u2212', '-')
    .replace(/[^\d\-.,]/g, '')
    .replace(',', '.');
}

export function ordinal(value: number | string): string {
  const number = Number(value);
  if (!Number.isFinite(number)) return String(value);
  if ([11, 12, 13].includes(number % 100)) return `${value}th`;
  return `${value}${{ 1: 'st', 2: 'nd', 3: 'rd' }[number % 10] ?? 'th'}`;
}
