const decimalText = /^(-?)(\d+)(?:\.(\d{1,2}))?$/;

/** Whole pennies of an amount; a bigint is taken as pennies already. */
function toWholePennies(amount: unknown): bigint | null {
  if (typeof amount === 'bigint') return amount;
  if (typeof amount === 'number') return Number.isFinite(amount) ? BigInt(Math.round(amount * 100)) : null;
  if (typeof amount !== 'string') return null;
  const match = decimalText.exec(amount.trim().replaceAll(',', ''));
  if (!match) return null;
  const [, sign, units, decimals = ''] = match;
  const pennies = BigInt(units + decimals.padEnd(2, '0'));
  return sign ? -pennies : pennies;
}

/** Equal parts that add up to the total exactly; the first ones carry the odd pennies. */
export function splitPennies(total: bigint, parts: number): bigint[] {
  const count = BigInt(parts);
  const [share, oddPennies] = [total / count, total % count];
  const penny = oddPennies < 0n ? -1n : 1n;
  return Array.from({ length: parts }, (_, index) => (BigInt(index) < oddPennies * penny ? share + penny : share));
}

/** The parts of an amount as texts. Null when the amount or the number of parts can't be read. */
export function splitAmount(amount: number | string | bigint, parts: number): string[] | null {
  if (!Number.isInteger(parts) || parts <= 0) return null;
  const total = toWholePennies(amount);
  return total === null ? null : splitPennies(total, parts).map(formatPennies);
}

function formatPennies(pennies: bigint): string {
  const magnitude = pennies < 0n ? -pennies : pennies;
  return `${pennies < 0n ? '-' : ''}${magnitude / 100n}.${String(magnitude % 100n).padStart(2, '0')}`;
}
