/*
 * Checks the colour helpers: how loose text becomes a code or a channel, how HSL becomes a code,
 * and how dark a random colour can get. Each row of the table holds a label, a result and what it
 * should be.
 */
import { expect, test } from 'vitest';
import { colourFromHsl, normaliseColour, randomPastel, readChannel } from './colours';

test.each([
  ['ABC', normaliseColour('ABC'), '#aabbcc'],
  [' #A1B2C3 ', normaliseColour(' #A1B2C3 '), '#a1b2c3'],
  ['five digits', normaliseColour('#a1b2c'), '#ffffff'],
  ['a name', normaliseColour('red'), '#ffffff'],
  ['nothing', normaliseColour(null), '#ffffff'],
  ['no number', readChannel(''), 0],
  ['a number below the scale', readChannel('-5'), 0],
  ['a number beyond it', readChannel('300'), 255],
  ['a soft red', colourFromHsl(0, 35, 72), '#d19f9f'],
  ['a soft blue', colourFromHsl(240, 50, 80), '#b3b3e6'],
])('reads %s', (_text, actual, expected) => expect(actual).toBe(expected));

test('random colours are soft', () => {
  const channels = Array.from({ length: 200 }, randomPastel).flatMap((colour) =>
    colour.match(/[\da-f]{2}/g)!.map((pair) => parseInt(pair, 16)),
  );
  expect(channels).toHaveLength(600);
  // The darkest case is saturation 59 at lightness 72: 0.72 - 0.3304 / 2 = 0.5548, which gives
  // 141.
  expect(Math.min(...channels)).toBeGreaterThan(140);
});
