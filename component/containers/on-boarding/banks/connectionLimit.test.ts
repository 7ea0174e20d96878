import { expect, test } from 'vitest';
import { describeLimit } from './connectionLimit';

test.each([
  [0, 0, false, '0 of 5 banks connected. 5 connection slots are available.'],
  [4, 0, false, '4 of 5 banks connected. 1 connection slot is available.'],
  [4, 1, true, '4 of 5 banks connected. 1 pending connection is reserving a slot.'],
  [5, 0, true, '5 of 5 banks connected. The bank connection limit has been reached.'],
])('with %i banks linked and %i waiting', (connected, pending, isReached, summary) => {
  expect(describeLimit(connected, pending)).toMatchObject({ isReached, summary });
});
