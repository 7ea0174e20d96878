import { closeSync, copyFileSync, existsSync, mkdirSync, openSync, readSync, readdirSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { Dictionary } from '../spelling/dictionary.ts';
import type { ContextMenuRequest, SpellChecker } from '../types.ts';
import { OwnWords } from './ownWords.ts';
import type { Page } from './pages/page.ts';

type Spelling = Pick<ContextMenuRequest, 'misspelledWord' | 'suggestions'>;

const EXTENSION = '.bdic';
/** The browser's name for a dictionary ends with its revision, which differs from version to version. */
const REVISIONS = ['10-1', '10-2', '10-3'];
/** It holds a checksum of the rest. */
const HEADER_SIZE = 32;
/** No menu shows a longer one, and looking for it would take minutes. */
const LONGEST_WORD = 80;
const NOTHING_WRONG: Spelling = { misspelledWord: '', suggestions: [] };

/** The browser underlines, but tells nobody what; the same words tell it here. */
export class BrowserSpellChecker implements SpellChecker {
  readonly availableLanguages: readonly string[];
  isEnabled = false;
  languages: readonly string[] = [];
  private readonly ownWords: OwnWords;
  private dictionary: Promise<Dictionary> | null = null;

  constructor(
    private readonly folder: string,
    private readonly profileFolder: string,
    private readonly pages: () => Page[],
  ) {
    const files = existsSync(folder) ? readdirSync(folder) : [];
    this.availableLanguages = files.filter((name) => name.endsWith(EXTENSION)).map((name) => basename(name, EXTENSION));
    this.ownWords = new OwnWords(join(profileFolder, 'Default', 'Custom Dictionary.txt'));
  }

  enable(): void {
    this.isEnabled = true;
  }

  setLanguages(languages: string[]): void {
    this.languages = languages;
  }

  /** Before the browser starts: it would fetch dictionaries of its own, which know other words than the menu. */
  placeDictionaries(): void {
    try {
      for (const language of this.languages) this.placeDictionary(language);
    } catch (error) {
      console.error('Spelling is not checked, as the dictionary could not be written:', error);
    }
  }

  /** The browser reads its list of own words only when it starts, so the pages are told as well. */
  addWord(word: string): void {
    const forms = this.ownWords.add(word);
    const source = `document.spellCheckCustomDictionary?.addWords(${JSON.stringify(forms)})`;
    for (const page of this.pages()) page.order('Page.addScriptToEvaluateOnNewDocument', { source, runImmediately: true });
    void this.dictionary?.then((dictionary) => forms.forEach((form) => dictionary.add(form)));
  }

  /** What a menu over this word tells; a menu without it is better than none. */
  async check(word: string): Promise<Spelling> {
    if (!word || word.length > LONGEST_WORD || !this.isEnabled) return NOTHING_WRONG;
    try {
      const dictionary = await (this.dictionary ??= this.openDictionary());
      return dictionary.knows(word) ? NOTHING_WRONG : { misspelledWord: word, suggestions: dictionary.suggest(word) };
    } catch (error) {
      console.error('The spelling of a word could not be checked:', error);
      return NOTHING_WRONG;
    }
  }

  private placeDictionary(language: string): void {
    const target = join(this.profileFolder, 'Dictionaries');
    const source = join(this.folder, language + EXTENSION);
    mkdirSync(target, { recursive: true, mode: 0o700 });
    for (const revision of REVISIONS) {
      const copy = join(target, `${language}-${revision}${EXTENSION}`);
      if (!existsSync(copy) || !readHeader(copy).equals(readHeader(source))) copyFileSync(source, copy);
    }
  }

  /** Not before it is asked for. */
  private async openDictionary(): Promise<Dictionary> {
    const language = this.languages[0] ?? this.availableLanguages[0];
    const [{ Dictionary }, lines] = await Promise.all([
      import('../spelling/dictionary.ts'),
      readFile(join(this.folder, `${language}.txt`)),
    ]);
    const dictionary = new Dictionary(lines);
    for (const word of this.ownWords.read()) dictionary.add(word);
    return dictionary;
  }
}

function readHeader(file: string): Buffer {
  const header = Buffer.alloc(HEADER_SIZE);
  const handle = openSync(file, 'r');
  readSync(handle, header);
  closeSync(handle);
  return header;
}
