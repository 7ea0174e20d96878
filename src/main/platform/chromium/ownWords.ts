import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

const CHECKSUM = 'checksum_v1 = ';
const ONE_WORD = /^[\p{L}\p{M}'’]{1,80}$/u;

/** The user's own words, in the file that the browser reads them from when it starts. */
export class OwnWords {
  constructor(private readonly file: string) {}

  /** "zorb", "Zorb", "ZORB", "zorb's": the plainest forms come first. */
  read(): string[] {
    try {
      const lines = readFileSync(this.file, 'utf8').split('\n');
      const words = lines.filter((line) => line && !line.startsWith(CHECKSUM));
      return words.sort((one, other) => one.length - other.length || (one < other ? 1 : -1));
    } catch {
      return [];
    }
  }

  /** Answers every form that is right from now on. */
  add(word: string): string[] {
    if (!ONE_WORD.test(word)) return [];
    const forms = formsOf(word);
    const words = [...new Set([...this.read(), ...forms])].sort();
    const text = words.map((each) => `${each}\n`).join('');
    const checksum = createHash('md5').update(text).digest('hex');
    mkdirSync(dirname(this.file), { recursive: true, mode: 0o700 });
    writeFileSync(`${this.file}.new`, `${text}${CHECKSUM}${checksum}`, { mode: 0o600 });
    renameSync(`${this.file}.new`, this.file);
    return forms;
  }
}

/** The browser knows no grammar: "Zorb's", "ZORB", and "Zorb" where a sentence begins, are words to themselves. */
function formsOf(word: string): string[] {
  const spellings = new Set([word, word.slice(0, 1).toUpperCase() + word.slice(1), word.toUpperCase()]);
  return [...spellings].flatMap((each) => (/['’]s$/.test(each) ? [each] : [each, `${each}'s`]));
}
