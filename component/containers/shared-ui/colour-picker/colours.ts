/**
 * Turns loose input into one form of colour, "#" and six lower-case digits, and converts between
 * that form, channels and HSL. Text goes through normaliseColour first; splitColour and
 * joinChannels then rely on clean input and check nothing themselves.
 */
export const defaultColour = '#ffffff';

export type Channel = 'r' | 'g' | 'b';
type Channels = Record<Channel, number>;

const colourPattern = /^#?([\da-f]{3}|[\da-f]{6})$/i;

export const isColourText = (text: string): boolean => colourPattern.test(text.trim());

/** "#" and six lower-case digits; white for whatever names no colour. */
export function normaliseColour(value: unknown): string {
  const digits = colourPattern.exec(String(value ?? '').trim())?.[1]?.toLowerCase();
  if (!digits) return defaultColour;
  // Three digits are doubled one by one, so 'abc' becomes 'aabbcc'.
  return `#${digits.length === 3 ? Array.from(digits, (digit) => digit + digit).join('') : digits}`;
}

/**
 * Needs the six-digit form: with '#abc' the last slice is empty and blue becomes NaN.
 */
export function splitColour(colour: string): Channels {
  const [r, g, b] = [1, 3, 5].map((start) => parseInt(colour.slice(start, start + 2), 16)) as [number, number, number];
  return { r, g, b };
}

export function joinChannels({ r, g, b }: Channels): string {
  // Without the padding a channel of 5 would give one digit and shorten the code.
  return `#${[r, g, b].map((channel) => channel.toString(16).padStart(2, '0')).join('')}`;
}

/** As typed: no digits are 0, too much is 255. */
export function readChannel(text: string): number {
  return Math.min(Math.max(parseInt(text, 10) || 0, 0), 255);
}

/** Hue in degrees, the others in per cent. */
export function colourFromHsl(hue: number, saturation: number, lightness: number): string {
  const chroma = (1 - Math.abs((2 * lightness) / 100 - 1)) * (saturation / 100);
  const second = chroma * (1 - Math.abs(((hue / 60) % 2) - 1));
  const sectors = [
    [chroma, second, 0],
    [second, chroma, 0],
    [0, chroma, second],
    [0, second, chroma],
    [second, 0, chroma],
    [chroma, 0, second],
  ];
  // For (0, 35, 72) chroma is 0.56 * 0.35 = 0.196 and second is 0. The added lightness is 0.72 -
  // 0.098 = 0.622, so red is 209 and the others 159: '#d19f9f'. The remainder by 6 takes a hue of
  // 360 back to the first sector.
  const [r, g, b] = sectors[Math.floor(hue / 60) % 6]!.map((part) => Math.round((part + lightness / 100 - chroma / 2) * 255)) as [
    number,
    number,
    number,
  ];
  return joinChannels({ r, g, b });
}

export function randomPastel(): string {
  const upTo = (count: number) => Math.floor(Math.random() * count);
  return colourFromHsl(upTo(360), 35 + upTo(25), 72 + upTo(16));
}
