/*
 * Exercises the settings store on real files: handles that share a file, a damaged file and a
 * failing write. The tests compare what the store answers with what the file holds.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openSettingsStore } from './settingsStore.ts';

let folder: string;

// A new folder for each test also means a new store, because open stores are kept by file path for
// the life of the process.
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'lumeto-settings-'))));
afterEach(() => rmSync(folder, { recursive: true }));

const readFile = () => JSON.parse(readFileSync(join(folder, 'lumeto.json'), 'utf8')) as unknown;

test('keeps what another handle on the same file has written', () => {
  const flags = openSettingsStore(folder, 'lumeto');
  const changelog = openSettingsStore(folder, 'lumeto');
  flags.set('auth.onboarded', true);
  changelog.set('changelog.seenVersions', { '1.2.3': 'today' });
  // Written through the first handle after the second has changed the file; a private copy in
  // `flags` would wipe out the changelog here.
  flags.set('auth.other', 1);
  expect(flags.get('changelog.seenVersions')).toEqual({ '1.2.3': 'today' });
  expect(readFile()).toEqual({ auth: { onboarded: true, other: 1 }, changelog: { seenVersions: { '1.2.3': 'today' } } });
});

test('starts empty when the file is damaged', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  writeFileSync(join(folder, 'lumeto.json'), '{"auth":');
  const store = openSettingsStore(folder, 'lumeto');
  expect(store.get('auth.onboarded')).toBeUndefined();
  store.set('auth.onboarded', false);
  expect(readFile()).toEqual({ auth: { onboarded: false } });
});

test('keeps the old value when the file cannot be written', () => {
  const store = openSettingsStore(folder, 'lumeto');
  store.set('auth.onboarded', true);
  // A folder in the place of the temporary file makes the write fail before the rename, so neither
  // the file nor the value in memory changes.
  mkdirSync(join(folder, 'lumeto.json.new'));
  expect(() => store.set('auth.onboarded', false)).toThrow();
  expect(store.get('auth.onboarded')).toBe(true);
});
