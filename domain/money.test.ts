import { expect, test } from 'vitest';
import { fromPence, toPence } from '#domain/money';

test('amounts keep their pence both ways', () => {
  for (const amount of [0.07, 1.15, 4.35, 1005.55, -0.29, 9_999_999_999.99]) expect(fromPence(toPence(amount))).toBe(amount);
});
