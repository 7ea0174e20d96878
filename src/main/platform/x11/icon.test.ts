/*
 * Runs a picture from the build folder through windowIcon and checks the size, a clear corner and
 * a spot near the top edge.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { windowIcon } from './icon.ts';

test('a picture becomes an icon of 64 by 64 with its own colours', () => {
  const [width, height, ...pixels] = windowIcon(readFileSync(join(import.meta.dirname, '../../../../build/lumeto-light.png')));
  expect([width, height, pixels.length]).toEqual([64, 64, 64 * 64]);
  const at = (x: number, y: number) => (pixels[y * 64 + x] ?? 0).toString(16);
  expect(at(0, 0), 'the corner lies outside the rounded tile').toBe('0');
  // Alpha must be ff, and red, green and blue f0 or more.
  expect(at(32, 4)).toMatch(/^fff[0-9a-f]f[0-9a-f]f[0-9a-f]$/);
});
