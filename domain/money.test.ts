import { expect, test } from 'vitest';
import { fromPence, groupThousands, toPence } from '#domain/money';

test('amounts keep their pence both ways', () => {
  for (const amount of [0.07, 1.15, 4.35, 1005.55, -0.29, 9_999_999_999.99]) expect(fromPence(toPence(amount))).toBe(amount);
});

test('thousands stand apart, behind a minus sign too', () => {
  expect(['', '123', '1234', '-123', '-123456', '1234567'].map(groupThousands)).toEqual([
    '',
    '123',
    '1,234',
    '-123',
    '-123,456',
    '1,234,567',
  ]);
});
