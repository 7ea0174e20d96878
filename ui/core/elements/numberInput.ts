import { groupThousands } from '#domain/money';

/** Leaves digits and one point; a leading minus only where the number may be negative. */
export function cleanNumber(input: unknown, signed = false): string {
  const text = String(input ?? '');
  const sign = signed && /^\s*-/.test(text) ? '-' : '';
  const [whole, decimals] = text.replace(/[^\d.]/g, '').split('.');
  return sign + whole + (decimals === undefined ? '' : `.${decimals}`);
}

/** An amount from elsewhere whose decimals follow a comma, "1.234,50 €", with a point in its place; any other text as it is. */
export function withDecimalPoint(text: string): string {
  const [, sign, whole, decimals] = /^([^\d.,]*)(\d+|\d{1,3}(?:[.\s'’]\d{3})+),(\d{1,2})[^\d.,]*$/.exec(text) ?? [];
  return whole ? `${sign}${whole.replace(/\D/g, '')}.${decimals}` : text;
}

/** The cleaned number with a comma between thousands; a number being typed may still end in its point. */
export function groupNumber(input: unknown, signed = false): string {
  const [whole, decimals] = cleanNumber(input, signed).split('.');
  const grouped = groupThousands(whole);
  return decimals === undefined ? grouped : `${grouped}.${decimals}`;
}

/** Where the caret stands behind the given count of digits, points and minus signs. */
export function caretBehind(text: string, count: number): number {
  let seen = 0;
  if (count <= 0) return 0;
  for (let index = 0; index < text.length; index++) {
    if (/[\d.-]/.test(text[index]) && ++seen === count) return index + 1;
  }
  return text.length;
}
