import { distance } from './distance.ts';

export interface Match {
  word: string;
  /** The smaller, the likelier it was meant. */
  cost: number;
}

/** Words of one length, side by side. */
interface Section {
  start: number;
  count: number;
}

const NEVER_SUGGESTED = 9;
const RANK_COST = 0.09;
const LENGTH_TOLERANCE = 3;
const LETTER_TOLERANCE = 4;
const LINE_END = '\n'.charCodeAt(0);
const ZERO = '0'.charCodeAt(0);

/**
 * Works on the file as it was read, one byte for each letter: a hundred thousand words are ready at once. The shortest
 * come first, those of one length in their order. Each line begins with a digit, 0 for the commonest words and 9 for
 * those that nobody wants to be offered.
 */
export class WordList {
  private readonly sections = new Map<number, Section>();

  constructor(private readonly lines: Buffer) {
    for (let start = 0; start < lines.length;) {
      const size = lines.indexOf(LINE_END, start) + 1 - start;
      let end = start + size;
      while (lines[end + size - 1] === LINE_END) end += size;
      this.sections.set(size - 2, { start, count: (end - start) / size });
      start = end;
    }
  }

  /** How common a word is; undefined for one that isn't here. */
  rank(word: string): number | undefined {
    if (!isLatin1(word)) return undefined;
    const wanted = Buffer.from(word, 'latin1');
    const { start, count } = this.sections.get(wanted.length) ?? { start: 0, count: 0 };
    const size = wanted.length + 2;
    for (let [first, last] = [0, count - 1]; first <= last;) {
      const middle = (first + last) >> 1;
      const line = start + middle * size;
      const order = this.lines.compare(wanted, 0, wanted.length, line + 1, line + 1 + wanted.length);
      if (order === 0) return this.lines[line]! - ZERO;
      if (order < 0) first = middle + 1;
      else last = middle - 1;
    }
    return undefined;
  }

  /** The words within this distance. */
  near(typed: string, limit: number): Match[] {
    const letters = Buffer.from(typed.toLowerCase(), 'latin1');
    const ownLetters = letterSet(letters, 0, letters.length);
    const found: Match[] = [];
    for (const [length, { start, count }] of this.sections) {
      if (Math.abs(length - letters.length) > LENGTH_TOLERANCE) continue;
      const size = length + 2;
      for (let line = start; line < start + count * size; line += size) {
        const end = line + 1 + length;
        // Comparing letter by letter takes its time, and most words are quite different ones.
        if (countBits(letterSet(this.lines, line + 1, end) ^ ownLetters) > LETTER_TOLERANCE) continue;
        const cost = distance(letters, this.lines, line + 1, end, limit);
        const rank = this.lines[line]! - ZERO;
        if (cost <= limit && rank !== NEVER_SUGGESTED)
          found.push({ word: this.lines.toString('latin1', line + 1, end), cost: cost + rank * RANK_COST });
      }
    }
    return found;
  }
}

export function isLatin1(word: string): boolean {
  return !/[^\0-\xff]/.test(word);
}

/** A bit for each letter. */
function letterSet(text: Uint8Array, start: number, end: number): number {
  let bits = 0;
  for (let index = start; index < end; index += 1) bits |= 1 << (text[index]! & 31);
  return bits;
}

function countBits(value: number): number {
  let bits = value - ((value >>> 1) & 0x55555555);
  bits = (bits & 0x33333333) + ((bits >>> 2) & 0x33333333);
  return Math.imul((bits + (bits >>> 4)) & 0x0f0f0f0f, 0x01010101) >>> 24;
}
