import { expect, test } from 'vitest';
import { orderSpendingCategories } from '#domain/config';

test('spending categories follow their buckets, once each, the others last', () => {
  const buckets = { fixed: ['Rent'], flexible: [' Food '], irregular: ['Gifts'] };
  expect(orderSpendingCategories(['Rent', 'Food', 'Gym', 'Food'], buckets)).toEqual(['Food', 'Rent', 'Gym']);
});
