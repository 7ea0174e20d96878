/**
 * Reads colour texts into channels up to 255 with an alpha up to 1, and derives text colours,
 * gradients and shadows from them. The methods of Palette pass their input through parseColour,
 * whose null for an unreadable colour leads to a fallback, dark text or an empty style, and not to
 * an error. Luminance decides between dark and light text, and mixing with white gives the two
 * ends of a gradient.
 */
export interface Colour {
  r: number;
  g: number;
  b: number;
  a: number;
}

const white: Colour = { r: 255, g: 255, b: 255, a: 1 };
/**
 * Takes digits and dots, so a percentage or a minus sign makes the whole colour unreadable.
 */
const channel = String.raw`\s*([\d.]+)\s*`;
const functionalColour = new RegExp(`^rgba?\\(${channel},${channel},${channel}(?:,${channel})?\\)$`, 'i');

/**
 * Five or seven digits pass the pattern in parseColour and are turned away here.
 */
function parseHex(digits: string): Colour | null {
  const full = digits.length <= 4 ? digits.replace(/./g, '$&$&') : digits;
  if (full.length !== 6 && full.length !== 8) return null;
  // Six digits give three pairs, so alpha takes the default of 255 and becomes 1.
  const [r, g, b, a = 255] = (full.match(/../g) ?? []).map((pair) => parseInt(pair, 16));
  return { r, g, b, a: a / 255 };
}

/** Reads `#abc`, `#aabbcc`, the same with alpha or without `#`, and `rgb(1, 2, 3)` with or without alpha. */
export function parseColour(value: unknown): Colour | null {
  const text = String(value ?? '').trim();
  const digits = text.replace(/^#/, '');
  if (/^[\da-f]{3,8}$/i.test(digits)) return parseHex(digits);
  const match = functionalColour.exec(text);
  if (!match) return null;
  const [r, g, b, a] = match.slice(1).map((part) => (part === undefined ? 1 : Number(part)));
  // Text such as 1.2.3 fits the pattern but is no number, and makes the colour unreadable.
  return [r, g, b, a].some(Number.isNaN) ? null : { r, g, b, a };
}

/**
 * Turns an sRGB channel into linear light from 0 to 1. Dark values lie on the straight part: 10 is
 * a share of about 0.039 and gives about 0.003.
 */
function linear(value: number): number {
  const share = value / 255;
  return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
}

/** Of the colour as it looks over black. */
function luminance({ r, g, b, a }: Colour): number {
  // Multiplying by alpha blends with black. The weights add up to 1, so opaque white gives 1.
  return 0.2126 * linear(r * a) + 0.7152 * linear(g * a) + 0.0722 * linear(b * a);
}

/** From 1 for two equal colours to 21 for black and white. */
export function contrastOf(first: Colour, second: Colour): number {
  // The lighter one goes on top, so the order of the arguments doesn't matter. White on black
  // gives 1.05 / 0.05 = 21.
  const [lighter, darker] = [luminance(first), luminance(second)].sort((one, other) => other - one);
  return (lighter + 0.05) / (darker + 0.05);
}

/**
 * A share of 0 keeps the first colour and 1 gives the second; alpha stays that of the first.
 */
function mix(from: Colour, to: Colour, share: number): Colour {
  const blend = (start: number, end: number) => Math.round(start + (end - start) * share);
  return { r: blend(from.r, to.r), g: blend(from.g, to.g), b: blend(from.b, to.b), a: from.a };
}

/**
 * Leaves out the colour's own alpha; the second argument decides.
 */
const rgba = ({ r, g, b }: Colour, alpha: number) => `rgba(${r}, ${g}, ${b}, ${alpha})`;
/**
 * Fixes the channels and leaves alpha to the caller: Palette.VARIANT.BLUE(0.5) gives rgba(61, 158,
 * 255, 0.5).
 */
const variant = (r: number, g: number, b: number) => (alpha: number) => rgba({ r, g, b, a: 1 }, alpha);

export const Palette = {
  CONSTANT: {
    PRIMARY: '#1a1c1e',
    GREY: '#8f9393',
    NEGATIVE: '#d94a4e',
    POSITIVE: '#71AC63FF',
    OXFORD_BLUE: '#1f3244ff',
    WHITE: '#FFFFFF',
    GRAPHS: {
      ANALYSIS: [
        '#d37676',
        '#d5c070',
        '#86ab56',
        '#70b488',
        '#4870a1',
        '#2f3162',
        '#b179d5',
        '#651346',
        '#4ffad2',
        '#e16b28',
        '#213c37',
        '#3d9eff',
      ],
    },
    RANDOM: [
      '#472070',
      '#2f3162',
      '#d37676',
      '#d5c070',
      '#86ab56',
      '#70b488',
      '#4870a1',
      '#651346',
      '#392e4f',
      '#b179d5',
      '#651346',
      '#4ffad2',
      '#e16b28',
      '#213c37',
      '#3d9eff',
    ],
  },
  VARIANT: {
    LUNAR_GREEN: variant(75, 108, 75),
    HOT_PINK: variant(224, 214, 236),
    JAZZ_RED: variant(91, 42, 42),
    OXFORD_BLUE: variant(31, 50, 68),
    NEGATIVE: variant(217, 74, 78),
    BLUE: variant(61, 158, 255),
  },

  /** The colour for text on the given one. */
  readableText(colour: unknown, { dark, light }: { dark?: string; light?: string } = {}): string {
    const parsed = parseColour(colour);
    // An unreadable colour counts as light and so gets dark text.
    const isLight = !parsed || luminance(parsed) > 0.42;
    return isLight ? dark || Palette.CONSTANT.PRIMARY : light || Palette.CONSTANT.WHITE;
  },

  badgeGradient(colour: unknown): string {
    const parsed = parseColour(colour);
    if (!parsed) return '';
    return `linear-gradient(135deg, ${rgba(mix(parsed, white, 0.08), 0.96)}, ${rgba(mix(parsed, white, 0.38), 0.9)})`;
  },

  badgeShadow(colour: unknown): string {
    const parsed = parseColour(colour);
    return parsed ? `0 2px 8px ${rgba(parsed, 0.22)}` : '';
  },
};
