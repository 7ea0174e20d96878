import { describe, expect, test } from 'vitest';
import { placeDropdown } from './dropdownPlacement';

describe('an open list', () => {
  const viewport = { width: 1000, height: 600 };
  const place = (left: number, top: number, change = {}) =>
    placeDropdown({ anchor: { left, top, bottom: top + 28, width: 120 }, viewport, width: 0, height: 400, alignment: 'center', ...change });

  test.each([
    ['stands below its trigger', place(400, 100), { left: 400, top: 130, width: 120, maxHeight: 250 }],
    ['opens upward near the bottom', place(400, 500, { height: 90 }), { top: 408, maxHeight: 250 }],
    [
      'stays below when there is hardly more room above',
      place(400, 100, { viewport: { width: 1000, height: 240 } }),
      { top: 130, maxHeight: 98 },
    ],
    ['is centred when wider than its trigger', place(400, 100, { width: 200, alignment: 'left' }), { left: 360, width: 200 }],
    ['starts at the left edge when asked to', place(400, 100, { width: 100, alignment: 'left' }), { left: 400 }],
    ['keeps clear of the right edge', place(940, 100, { width: 200 }), { left: 788 }],
    ['keeps clear of the left edge', place(-50, 100), { left: 12 }],
    ['never grows wider than the window', place(0, 100, { width: 2000 }), { left: 12, width: 976 }],
    ['never gets narrower than 80 pixels', place(400, 100, { width: 20 }), { left: 420, width: 80 }],
  ])('%s', (_rule, placement, expected) => expect(placement).toMatchObject(expected));
});
