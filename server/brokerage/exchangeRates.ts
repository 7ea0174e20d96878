import type { Migration, Store } from '#server/core/database';

export const rateMigrations: Migration[] = [
  {
    name: 'exchange-rates-1',
    sql: `-- What one unit is worth in pounds, as last heard of.
          CREATE TABLE exchange_rates (currency TEXT PRIMARY KEY, pounds REAL NOT NULL) STRICT, WITHOUT ROWID;`,
  },
];

/** What one unit was worth in pounds on the day the made-up shares got their prices. Holds until somebody tells better. */
const firstPounds: Readonly<Record<string, number>> = {
  GBP: 1,
  GBX: 0.01,
  EUR: 0.8502,
  USD: 0.787,
  BGN: 0.4347,
  CZK: 0.0339,
  DKK: 0.114,
  HUF: 0.00213,
  PLN: 0.1985,
  RON: 0.1709,
  SEK: 0.0745,
  JPY: 0.0052,
  CHF: 0.9,
  CAD: 0.565,
  AUD: 0.51,
  NZD: 0.465,
  CNY: 0.109,
  HKD: 0.101,
  SGD: 0.59,
  KRW: 0.00056,
  INR: 0.0091,
  RUB: 0.0085,
  BRL: 0.138,
  ZAR: 0.0435,
  MXN: 0.0385,
  NOK: 0.0715,
  TRY: 0.0225,
  THB: 0.0229,
  IDR: 0.0000488,
  PHP: 0.0136,
  MYR: 0.177,
  VND: 0.0000311,
  SAR: 0.2098,
  AED: 0.2143,
  ILS: 0.215,
  EGP: 0.0156,
  NGN: 0.0005,
  KES: 0.0061,
  GHS: 0.052,
  BDT: 0.0066,
  PKR: 0.0028,
  LKR: 0.0027,
  NPR: 0.0057,
  ARS: 0.00078,
  CLP: 0.00083,
  COP: 0.00018,
  PEN: 0.21,
  VES: 0.0157,
  UYU: 0.0182,
  CRC: 0.00155,
  PAB: 0.787,
  DOP: 0.0129,
  JMD: 0.005,
  TTD: 0.116,
  ISK: 0.0057,
  RSD: 0.00726,
  UAH: 0.0189,
  KZT: 0.00157,
  AMD: 0.002,
  GEL: 0.287,
  IRR: 0.0000187,
  IQD: 0.0006,
  QAR: 0.2162,
  KWD: 2.56,
  BHD: 2.087,
  OMR: 2.044,
  MAD: 0.079,
  TND: 0.253,
  DZD: 0.0059,
  ETB: 0.0063,
  TZS: 0.0003,
  UGX: 0.000213,
  ZMW: 0.0285,
  MWK: 0.000454,
  BWP: 0.058,
  MUR: 0.0168,
  SCR: 0.0555,
  NAD: 0.0435,
  ZWL: 0.0024,
  XOF: 0.0013,
  XAF: 0.0013,
  MNT: 0.00023,
  KHR: 0.000195,
  MMK: 0.000375,
  LAK: 0.000036,
  AFN: 0.0113,
  UZS: 0.000062,
  TMT: 0.225,
  AZN: 0.463,
  LBP: 0.0000088,
  SYP: 0.00006,
  JOD: 1.11,
  YER: 0.00315,
  SDG: 0.0013,
  SOS: 0.00138,
  RWF: 0.00057,
  BIF: 0.00027,
  CDF: 0.000277,
  MVR: 0.051,
  FJD: 0.348,
  WST: 0.283,
  TOP: 0.33,
  PGK: 0.196,
  SBD: 0.0935,
  VUV: 0.0066,
  XCD: 0.2915,
  BBD: 0.3935,
  BSD: 0.787,
  BZD: 0.39,
  BMD: 0.787,
  KYD: 0.944,
  HTG: 0.006,
  CUP: 0.0328,
  PYG: 0.0001,
  BOB: 0.114,
  GTQ: 0.102,
  HNL: 0.031,
  NIO: 0.0214,
  SVC: 0.09,
};

export function isKnownCurrency(code: string): boolean {
  return Object.hasOwn(firstPounds, code);
}

/** Units of the second currency for one of the first, on the day the made-up shares got their prices. Never changes. */
export function firstRate(from: string, to: string): number {
  return firstPounds[from] / firstPounds[to];
}

/** Units of the second currency for one of the first: today's, or else the last that anybody told. */
export function exchangeRate(store: Store, from: string, to: string): number {
  if (from === to) return 1;
  const find = store.prepare('SELECT pounds FROM exchange_rates WHERE currency = ?').pluck();
  const poundsFor = (currency: string) => (find.get(currency) as number | undefined) ?? firstPounds[currency];
  return poundsFor(from) / poundsFor(to);
}

/** Remembers how many units of each currency a euro buys. */
export function keepRates(store: Store, units: ReadonlyMap<string, number>): void {
  const pounds = units.get('GBP');
  if (!pounds) throw new Error('Exchange rates without the pound say nothing.');
  const keep = store.prepare('INSERT OR REPLACE INTO exchange_rates (currency, pounds) VALUES (?, ?)');
  store.transaction(() => {
    for (const [currency, each] of new Map([...units, ['EUR', 1]]))
      if (isKnownCurrency(currency) && each > 0) keep.run(currency, pounds / each);
  })();
}
