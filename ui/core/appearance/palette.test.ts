/*
 * Checks how colour texts are read and which looks follow from them, against exact values.
 */
import { expect, test } from 'vitest';
import { Palette, parseColour } from './palette';

// Short forms double each digit: a becomes aa, which is 170, and an alpha of d becomes dd, 221 of
// 255.
test.each([
  ['#abc', { r: 170, g: 187, b: 204, a: 1 }],
  ['abcd', { r: 170, g: 187, b: 204, a: 221 / 255 }],
  ['#abcde', null],
  ['rgb(241, 238, 243, 0.1)', { r: 241, g: 238, b: 243, a: 0.1 }],
  [' RGBA( 1,2 ,3 ) ', { r: 1, g: 2, b: 3, a: 1 }],
  ['rgb(10%, 0, 0)', null],
  ['rgb(1, 2)', null],
  ['red', null],
  [undefined, null],
])('reads the colour %s', (text, colour) => {
  expect(parseColour(text)).toEqual(colour);
});

test('text on a colour stays readable', () => {
  const colours = ['#FFFFFF', '#000000', '#FFFFFF00', 'no colour'];
  // Fully transparent white looks black over black, so it gets light text.
  expect(colours.map((colour) => Palette.readableText(colour))).toEqual(['#1a1c1e', '#FFFFFF', '#FFFFFF', '#1a1c1e']);
});

test('badges take their look from one colour', () => {
  // 8% of the way from 0 to 255 is 20.4, rounded to 20; 38% is 96.9, rounded to 97.
  expect(Palette.badgeGradient('#000000')).toBe('linear-gradient(135deg, rgba(20, 20, 20, 0.96), rgba(97, 97, 97, 0.9))');
  expect(Palette.badgeShadow('#000')).toBe('0 2px 8px rgba(0, 0, 0, 0.22)');
  expect(Palette.badgeGradient('no colour')).toBe('');
});
