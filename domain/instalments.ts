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

/**
 * Splits an amount into equal parts that add up to it exactly; the first parts carry the odd pennies.
 * Null when the amount or the number of parts can't be read.
 */
export function splitAmount(amount: number | string | bigint, parts: number): string[] | null {
  if (!Number.isInteger(parts) || parts <= 0) return null;
  const total = toWholePennies(amount);
  if (total === null) return null;

  const magnitude = total < 0n ? -total : total;
  const share = magnitude / BigInt(parts);
  const oddPennies = Number(magnitude % BigInt(parts));
  return Array.from({ length: parts }, (_, index) => {
    const pennies = index < oddPennies ? share + 1n : share;
    const sign = total < 0n && pennies > 0n ? '-' : '';
    return `${sign}${pennies / 100n}.${String(pennies % 100n).padStart(2, '0')}`;
  });
}
