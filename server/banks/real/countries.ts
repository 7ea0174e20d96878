/** Where banks have to let others in when their customer wishes it. */
const CODES = 'AT BE BG HR CY CZ DK EE FI FR DE GR HU IS IE IT LV LI LT LU MT NL NO PL PT RO SK SI ES SE GB'.split(' ');

const names = new Intl.DisplayNames('en', { type: 'region' });

/** The ISO code of a region by its name; undefined where no bank can be reached. */
export function countryOf(region: string): string | undefined {
  return CODES.find((code) => names.of(code) === region.replace('Czech Republic', 'Czechia'));
}

/** By which calendar the banks of a country date payments. */
export function timeZoneOf(country: string | undefined): string | undefined {
  if (!country || !CODES.includes(country)) return undefined;
  if (country === 'IS') return 'Atlantic/Reykjavik';
  if (['GB', 'IE', 'PT'].includes(country)) return 'Europe/London';
  return ['BG', 'CY', 'EE', 'FI', 'GR', 'LV', 'LT', 'RO'].includes(country) ? 'Europe/Helsinki' : 'Europe/Berlin';
}
