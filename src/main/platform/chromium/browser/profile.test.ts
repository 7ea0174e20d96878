import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync } from 'node:fs';
import { hostname, tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { BrowserOptions } from './launchFlags.ts';
import { forgetOtherComputer, prepareProfile } from './profile.ts';

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'lumeto-profile-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return folder;
}

test('the lock of another computer is removed, this one’s own is left to the browser', () => {
  const [backup, own] = [newFolder(), newFolder()];
  symlinkSync('annas-old-laptop-4711', join(backup, 'SingletonLock'));
  symlinkSync('/tmp/gone/SingletonSocket', join(backup, 'SingletonSocket'));
  symlinkSync(`${hostname()}-4711`, join(own, 'SingletonLock'));
  [backup, own].forEach(forgetOtherComputer);
  expect([readdirSync(backup), readdirSync(own)]).toEqual([[], ['SingletonLock']]);
});

test('preferences that cannot be written keep nobody out', () => {
  const profileFolder = newFolder();
  const options = { profileFolder, spelling: { isEnabled: true, languages: [] } } as unknown as BrowserOptions;
  prepareProfile(options);
  const file = join(profileFolder, 'Default', 'Preferences');
  const before = readFileSync(file, 'utf8');
  const silent = vi.spyOn(console, 'warn').mockReturnValue();
  mkdirSync(`${file}.new`);
  prepareProfile({ ...options, spelling: { isEnabled: false, languages: [] } });
  expect(readFileSync(file, 'utf8')).toBe(before);
  silent.mockRestore();
});
