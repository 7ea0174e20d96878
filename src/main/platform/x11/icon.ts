/*
 * Turns the bytes of a PNG into a flat list of numbers. The file is first cut into its chunks,
 * whose joined data is inflated and freed of the row filters; then each square block of pixels is
 * averaged into one ARGB number. Everything happens synchronously, and a picture of another format
 * throws before any pixel is read.
 */
import { inflateSync } from 'node:zlib';

const SIGNATURE_BYTES = 8;
const CHANNELS = 4;
const ICON_SIZE = 64;

/** A square PNG picture of 8-bit RGBA as window managers want it: width, height, then the pixels as ARGB numbers. */
export function windowIcon(png: Buffer): number[] {
  const { width, height, pixels } = decode(png);
  // A width of 256 gives blocks of 4 and 64 columns, 130 gives blocks of 2 and 65 columns; below
  // 128 every pixel is kept.
  const step = Math.max(1, Math.floor(width / ICON_SIZE));
  const columns = Math.floor(width / step);
  const rows = Math.floor(height / step);
  const icon = [columns, rows];
  for (let row = 0; row < rows; row += 1) {
    for (let column = 0; column < columns; column += 1) icon.push(average(pixels, width, column * step, row * step, step));
  }
  return icon;
}

/** Colours count as much as they are opaque, so that no dark rim appears. */
function average(pixels: Buffer, width: number, left: number, top: number, step: number): number {
  let [red, green, blue, alpha] = [0, 0, 0, 0];
  for (let y = top; y < top + step; y += 1) {
    for (let place = (y * width + left) * CHANNELS; place < (y * width + left + step) * CHANNELS; place += CHANNELS) {
      const opacity = pixels[place + 3]!;
      red += pixels[place]! * opacity;
      green += pixels[place + 1]! * opacity;
      blue += pixels[place + 2]! * opacity;
      alpha += opacity;
    }
  }
  const colour = (total: number): number => (alpha === 0 ? 0 : Math.round(total / alpha));
  // Shifting an alpha of 128 or more by 24 bits makes a negative number; >>> 0 turns it back into
  // an unsigned one.
  return ((Math.round(alpha / step ** 2) << 24) | (colour(red) << 16) | (colour(green) << 8) | colour(blue)) >>> 0;
}

function decode(png: Buffer): { width: number; height: number; pixels: Buffer } {
  const parts: Buffer[] = [];
  let header = Buffer.alloc(0);
  for (let place = SIGNATURE_BYTES; place < png.length;) {
    const length = png.readUInt32BE(place);
    const type = png.toString('latin1', place + 4, place + 8);
    const data = png.subarray(place + 8, place + 8 + length);
    if (type === 'IHDR') header = Buffer.from(data);
    if (type === 'IDAT') parts.push(data);
    // Length, type and checksum take 4 bytes each around the data.
    place += length + 12;
  }
  const [depth, colourType, , , interlaced] = header.subarray(8);
  // Without an IHDR chunk the depth is undefined, so this throws too.
  if (depth !== 8 || colourType !== 6 || interlaced !== 0)
    throw new Error('A window icon must be a PNG picture of 8-bit RGBA without interlacing');
  const width = header.readUInt32BE(0);
  const height = header.readUInt32BE(4);
  // The IDAT chunks are pieces of one compressed stream and can be inflated only when joined in
  // order.
  return { width, height, pixels: unfilter(inflateSync(Buffer.concat(parts)), width * CHANNELS, height) };
}

/** A million bytes pass here while the application runs, so the loop stays plain. */
function unfilter(raw: Buffer, stride: number, height: number): Buffer {
  const pixels = Buffer.alloc(stride * (height + 1));
  for (let row = 0; row < height; row += 1) {
    // Each raw row starts with one byte that names its filter.
    const source = row * (stride + 1) + 1;
    // The row above the first one is empty.
    const target = (row + 1) * stride;
    const filter = raw[source - 1];
    for (let index = 0; index < stride; index += 1) {
      const isFirst = index < CHANNELS;
      const left = isFirst ? 0 : pixels[target + index - CHANNELS]!;
      const above = pixels[target + index - stride]!;
      let guess = 0;
      if (filter === 1) guess = left;
      else if (filter === 2) guess = above;
      else if (filter === 3) guess = (left + above) >> 1;
      else if (filter === 4) guess = nearest(left, above, isFirst ? 0 : pixels[target + index - CHANNELS - stride]!);
      // The buffer keeps the lowest 8 bits, as the filters require: 200 + 100 is stored as 44.
      pixels[target + index] = raw[source + index]! + guess;
    }
  }
  return pixels.subarray(stride);
}

/**
 * With left 10, above 20 and corner 12 the distances are 8, 2 and 6, so above wins. Ties must go
 * to left first, then above, or the decoded bytes differ.
 */
function nearest(left: number, above: number, corner: number): number {
  const toLeft = Math.abs(above - corner);
  const toAbove = Math.abs(left - corner);
  const toCorner = Math.abs(left + above - 2 * corner);
  if (toLeft <= toAbove && toLeft <= toCorner) return left;
  return toAbove <= toCorner ? above : corner;
}
