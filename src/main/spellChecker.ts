import type { Platform } from './platform/types.ts';

/** macOS checks in the languages that it finds in the text. */
export function configureSpellChecker({ spellChecker }: Pick<Platform, 'spellChecker'>, system: string = process.platform): void {
  spellChecker.enable();
  if (system === 'darwin') return;
  const { availableLanguages } = spellChecker;
  const language = availableLanguages.includes('en-GB') ? 'en-GB' : availableLanguages.find((each) => each.startsWith('en-'));
  if (language) spellChecker.setLanguages([language]);
}
