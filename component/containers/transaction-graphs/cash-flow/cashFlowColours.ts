import { currentAppearance, themeColour } from '#core/appearance/appearance';
import { Palette } from '#core/appearance/palette';
import { standOut } from '#core/charts/standOut';

type ByAlpha = (alpha: number) => string;

export interface CashFlowLook {
  /** A search or filter narrows the ledger: the lines show by their colour that they aren't the whole. */
  queryTheme?: boolean;
  theme?: 'restEasy';
}

const { LUNAR_GREEN, JAZZ_RED, OXFORD_BLUE } = Palette.VARIANT;
const isLight = () => currentAppearance().theme === 'light';
const theme =
  (name: Parameters<typeof themeColour>[0]): ByAlpha =>
  (alpha) =>
    themeColour(name, alpha);

/** Of the theme on show. */
export function cashFlowColours({ queryTheme = false, theme: query }: CashFlowLook) {
  const income: ByAlpha = queryTheme ? (alpha) => `rgba(52, 84, 113, ${alpha})` : isLight() ? theme('green') : LUNAR_GREEN;
  const queried: ByAlpha = query === 'restEasy' ? (alpha) => `rgba(177, 121, 213, ${alpha})` : OXFORD_BLUE;
  const spending: ByAlpha = queryTheme ? queried : isLight() ? theme('negative') : JAZZ_RED;
  const paleness = !queryTheme && isLight() ? 0.22 : 1;
  return {
    income: standOut(income(queryTheme ? 0.96 : 1)),
    spending: standOut(spending(queryTheme ? 0.98 : 1)),
    incomeAverage: standOut(income(queryTheme ? 0.74 : 0.6)),
    spendingAverage: standOut(spending(queryTheme ? 0.66 : 0.6)),
    incomeFill: (alpha: number) => income(alpha * paleness),
    net: standOut(OXFORD_BLUE(0.6)),
    netPoint: standOut(OXFORD_BLUE(1)),
    best: standOut(isLight() ? themeColour('green') : Palette.CONSTANT.POSITIVE),
    worst: standOut(isLight() ? themeColour('negative') : Palette.CONSTANT.NEGATIVE),
    text: themeColour('text'),
  };
}
