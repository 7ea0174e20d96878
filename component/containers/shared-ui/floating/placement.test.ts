import { describe, expect, test } from 'vitest';
import { placePanel } from './placement';

describe('a panel beside its control', () => {
  const place = (left: number, top: number, change = {}) =>
    placePanel({
      anchor: { left, top, right: left + 200, bottom: top + 28, width: 200 },
      viewport: { width: 1000, height: 600 },
      size: { width: 284, height: 284 },
      gap: 10,
      minHeight: 120,
      maxHeight: 354,
      alignment: 'center',
      ...change,
    });

  test.each([
    ['stands below it, in the middle', place(400, 100), { left: 358, top: 138, height: 284, opensUpward: false }],
    ['ends where a wider one ends', place(400, 100, { alignment: 'right', size: { width: 150, height: 284 } }), { left: 450 }],
    ['opens upward near the bottom', place(400, 560), { top: 266, height: 284, opensUpward: true }],
    ['stays below when there is no more room above', place(400, 280), { top: 318, height: 270, opensUpward: false }],
    ['keeps clear of the left edge', place(0, 100), { left: 12 }],
    ['and of the right one', place(800, 100), { left: 704 }],
    ['takes no more than it may', place(400, 0, { size: { width: 284, height: 500 } }), { height: 354 }],
    [
      'and covers its control where the window has room for neither',
      place(400, 60, { viewport: { width: 1000, height: 150 } }),
      { top: 18, height: 120 },
    ],
  ])('%s', (_rule, placement, expected) => expect(placement).toMatchObject(expected));
});
