import { currencyOfRegion } from '#domain/currencies';
import { readConfig } from '#server/config/config';
import type { Store } from '#server/core/database';
import { investedIn, forgetGains, readAccounts, replaceHoldings, type BrokerageAccount } from './portfolio';

/** What one unit is worth in pounds: as on the day the made-up shares got their prices, until somebody tells better. */
const pounds: Record<string, number> = {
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
  return Object.hasOwn(pounds, code);
}

/** Takes over how many units of each currency a euro buys today. */
export function takeRates(units: Readonly<Record<string, number>>): void {
  if (!units.GBP) return;
  for (const [code, each] of Object.entries({ ...units, EUR: 1 })) if (isKnownCurrency(code) && each > 0) pounds[code] = units.GBP / each;
}

/** Units of the second currency for one of the first. */
export function exchangeRate(from: string, to: string): number {
  return pounds[from] / pounds[to];
}

export function currencyOf(store: Store, userId: number): string {
  const { region } = readConfig(store, userId);
  return currencyOfRegion(region).CODE;
}

/** The account with its amounts in another currency; prices stay as the exchange tells them. */
export function convertAccount<Account extends Omit<BrokerageAccount, 'appliedPence'>>(account: Account, currency: string): Account {
  const rate = exchangeRate(account.currency, currency);
  return {
    ...account,
    currency,
    cashPence: Math.round(account.cashPence * rate),
    holdings: account.holdings.map((holding) => ({
      ...holding,
      exchangeRate: exchangeRate(holding.currency, currency),
      costPence: Math.round(holding.costPence * rate),
    })),
  };
}

/** Brings linked accounts into the currency the user now counts in; false when they are. What was confirmed moves with them. */
export function adoptCurrency(store: Store, userId: number): boolean {
  const currency = currencyOf(store, userId);
  const foreign = readAccounts(store, userId).filter((account) => account.currency !== currency);
  const changeAccount = store.prepare(
    'UPDATE brokerage_accounts SET currency = ?, cash_pence = ?, applied_pence = ?, earlier_pence = round(earlier_pence * ?) WHERE id = ?',
  );
  for (const account of foreign) {
    const { id, cashPence, holdings } = convertAccount(account, currency);
    const rate = exchangeRate(account.currency, currency);
    // To the penny where nobody has corrected what the brokerage says.
    const isAsReported = account.appliedPence === investedIn(account);
    const applied = isAsReported ? investedIn({ cashPence, holdings }) : account.appliedPence && Math.round(account.appliedPence * rate);
    changeAccount.run(currency, cashPence, applied, rate, id);
    replaceHoldings(store, id, holdings);
  }
  if (foreign.length > 0) forgetGains(store, userId);
  return foreign.length > 0;
}
