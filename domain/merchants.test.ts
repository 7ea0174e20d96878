import { expect, test } from 'vitest';
import { normaliseName } from './merchants';

test('merchants are the same under any quote, case and blanks', () => {
  expect(normaliseName('  Sainsbury\u2019s\u00a0 Local ')).toBe(normaliseName("SAINSBURY'S LOCAL"));
});
