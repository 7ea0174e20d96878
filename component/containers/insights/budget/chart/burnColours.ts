import { currentAppearance, themeColour } from '#core/appearance/appearance';
import { Palette } from '#core/appearance/palette';
import { standOut } from '#core/charts/standOut';

/** Neighbours in this order are easy to tell apart. */
const hues = [205, 347, 138, 28, 264, 176, 8, 52, 224, 96, 316, 190, 244, 18, 152, 330, 74, 286, 118, 214, 42, 168, 306, 236];

/** The colour of the nth line of spending; after a round of hues it is a little different each time. */
export function spendColour(index: number): (alpha: number) => string {
  const round = Math.floor(index / hues.length);
  const hue = (hues[index % hues.length] + 17 * round) % 360;
  const [saturation, lightness] = [0.42 + (round % 3) * 0.04, 0.58 - (round % 2) * 0.05];
  const reach = saturation * Math.min(lightness, 1 - lightness);
  const channel = (offset: number): number => {
    const place = (offset + hue / 30) % 12;
    return Math.round(255 * (lightness - reach * Math.max(-1, Math.min(place - 3, 9 - place, 1))));
  };
  return (alpha) => `rgba(${channel(0)}, ${channel(8)}, ${channel(4)}, ${alpha})`;
}

const { HOT_PINK, LUNAR_GREEN, NEGATIVE, OXFORD_BLUE } = Palette.VARIANT;

/** Functions, for the theme may change while a chart is on show. */
export const burnColours = {
  previousMonth: () => standOut(OXFORD_BLUE(0.82)),
  sameMonthLastYear: () => standOut(LUNAR_GREEN(0.76)),
  // The dark theme's is nearly white.
  forecast: () => (currentAppearance().theme === 'light' ? themeColour('purple', 0.86) : HOT_PINK(0.86)),
  limit: () => standOut(NEGATIVE(0.88)),
  chip: () => NEGATIVE(0.92),
  chipBorder: () => NEGATIVE(1),
};
