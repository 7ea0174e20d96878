/**
 * Money is kept as whole pence: sums of thousands of rows stay exact.
 * Amounts cross the API as numbers with two decimals.
 */
export type Pence = number;

/** Nearest whole pence of an amount; halves go away from zero. */
export function toPence(amount: number): Pence {
  const pence = Math.round(Math.abs(amount) * 100 + 1e-7);
  return amount < 0 ? -pence : pence;
}

export function fromPence(pence: Pence): number {
  return pence / 100;
}

export function sumOf(amounts: readonly Pence[]): Pence {
  return amounts.reduce((sum, pence) => sum + pence, 0);
}

/** Puts commas between the thousands of a whole number's digits. */
export function groupThousands(digits: string): string {
  let grouped = '';
  let start = digits.length;
  // One way through: a whole document may end up in an amount's field.
  for (; start > 3 && digits[start - 4] !== '-'; start -= 3) grouped = `,${digits.slice(start - 3, start)}${grouped}`;
  return digits.slice(0, start) + grouped;
}

/** Two decimals behind the currency's sign. */
export function moneyText(pence: Pence, currency: string): string {
  const [units, rest] = fromPence(Math.abs(pence)).toFixed(2).split('.');
  return `${pence < 0 ? '-' : ''}${currency}${groupThousands(units)}.${rest}`;
}
