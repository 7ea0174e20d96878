import { isLatin1, WordList, type Match } from './wordList.ts';

const MOST_SUGGESTIONS = 5;
/** Beside the likeliest word, one that is this much less likely is no help. */
const SPREAD = 1.2;
const FURTHEST = 2.6;
const TWO_WORDS_COST = 0.8;
const OWN_RANK = 2;

/** Tells which words of a language are misspelled, and what may have been meant. */
export class Dictionary {
  private readonly list: WordList;
  private readonly own = new Set<string>();

  constructor(lines: Buffer) {
    this.list = new WordList(lines);
  }

  /** One of the user's own; of its forms, the plainest first. */
  add(word: string): void {
    if (!this.knows(word)) this.own.add(withPlainApostrophe(word));
  }

  knows(word: string): boolean {
    const plain = withPlainApostrophe(word);
    const forms = [plain, plain.replace(/'s?$/i, '')].flatMap(spellings);
    return forms.some((form) => this.own.has(form) || this.list.rank(form) !== undefined);
  }

  /** The likeliest first. */
  suggest(word: string): string[] {
    const typed = withPlainApostrophe(word);
    // A short word is soon another one.
    const limit = Math.min(FURTHEST, 0.6 + 0.4 * typed.length);
    const matches = [...this.list.near(typed, limit), ...this.ownWords().near(typed, limit), ...this.twoWords(typed)];
    matches.sort((one, other) => one.cost - other.cost);
    const likely = matches.filter(({ cost }) => cost <= matches[0]!.cost + SPREAD);
    return [...new Set(likely.map((match) => likeTyped(match.word, typed)))].slice(0, MOST_SUGGESTIONS);
  }

  private ownWords(): WordList {
    const words = [...this.own].filter(isLatin1).sort((one, other) => one.length - other.length);
    return new WordList(Buffer.from(words.map((word) => `${OWN_RANK}${word}\n`).join(''), 'latin1'));
  }

  /** "alot": the space is missing. */
  private twoWords(typed: string): Match[] {
    const pairs = Array.from({ length: typed.length }, (_each, place) => [typed.slice(0, place), typed.slice(place)]);
    const common = pairs.filter((pair) => pair.every((part) => this.list.rank(part.toLowerCase()) === 0));
    return common.map((pair) => ({ word: pair.join(' ').toLowerCase(), cost: TWO_WORDS_COST }));
  }
}

function withPlainApostrophe(word: string): string {
  return word.replaceAll('’', "'");
}

/** "Bank" and "BANK" are right where "bank" is, "LONDON" where "London" is. */
function spellings(word: string): string[] {
  const lower = word.toLowerCase();
  if (word === word.toUpperCase()) return [word, lower, capitalise(lower)];
  return word === capitalise(lower) ? [word, lower] : [word];
}

function likeTyped(word: string, typed: string): string {
  if (typed.length > 1 && typed === typed.toUpperCase()) return word.toUpperCase();
  return typed === capitalise(typed) && word === word.toLowerCase() ? capitalise(word) : word;
}

function capitalise(word: string): string {
  return word.slice(0, 1).toUpperCase() + word.slice(1);
}
