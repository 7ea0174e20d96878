/*
 * Pins down the geometry of the light and the words with plain numbers, so no page is needed. Most
 * cases use a tooltip of 300 by 200 in a room of 1000 by 600.
 */
import { expect, test } from 'vitest';
import { placeSpotlight, placeTooltip } from './placement';

test('lights up the target with some air around it, on whole pixels', () => {
  // `left` and `top` are the middle: 10.4 + 101 / 2 = 60.9, rounded to 61. Each size grows by 12
  // on both sides, so a height of 0 still gives 24.
  expect(placeSpotlight({ left: 10.4, top: 20, width: 101, height: 0 })).toEqual({ left: 61, top: 20, width: 125, height: 24 });
});

// Targets are left, top, width, height. In the "nearly all fits above" row, 222 - 200 - 16 = 6
// passes the limit of 16 - 12 = 4, and is then moved down to 16.
test.each([
  ['to the right, in the middle of its height', [100, 200, 100, 60], { left: 216, top: 130 }],
  ['to the left of a target near the right edge', [900, 200, 80, 60], { left: 584, top: 130 }],
  ['below a target that is too wide for either side', [40, 40, 920, 60], { left: 350, top: 116 }],
  ['above it when there is no room below', [40, 400, 920, 100], { left: 350, top: 184 }],
  ['at the foot of a target that fills the window, clear of the controls', [0, 0, 1000, 600], { left: 350, top: 384 }],
  ['on the air around it when nearly all fits above', [40, 222, 920, 300], { left: 350, top: 16 }],
  ['never above the window’s edge', [100, 10, 100, 20], { left: 216, top: 16 }],
  ['never on the controls', [100, 560, 100, 20], { left: 216, top: 384 }],
])('puts the words %s', (_where, [left, top, width, height], place) => {
  const target = { left, top, width, height };
  expect(placeTooltip(target, { width: 300, height: 200 }, { width: 1000, height: 600 })).toEqual(place);
});

test('keeps the words at the edge of a window that is too small for them', () => {
  // The highest allowed `left` would be 200 - 300 - 16 = -116, below the lowest, so the lowest,
  // 16, wins.
  expect(placeTooltip({ left: 0, top: 0, width: 200, height: 300 }, { width: 300, height: 400 }, { width: 200, height: 300 })).toEqual({
    left: 16,
    top: 16,
  });
});
