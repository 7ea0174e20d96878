import { groupThousands } from '#domain/money';

/** Leaves digits and one point; a leading minus only where the number may be negative. */
export function cleanNumber(input: unknown, signed = false): string {
  const text = String(input ?? '');
  const sign = signed && /^\s*-/.test(text) ? '-' : '';
  const [whole, decimals] = text.replace(/[^\d.]/g, '').split('.');
  return sign + whole + (decimals === undefined ? '' : `.${decimals}`);
}

/** The cleaned number with a comma between thousands; a number being typed may still end in its point. */
function groupNumber(input: unknown, signed = false): string {
  const [whole, decimals] = cleanNumber(input, signed).split('.');
  const grouped = groupThousands(whole);
  return decimals === undefined ? grouped : `${grouped}.${decimals}`;
}

/** What stands in a number's field. */
export interface NumberText {
  text: string;
  /** Whether its commas are the field's own: whoever sets separators sees just what they type. */
  isGrouped: boolean;
  /** Such a point may part thousands. */
  isPointTyped: boolean;
}

const isPlain = (text: string) => /^-?\d*(?:\.\d*)?$/.test(text);
const isWellGrouped = (text: string) => /^-?\d{1,3}(?:,\d{3})*(?:\.\d*)?$/.test(text);
const withoutCommas = (text: string) => text.replaceAll(',', '');

/** A number that a person hasn't typed. */
export function writtenNumber(value: unknown): NumberText {
  const text = String(value ?? '');
  const isGrouped = isPlain(text) || isWellGrouped(text);
  return { text: isGrouped ? groupNumber(text, true) : text, isGrouped, isPointTyped: false };
}

/** The next text after typing, with commas between thousands while they are the field's own, and where the caret then stands. */
export function retypeNumber(known: NumberText, typed: string, caret: number, inputType = ''): NumberText & { caret: number } {
  if (inputType.startsWith('history') && isWellGrouped(typed)) return { ...known, text: typed, isGrouped: true, caret };
  const kept = known.isGrouped ? withoutCommas : (text: string) => text;
  const isContinued = known.text.endsWith(typed.slice(caret));
  const unchanged = isContinued ? known.text.length - (typed.length - caret) : 0;
  let start = 0;
  while (start < Math.min(unchanged, caret) && known.text[start] === typed[start]) start++;
  const inserted = typed.slice(start, caret);
  let before = kept(typed.slice(0, start)) + inserted;
  let after = isContinued ? kept(typed.slice(caret)) : typed.slice(caret);
  if (known.isGrouped && known.text !== typed && before + after === withoutCommas(known.text)) {
    // Only a comma went, which comes back: the digit beside it was meant.
    if (inputType === 'deleteContentForward') after = after.slice(1);
    if (inputType === 'deleteContentBackward') before = before.slice(0, -1);
  }
  const text = before + after;
  if (!isPlain(text)) return { text, isGrouped: false, isPointTyped: false, caret: before.length };
  const grouped = groupNumber(text, true);
  const isPointTyped = text.includes('.') && (known.isPointTyped || !known.isGrouped || inserted.includes('.'));
  return { text: grouped, isGrouped: true, isPointTyped, caret: caretBehind(grouped, before.length) };
}

/** Where the caret stands behind the given count of digits, points and minus signs. */
function caretBehind(text: string, count: number): number {
  let seen = 0;
  if (count <= 0) return 0;
  for (let index = 0; index < text.length; index++) {
    if (/[\d.-]/.test(text[index]) && ++seen === count) return index + 1;
  }
  return text.length;
}
