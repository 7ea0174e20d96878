const INTEGER = 0;
const TEXT = 1;
const COLOUR_BYTES = 8;
const HEADER_BYTES = 12;
const USUAL_DPI = 96 * 1024;

/** How many of the screen's pixels the browser will draw for each unit, before it has a window that could tell. */
export function scaleOf(settings: Buffer, forced = process.env.GDK_SCALE): number {
  const values = readSettings(settings);
  const plain = values.get('Xft/DPI');
  const forcedScale = Number.parseInt(forced ?? '', 10);
  const [scale, dpi] = forcedScale ? [forcedScale, plain] : [values.get('Gdk/WindowScalingFactor'), values.get('Gdk/UnscaledDPI') ?? plain];
  return (scale || 1) * ((dpi || USUAL_DPI) / USUAL_DPI);
}

/** The whole numbers among the desktop's settings, as its settings manager publishes them (XSETTINGS). */
function readSettings(bytes: Buffer): Map<string, number> {
  const values = new Map<string, number>();
  if (bytes.length < HEADER_BYTES) return values;
  const isBigEndian = bytes[0] === 1;
  const read16 = (at: number): number => (isBigEndian ? bytes.readUInt16BE(at) : bytes.readUInt16LE(at));
  const read32 = (at: number): number => (isBigEndian ? bytes.readInt32BE(at) : bytes.readInt32LE(at));
  const padded = (length: number): number => (length + 3) & ~3;
  let at = HEADER_BYTES;
  for (let left = read32(8); left > 0 && at + 4 <= bytes.length; left -= 1) {
    const [kind, length] = [bytes[at], read16(at + 2)];
    const name = bytes.toString('latin1', at + 4, at + 4 + length);
    // The name is followed by the setting's serial number.
    at += 4 + padded(length) + 4;
    if (kind === INTEGER) values.set(name, read32(at));
    at += kind === INTEGER ? 4 : kind === TEXT ? 4 + padded(read32(at)) : COLOUR_BYTES;
  }
  return values;
}
