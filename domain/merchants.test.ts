import { expect, test } from 'vitest';
import { compactKey, normaliseName } from './merchants';

test('merchants are the same under any quote, case and blanks', () => {
  expect(normaliseName('  Sainsbury\u2019s\u00a0 Local ')).toBe(normaliseName("SAINSBURY'S LOCAL"));
});

test.each([
  ["McDonald's", 'MCDONALDS'],
  ['Caffè Nero', 'CAFFE NERO'],
  ['Σκλαβενίτης', 'ΣΚΛΑΒΕΝΙΤΗΣ'],
  ['セブン‐イレブン', 'セブンイレブン'],
])('%s is found as a bank writes it: %s', (name, text) => {
  expect(compactKey(name)).toBe(compactKey(text));
  expect(compactKey(name)).not.toBe('');
});
