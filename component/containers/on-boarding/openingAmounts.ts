import { fromPence, type Pence } from '#domain/money';

const highestAmount: Pence = 999_999_999_999;
const writtenAmount = /^(?:\d+|\d{1,3}(?:,\d{3})+)(?:\.\d{1,2})?$/;

/** An amount as people write it, in whole pence; null for anything else. */
export function parseAmount(text: string, allowsEmpty = false): Pence | null {
  const written = text.trim();
  if (!written) return allowsEmpty ? 0 : null;
  if (!writtenAmount.test(written)) return null;
  const [whole, decimals = ''] = written.replaceAll(',', '').split('.');
  const pence = Number(whole + decimals.padEnd(2, '0'));
  return pence <= highestAmount ? pence : null;
}

/** The form that the server takes balances in. */
export function amountText(pence: Pence): string {
  return fromPence(pence).toFixed(2);
}
