/** A D-Bus value: arrays, structures and dictionary entries are all lists, told apart by their signature. */
export type Value = number | boolean | string | Variant | Value[];

/** A value that brings its own signature along. */
export interface Variant {
  signature: string;
  value: Value;
}

const NUMBER_SIZES: Record<string, number> = { y: 1, n: 2, q: 2, b: 4, i: 4, u: 4, x: 8, t: 8, d: 8 };
const ALIGNMENTS: Record<string, number> = { ...NUMBER_SIZES, g: 1, v: 1, s: 4, o: 4, a: 4, '(': 8, '{': 8 };

/**
 * The first letter decides: "a{sv}" aligns to 4 for its length, its items "{sv}" to 8.
 */
const alignmentOf = (type: string): number => ALIGNMENTS[type.charAt(0)] ?? 1;

/**
 * Finds where the type that begins at `start` ends. Each leading "a" belongs to the type after it;
 * then comes a single letter, or everything up to the matching bracket. In "a{sv}s" from 0, the
 * brace at 1 raises the depth to 1, the one at 4 lowers it to 0, and the result is 5.
 */
function endOfType(signature: string, start: number): number {
  let end = start;
  while (signature[end] === 'a') end += 1;
  let depth = 0;
  do {
    if ('({'.includes(signature.charAt(end))) depth += 1;
    if (')}'.includes(signature.charAt(end))) depth -= 1;
    end += 1;
  } while (depth > 0 && end < signature.length);
  return end;
}

/** "sa{sv}" holds the types "s" and "a{sv}". */
function typesOf(signature: string): string[] {
  const types: string[] = [];
  for (let start = 0; start < signature.length;) {
    const end = endOfType(signature, start);
    types.push(signature.slice(start, end));
    start = end;
  }
  return types;
}

/**
 * All values go into one list, so that alignment counts from the beginning of the result. It
 * therefore has to be placed at a multiple of eight in the message. A value missing from the list
 * is written as 0.
 */
export function writeValues(signature: string, values: readonly Value[]): Buffer {
  const bytes: number[] = [];
  const align = (size: number): void => {
    while (bytes.length % size) bytes.push(0);
  };
  const number = (value: number): void => {
    align(4);
    // The lowest byte comes first: 300 becomes 44, 1, 0, 0.
    bytes.push(value & 255, (value >> 8) & 255, (value >> 16) & 255, (value >> 24) & 255);
  };
  const write = (type: string, value: Value): void => {
    if (type === 'y') bytes.push(Number(value));
    else if (type === 'u' || type === 'i' || type === 'b') number(Number(value));
    else if (type === 's' || type === 'o' || type === 'g') {
      // The length counts bytes, not characters, so "ü" counts as two; the closing zero isn't
      // counted.
      const text = Buffer.from(String(value));
      if (type === 'g') bytes.push(text.length);
      else number(text.length);
      bytes.push(...text, 0);
    } else if (type === 'v') {
      const variant = value as Variant;
      write('g', variant.signature);
      write(variant.signature, variant.value);
    } else if (type.startsWith('a')) {
      // The length is known only after the items, so four zeros keep its place.
      number(0);
      const afterLength = bytes.length;
      align(alignmentOf(type.slice(1)));
      // The padding before the first item doesn't count: for "a{sv}" at 0 the length takes bytes 0
      // to 3, padding 4 to 7, and counting starts at 8. An empty array is padded as well.
      const start = bytes.length;
      for (const item of value as Value[]) write(type.slice(1), item);
      const length = Buffer.alloc(4);
      length.writeUInt32LE(bytes.length - start);
      // Four bytes replace four, so nothing written after them moves out of its alignment.
      bytes.splice(afterLength - 4, 4, ...length);
    } else if (type.startsWith('(') || type.startsWith('{')) {
      align(8);
      typesOf(type.slice(1, -1)).forEach((part, index) => write(part, (value as Value[])[index] ?? 0));
    } else throw new Error(`A D-Bus value of type "${type}" can't be written`);
  };
  typesOf(signature).forEach((type, index) => write(type, values[index] ?? 0));
  return Buffer.from(bytes);
}

/** Reads little-endian values; `start` must lie where the whole message is aligned to eight bytes. */
export function readValues(signature: string, data: Buffer, start = 0): Value[] {
  let place = start;
  // Moves on by `size` and returns the place before the move, where the value lies.
  const take = (size: number): number => {
    place += size;
    return place - size;
  };
  // Counts from the beginning of `data`, not from `start`.
  const align = (size: number): void => void (place = Math.ceil(place / size) * size);
  const text = (length: number): string => {
    // One byte more than the length, to get past the closing zero.
    const from = take(length + 1);
    return data.toString('utf8', from, from + length);
  };
  const read = (type: string): Value => {
    align(alignmentOf(type));
    if (type === 's' || type === 'o') return text(data.readUInt32LE(take(4)));
    if (type === 'g') return text(data.readUInt8(take(1)));
    if (type === 'v') {
      // The signature has to be read first, as it tells how to read the value behind it.
      const inner = String(read('g'));
      return { signature: inner, value: read(inner) };
    }
    if (type.startsWith('a')) {
      const length = data.readUInt32LE(take(4));
      align(alignmentOf(type.slice(1)));
      const items: Value[] = [];
      // The end is fixed once, before the first item moves `place`, and after the padding, which
      // the length leaves out. With a length of 0 no item is read, yet the padding has been
      // passed.
      for (const end = place + length; place < end;) items.push(read(type.slice(1)));
      return items;
    }
    // The parts are read in the order of the signature, each aligning itself.
    if (type.startsWith('(') || type.startsWith('{')) return typesOf(type.slice(1, -1)).map(read);
    const size = NUMBER_SIZES[type];
    if (!size) throw new Error(`A D-Bus value of type "${type}" can't be read`);
    if (type === 'd') return data.readDoubleLE(take(8));
    if (size === 8) return Number(data.readBigInt64LE(take(8)));
    const value = data.readUIntLE(take(size), size);
    return type === 'b' ? value === 1 : value;
  };
  return typesOf(signature).map(read);
}
