/*
 * Builds a desktop entry from a path with a space, quotes and a percent sign, and checks its
 * escaped command.
 */
import { expect, test } from 'vitest';
import { desktopEntry } from './schemeClient.ts';

test('the desktop entry starts the program whatever its path holds', () => {
  const entry = desktopEntry('lumeto', ['/usr/bin/node', '/home/a "b"/100%/start.mjs']);
  expect(entry).toContain(String.raw`Exec="/usr/bin/node" "/home/a \\"b\\"/100%%/start.mjs" %u`);
  expect(entry).toContain('MimeType=x-scheme-handler/lumeto;');
});
