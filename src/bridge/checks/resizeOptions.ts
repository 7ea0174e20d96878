/*
 * Reads the options for resizing the window. A flag counts as set only when it is exactly `true`,
 * and a missing size is left out of the result, whereas a size that is given but wrong throws.
 */
import type { ResizeOptions } from '../records.ts';
import { assertAllowedKeys, isPlainRecord } from './plainRecord.ts';

const RESIZE_KEYS = ['animate', 'height', 'isLogin', 'width'];
const SMALLEST = 300;
const LARGEST = 10_000;

export function normaliseResizeOptions(options: unknown = {}): ResizeOptions {
  if (!isPlainRecord(options)) throw new Error('Resize options must be an object');
  assertAllowedKeys(options, RESIZE_KEYS, 'Resize options');
  return {
    animate: options.animate === true,
    isLogin: options.isLogin === true,
    ...readSize('height', options.height),
    ...readSize('width', options.width),
  };
}

function readSize(key: 'height' | 'width', value: unknown): ResizeOptions {
  if (value === undefined) return {};
  // `'480'` becomes 480; null becomes 0 and fails the lower limit.
  const size = Number(value);
  if (!Number.isInteger(size) || size < SMALLEST || size > LARGEST) throw new Error(`Resize ${key} is invalid`);
  return { [key]: size };
}
