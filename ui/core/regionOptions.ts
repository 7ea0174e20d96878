import { currencies } from '#domain/currencies';
import type { SelectOption } from './elements/inputTools';

/** What people type to find a region that goes by another name in the list. */
const otherNames: Record<string, string> = {
  'United Kingdom': 'UK Great Britain England Scotland Wales Northern Ireland',
  USA: 'United States of America',
  Netherlands: 'Holland',
  Switzerland: 'Schweiz Suisse',
  'South Korea': 'Republic of Korea',
  'United Arab Emirates': 'UAE Dubai Abu Dhabi',
  Turkey: 'Türkiye',
  Myanmar: 'Burma',
  'DR Congo': 'Democratic Republic of the Congo',
  'West African States': 'Benin Burkina Faso Ivory Coast Guinea-Bissau Mali Niger Senegal Togo',
  'Central African States': 'Cameroon Chad Republic of the Congo Equatorial Guinea Gabon',
  'East Caribbean States': 'Antigua Barbuda Dominica Grenada Saint Kitts Nevis Lucia Vincent',
};

/** All home regions, for a select that finds them by their other names and currencies too. */
export function regionOptions(): SelectOption[] {
  return Object.entries(currencies).map(([text, { CODE }]) => ({
    text,
    dataAttributes: { keywords: `${CODE} ${otherNames[text] ?? ''}`.trim() },
  }));
}
