/*
 * Pins what detectPlatform returns for sample platform texts, each result joined into one string,
 * OS before CONTROL_KEY.
 */
import { expect, test } from 'vitest';
import { detectPlatform } from './constants';

test('the platform decides the name of the control key', () => {
  expect(['MacIntel', 'Win32', 'Linux x86_64', ''].map((text) => Object.values(detectPlatform(text)).join(' '))).toEqual([
    'macOS ⌘',
    'windows CTRL',
    'linux CTRL',
    'OS CTRL',
  ]);
});
