import { inflateSync } from 'node:zlib';

const SIGNATURE_BYTES = 8;
const CHANNELS = 4;
const ICON_SIZE = 64;

/** A square PNG picture of 8-bit RGBA as window managers want it: width, height, then the pixels as ARGB numbers. */
export function windowIcon(png: Buffer): number[] {
  const { width, height, pixels } = decode(png);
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
  const sum = [0, 0, 0, 0];
  for (let y = top; y < top + step; y += 1) {
    for (let x = left; x < left + step; x += 1) {
      const place = (y * width + x) * CHANNELS;
      const alpha = pixels[place + 3] ?? 0;
      for (let channel = 0; channel < 3; channel += 1) sum[channel] = (sum[channel] ?? 0) + (pixels[place + channel] ?? 0) * alpha;
      sum[3] = (sum[3] ?? 0) + alpha;
    }
  }
  const [red = 0, green = 0, blue = 0, alpha = 0] = sum;
  const colour = (total: number): number => (alpha === 0 ? 0 : Math.round(total / alpha));
  return ((Math.round(alpha / step ** 2) << 24) | (colour(red) << 16) | (colour(green) << 8) | colour(blue)) >>> 0;
}

function decode(png: Buffer): { width: number; height: number; pixels: Buffer } {
  const parts: Buffer[] = [];
  let header = Buffer.alloc(0);
  for (let place = SIGNATURE_BYTES; place < png.length; ) {
    const length = png.readUInt32BE(place);
    const type = png.toString('latin1', place + 4, place + 8);
    const data = png.subarray(place + 8, place + 8 + length);
    if (type === 'IHDR') header = Buffer.from(data);
    if (type === 'IDAT') parts.push(data);
    place += length + 12;
  }
  const [depth, colourType, , , interlaced] = header.subarray(8);
  if (depth !== 8 || colourType !== 6 || interlaced !== 0) throw new Error('A window icon must be a PNG picture of 8-bit RGBA without interlacing');
  const width = header.readUInt32BE(0);
  const height = header.readUInt32BE(4);
  return { width, height, pixels: unfilter(inflateSync(Buffer.concat(parts)), width * CHANNELS, height) };
}

function unfilter(raw: Buffer, stride: number, height: number): Buffer {
  const pixels = Buffer.alloc(stride * height);
  for (let row = 0; row < height; row += 1) {
    const filter = raw[row * (stride + 1)];
    for (let index = 0; index < stride; index += 1) {
      const place = row * stride + index;
      const left = index >= CHANNELS ? (pixels[place - CHANNELS] ?? 0) : 0;
      const above = row > 0 ? (pixels[place - stride] ?? 0) : 0;
      const corner = row > 0 && index >= CHANNELS ? (pixels[place - stride - CHANNELS] ?? 0) : 0;
      pixels[place] = (raw[row * (stride + 1) + 1 + index] ?? 0) + predict(filter, left, above, corner);
    }
  }
  return pixels;
}

function predict(filter: number | undefined, left: number, above: number, corner: number): number {
  if (filter === 1) return left;
  if (filter === 2) return above;
  if (filter === 3) return (left + above) >> 1;
  if (filter !== 4) return 0;
  const guess = left + above - corner;
  const [toLeft, toAbove, toCorner] = [left, above, corner].map((value) => Math.abs(guess - value)) as [number, number, number];
  if (toLeft <= toAbove && toLeft <= toCorner) return left;
  return toAbove <= toCorner ? above : corner;
}
