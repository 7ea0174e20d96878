/*
 * Hands isExponential the source and flags of sample patterns: those whose repeated group can
 * match one text in several ways should give true, the others false.
 */
import { expect, test } from 'vitest';
import { isExponential } from './ambiguity.mjs';

test.each([
  [/^(a+)+$/, true],
  [/^(?:\w+|\s)*$/, true],
  [/^(\d+[.,]?)*$/, true],
  [/^(?:[\p{L}/][\p{L}/.]*|[^\d.,])*1$/u, true],
  [/(?:a{1,2})*b/, true],
  [/^x(?=(?:a|[ab])*$)/, true],
  [/^(?:[\p{L}/]\.*|[^\d.,\p{L}/])*1$/u, false],
  [/^[a-z]{1,4}(?:-[a-z]{2,8})*$/, false],
  [/^(?:[^"\\]|\\.)*$/, false],
  [/(?:\s+\w+)*/, false],
  [/a*a*/, false],
])('whether %s takes for ever: %s', (pattern, expected) => {
  expect(isExponential(pattern.source, pattern.flags)).toBe(expected);
});
