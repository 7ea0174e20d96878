/*
 * Builds settings buffers byte by byte and checks the scale that scaleOf derives from them, with
 * and without a forced one; an empty buffer must give 1.
 */
import { expect, test } from 'vitest';
import { scaleOf } from './scale.ts';

/** As a settings manager on a little-endian computer writes them, with a text and a colour between. */
function settings(values: Record<string, number>): Buffer {
  const words = (...numbers: number[]) => Buffer.from(Uint32Array.from(numbers).buffer);
  const setting = (kind: number, name: string, value: Buffer) => {
    // Names are padded to a multiple of 4: the 7 letters of Xft/DPI take 8 bytes after the 4 of
    // the head.
    const head = Buffer.alloc(4 + Math.ceil(name.length / 4) * 4);
    head[0] = kind;
    head.writeUInt16LE(name.length, 2);
    head.write(name, 4);
    return Buffer.concat([head, words(0), value]);
  };
  const integers = Object.entries(values).map(([name, value]) => setting(0, name, words(value)));
  const others = [setting(1, 'Net/ThemeName', Buffer.concat([words(5), Buffer.from('Light\0\0\0')])), setting(2, 'Gtk/Tint', words(1, 2))];
  // The first byte 0 marks little-endian order, and the third word is the count. The others come
  // first, so a wrongly skipped length would spoil the integers.
  return Buffer.concat([words(0, 0, integers.length + others.length), ...others, ...integers]);
}

test.each([
  [1, {}, undefined],
  [2, {}, '2'],
  [2, { 'Gdk/WindowScalingFactor': 2, 'Gdk/UnscaledDPI': 98_304, 'Xft/DPI': 196_608 }, undefined],
  [1.25, { 'Gdk/WindowScalingFactor': 1, 'Gdk/UnscaledDPI': 122_880, 'Xft/DPI': 122_880 }, undefined],
  [1.5, { 'Xft/DPI': 147_456 }, undefined],
  [2.5, { 'Gdk/WindowScalingFactor': 1, 'Xft/DPI': 122_880 }, '2'],
])('a scale of %s is known from the desktop’s settings', (scale, values, forced) => {
  expect(scaleOf(settings(values), forced ?? '')).toBe(scale);
  expect(scaleOf(Buffer.alloc(0), '')).toBe(1);
});
