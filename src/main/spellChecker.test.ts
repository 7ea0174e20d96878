import { expect, test } from 'vitest';
import { configureSpellChecker } from './spellChecker.ts';
import { FakePlatform } from './testing/fakePlatform.ts';

test.each([
  ['linux', ['de-DE', 'en-US', 'en-GB'], ['en-GB']],
  ['win32', ['de-DE', 'en-US', 'en-AU'], ['en-US']],
  ['linux', ['de-DE', 'fr-FR'], []],
  ['darwin', ['en-GB'], []],
])('spelling is checked in British English, or else another one, outside macOS: %s with %j', (system, availableLanguages, chosen) => {
  const platform = new FakePlatform();
  platform.spellChecker.availableLanguages = availableLanguages;
  configureSpellChecker(platform, system);
  expect(platform.spellChecker).toMatchObject({ isEnabled: true, languages: chosen });
});
