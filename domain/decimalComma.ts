/** Regions where both signs are common, such as Switzerland, South Africa and Canada, aren't among them. */
const regionsWithDecimalComma = new Set([
  ...['Austria', 'Belgium', 'Bulgaria', 'Croatia', 'Cyprus', 'Czechia', 'Czech Republic', 'Denmark', 'Estonia', 'Finland', 'France'],
  ...['Germany', 'Greece', 'Hungary', 'Iceland', 'Italy', 'Latvia', 'Lithuania', 'Luxembourg', 'Netherlands', 'Norway', 'Poland'],
  ...['Portugal', 'Romania', 'Serbia', 'Slovakia', 'Slovenia', 'Spain', 'Sweden', 'Turkey', 'Ukraine', 'Russia'],
  ...['Argentina', 'Bolivia', 'Brazil', 'Chile', 'Colombia', 'Costa Rica', 'Paraguay', 'Uruguay', 'Venezuela'],
  ...['Algeria', 'Morocco', 'Tunisia', 'West African States', 'Central African States', 'Central African Republic', 'DR Congo', 'Burundi'],
  ...['Armenia', 'Azerbaijan', 'Georgia', 'Kazakhstan', 'Uzbekistan', 'Turkmenistan', 'Indonesia', 'Vietnam', 'Cambodia', 'Laos'],
]);

/** Whether people in the region write 1234.56 as "1.234,56". */
export function takesDecimalComma(region: string | null): boolean {
  return region !== null && regionsWithDecimalComma.has(region);
}
