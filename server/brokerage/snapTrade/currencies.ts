import { isKnownCurrency } from '../exchangeRates';

/** Coins that are kept at a dollar. */
const dollars = ['USDT', 'USDC'];

/** The currency that a code of the service stands for, and how much of it one is. Null where nobody tells what it is worth. */
export function readCurrency(told = ''): { code: string; unit: number } | null {
  // London quotes in pence.
  if (told === 'GBX' || told === 'GBp') return { code: 'GBP', unit: 0.01 };
  const code = dollars.includes(told) ? 'USD' : told;
  return isKnownCurrency(code) ? { code, unit: 1 } : null;
}
