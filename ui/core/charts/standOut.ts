import { themeColour } from '../appearance/appearance';
import { contrastOf, parseColour, type Colour } from '../appearance/palette';

/** What drawn lines, marks and dots need to be seen by everybody. */
const LEAST_CONTRAST = 3;
const STEP = 0.02;

/** By colour and background: charts ask for every point of every drawing. */
const known = new Map<string, string>();

/**
 * A colour for something drawn on the workspace: the given one, where that can be seen, or the nearest lighter (in the
 * light theme darker) one of its hue that can.
 */
export function standOut(colour: string): string {
  const key = `${colour} ${themeColour('background')}`;
  let seen = known.get(key);
  if (seen === undefined) known.set(key, (seen = nearestVisible(colour)));
  return seen;
}

function nearestVisible(colour: string): string {
  const [drawn, background] = [parseColour(colour), parseColour(themeColour('background'))];
  if (!drawn || !background) return colour;
  const direction = contrastOf(background, white) > contrastOf(background, black) ? 1 : -1;
  const [hue, saturation, lightness] = toHsl(drawn);
  for (let { a } = drawn; a <= 1; a = a === 1 ? 2 : Math.min(1, a + 0.1)) {
    for (let light = lightness; light >= 0 && light <= 1; light += direction * STEP) {
      const candidate = light === lightness ? { ...drawn, a } : { ...fromHsl(hue, saturation, light), a };
      if (contrastOf(over(candidate, background), background) >= LEAST_CONTRAST) return textOf(candidate);
    }
  }
  return themeColour('text');
}

const white: Colour = { r: 255, g: 255, b: 255, a: 1 };
const black: Colour = { r: 0, g: 0, b: 0, a: 1 };

function over(colour: Colour, { r, g, b }: Colour): Colour {
  const mixed = (top: number, below: number) => top * colour.a + below * (1 - colour.a);
  return { r: mixed(colour.r, r), g: mixed(colour.g, g), b: mixed(colour.b, b), a: 1 };
}

/** Hue in sixths of the circle, the others from 0 to 1. */
function toHsl({ r, g, b }: Colour): [hue: number, saturation: number, lightness: number] {
  const [red, green, blue] = [r / 255, g / 255, b / 255];
  const [most, least] = [Math.max(red, green, blue), Math.min(red, green, blue)];
  const [range, lightness] = [most - least, (most + least) / 2];
  if (range === 0) return [0, 0, lightness];
  const hue = most === red ? (green - blue) / range : most === green ? (blue - red) / range + 2 : (red - green) / range + 4;
  return [(hue + 6) % 6, range / (1 - Math.abs(2 * lightness - 1)), lightness];
}

function fromHsl(hue: number, saturation: number, lightness: number): Colour {
  const reach = saturation * Math.min(lightness, 1 - lightness);
  const channel = (offset: number) => {
    const place = (offset + hue * 2) % 12;
    return Math.round(255 * (lightness - reach * Math.max(-1, Math.min(place - 3, 9 - place, 1))));
  };
  return { r: channel(0), g: channel(8), b: channel(4), a: 1 };
}

function textOf({ r, g, b, a }: Colour): string {
  return `rgba(${r}, ${g}, ${b}, ${Number(a.toFixed(3))})`;
}
