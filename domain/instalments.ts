import type { Pence } from './money';

const decimalText = /^(-?)(\d+)(?:\.(\d{1,2}))?$/;

/** Whole pence of an amount; a bigint is taken as pence already. */
function toWholePence(amount: unknown): bigint | null {
  if (typeof amount === 'bigint') return amount;
  if (typeof amount === 'number') return Number.isFinite(amount) ? BigInt(Math.round(amount * 100)) : null;
  if (typeof amount !== 'string') return null;
  const match = decimalText.exec(amount.trim().replaceAll(',', ''));
  if (!match) return null;
  const [, sign, units, decimals = ''] = match;
  const pence = BigInt(units + decimals.padEnd(2, '0'));
  return sign ? -pence : pence;
}

/** Equal parts that add up to the total exactly; the first ones carry the odd pence. */
export function splitPence(total: bigint, parts: number): bigint[] {
  const count = BigInt(parts);
  const [share, oddPence] = [total / count, total % count];
  const penny = oddPence < 0n ? -1n : 1n;
  return Array.from({ length: parts }, (_, index) => (BigInt(index) < oddPence * penny ? share + penny : share));
}

/** The parts of an amount as texts. Null when the amount or the number of parts can't be read. */
export function splitAmount(amount: number | string | bigint, parts: number): string[] | null {
  if (!Number.isInteger(parts) || parts <= 0) return null;
  const total = toWholePence(amount);
  return total === null ? null : splitPence(total, parts).map(formatPence);
}

function formatPence(pence: bigint): string {
  const magnitude = pence < 0n ? -pence : pence;
  return `${pence < 0n ? '-' : ''}${magnitude / 100n}.${String(magnitude % 100n).padStart(2, '0')}`;
}

/** Fifty years. */
const MOST_INSTALMENTS = 600;

/** What a person has to put right before a cost can be spread over so many months; null when it can. */
export function spreadProblem(pence: Pence, months: number): string | null {
  if (!Number.isInteger(months) || months < 2) return 'DPA needs at least 2 months so the cost can be split across more than one payment.';
  if (months > MOST_INSTALMENTS) return `A cost can be spread over ${MOST_INSTALMENTS} months at the most.`;
  return months > pence ? 'Choose fewer months: each of them needs at least a penny.' : null;
}
