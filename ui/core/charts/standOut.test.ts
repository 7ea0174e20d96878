/*
 * Runs standOut against the background of the applied theme: fixed palette colours must reach a
 * contrast of 3 in both themes, a visible colour must stay, and a darker one may change only in
 * lightness.
 */
import { expect, test } from 'vitest';
import '../../styles/main.css';
import { applyAppearance, themeColour } from '../appearance/appearance';
import { contrastOf, Palette, parseColour } from '../appearance/palette';
import { standOut } from './standOut';

const { CONSTANT, VARIANT } = Palette;
const fixed = [...CONSTANT.GRAPHS.ANALYSIS, CONSTANT.OXFORD_BLUE, VARIANT.LUNAR_GREEN(1), VARIANT.JAZZ_RED(0.6), VARIANT.OXFORD_BLUE(0.3)];

test.each(['dark', 'light'] as const)('in the %s theme every line can be told from the background', (theme) => {
  applyAppearance({ preference: theme, theme });
  const background = parseColour(themeColour('background'))!;
  for (const colour of fixed) {
    const { r, g, b, a } = parseColour(standOut(colour))!;
    // Contrast counts after blending: at alpha 0.3, a channel of 100 over 200 is seen as 170.
    const seen = (channel: number, below: number) => channel * a + below * (1 - a);
    const blended = { r: seen(r, background.r), g: seen(g, background.g), b: seen(b, background.b), a: 1 };
    expect(contrastOf(blended, background), colour).toBeGreaterThanOrEqual(3);
  }
});

test('a colour that can be seen stays, another keeps its hue', () => {
  applyAppearance({ preference: 'dark', theme: 'dark' });
  expect(standOut('#3d9eff')).toBe('rgba(61, 158, 255, 1)');
  const { r, g, b } = parseColour(standOut('#1f3244'))!;
  expect(r).toBeLessThan(g);
  expect(g).toBeLessThan(b);
  // The middle channel's place between the others marks the hue: 19 / 37, about 0.51, may shift by
  // less than 0.05 through rounding.
  expect((g - r) / (b - r)).toBeCloseTo((50 - 31) / (68 - 31), 1);
});
