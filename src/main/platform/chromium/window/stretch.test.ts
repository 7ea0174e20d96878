import { expect, test } from 'vitest';
import { stretch } from './stretch.ts';

const start = { x: 100, y: 50, width: 800, height: 600 };

test.each([
  ['e', { x: 30, y: 99 }, { ...start, width: 830 }],
  ['nw', { x: -20, y: 10 }, { x: 80, y: 60, width: 820, height: 590 }],
  ['w', { x: 700, y: 0 }, { ...start, x: 500, width: 400 }],
] as const)('The edge %s follows the pointer and the opposite one stays', (edge, moved, wanted) => {
  expect(stretch(start, edge, moved, { width: 400, height: 300 })).toEqual(wanted);
});
