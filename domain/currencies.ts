export interface Currency {
  /** Sign shown before amounts. */
  SYMBOL: string;
  /** ISO 4217. */
  CODE: string;
  /** Two letters; regions that share a market share them. */
  COUNTRY: string;
}

/** Currency by region name, in the order that region lists show. */
export const currencies: Readonly<Record<string, Currency>> = {
  'United Kingdom': { SYMBOL: '£', CODE: 'GBP', COUNTRY: 'UK' },
  Ireland: { SYMBOL: '€', CODE: 'EUR', COUNTRY: 'EU' },
  USA: { SYMBOL: '$', CODE: 'USD', COUNTRY: 'US' },
  Austria: { SYMBOL: '€', CODE: 'EUR', COUNTRY: 'EU' },
  Belgium: { SYMBOL: '€', CODE: 'EUR', COUNTRY: 'EU' },
  Bulgaria: { SYMBOL: 'лв', CODE: 'BGN', COUNTRY: 'EU' },
  Croatia: { SYMBOL: '€', CODE: 'EUR', COUNTRY: 'EU' },
  Cyprus: { SYMBOL: '€', CODE: 'EUR', COUNTRY: 'EU' },
  Czechia: { SYMBOL: 'Kč', CODE: 'CZK', COUNTRY: 'EU' },
  Denmark: { SYMBOL: 'kr', CODE: 'DKK', COUNTRY: 'EU' },
  Estonia: { SYMBOL: '€', CODE: 'EUR', COUNTRY: 'EU' },
  Finland: { SYMBOL: '€', CODE: 'EUR', COUNTRY: 'EU' },
  France: { SYMBOL: '€', CODE: 'EUR', COUNTRY: 'EU' },
  Germany: { SYMBOL: '€', CODE: 'EUR', COUNTRY: 'EU' },
  Greece: { SYMBOL: '€', CODE: 'EUR', COUNTRY: 'EU' },
  Hungary: { SYMBOL: 'Ft', CODE: 'HUF', COUNTRY: 'EU' },
  Italy: { SYMBOL: '€', CODE: 'EUR', COUNTRY: 'EU' },
  Latvia: { SYMBOL: '€', CODE: 'EUR', COUNTRY: 'EU' },
  Lithuania: { SYMBOL: '€', CODE: 'EUR', COUNTRY: 'EU' },
  Luxembourg: { SYMBOL: '€', CODE: 'EUR', COUNTRY: 'EU' },
  Malta: { SYMBOL: '€', CODE: 'EUR', COUNTRY: 'EU' },
  Netherlands: { SYMBOL: '€', CODE: 'EUR', COUNTRY: 'EU' },
  Poland: { SYMBOL: 'zł', CODE: 'PLN', COUNTRY: 'EU' },
  Portugal: { SYMBOL: '€', CODE: 'EUR', COUNTRY: 'EU' },
  Romania: { SYMBOL: 'lei', CODE: 'RON', COUNTRY: 'EU' },
  Slovakia: { SYMBOL: '€', CODE: 'EUR', COUNTRY: 'EU' },
  Slovenia: { SYMBOL: '€', CODE: 'EUR', COUNTRY: 'EU' },
  Spain: { SYMBOL: '€', CODE: 'EUR', COUNTRY: 'EU' },
  Sweden: { SYMBOL: 'kr', CODE: 'SEK', COUNTRY: 'EU' },
  Japan: { SYMBOL: '¥', CODE: 'JPY', COUNTRY: 'JP' },
  Switzerland: { SYMBOL: 'CHF', CODE: 'CHF', COUNTRY: 'CH' },
  Canada: { SYMBOL: 'C$', CODE: 'CAD', COUNTRY: 'CA' },
  Australia: { SYMBOL: 'A$', CODE: 'AUD', COUNTRY: 'AU' },
  'New Zealand': { SYMBOL: 'NZ$', CODE: 'NZD', COUNTRY: 'NZ' },
  China: { SYMBOL: '¥', CODE: 'CNY', COUNTRY: 'CN' },
  'Hong Kong': { SYMBOL: 'HK$', CODE: 'HKD', COUNTRY: 'HK' },
  Singapore: { SYMBOL: 'S$', CODE: 'SGD', COUNTRY: 'SG' },
  'South Korea': { SYMBOL: '₩', CODE: 'KRW', COUNTRY: 'KR' },
  India: { SYMBOL: '₹', CODE: 'INR', COUNTRY: 'IN' },
  Russia: { SYMBOL: '₽', CODE: 'RUB', COUNTRY: 'RU' },
  Brazil: { SYMBOL: 'R$', CODE: 'BRL', COUNTRY: 'BR' },
  'South Africa': { SYMBOL: 'R', CODE: 'ZAR', COUNTRY: 'ZA' },
  Mexico: { SYMBOL: 'MX$', CODE: 'MXN', COUNTRY: 'MX' },
  Norway: { SYMBOL: 'kr', CODE: 'NOK', COUNTRY: 'NO' },
  'Czech Republic': { SYMBOL: 'Kč', CODE: 'CZK', COUNTRY: 'EU' },
  Turkey: { SYMBOL: '₺', CODE: 'TRY', COUNTRY: 'TR' },
  Thailand: { SYMBOL: '฿', CODE: 'THB', COUNTRY: 'TH' },
  Indonesia: { SYMBOL: 'Rp', CODE: 'IDR', COUNTRY: 'ID' },
  Philippines: { SYMBOL: '₱', CODE: 'PHP', COUNTRY: 'PH' },
  Malaysia: { SYMBOL: 'RM', CODE: 'MYR', COUNTRY: 'MY' },
  Vietnam: { SYMBOL: '₫', CODE: 'VND', COUNTRY: 'VN' },
  'Saudi Arabia': { SYMBOL: '﷼', CODE: 'SAR', COUNTRY: 'SA' },
  'United Arab Emirates': { SYMBOL: 'د.إ', CODE: 'AED', COUNTRY: 'AE' },
  Israel: { SYMBOL: '₪', CODE: 'ILS', COUNTRY: 'IL' },
  Egypt: { SYMBOL: 'E£', CODE: 'EGP', COUNTRY: 'EG' },
  Nigeria: { SYMBOL: '₦', CODE: 'NGN', COUNTRY: 'NG' },
  Kenya: { SYMBOL: 'KSh', CODE: 'KES', COUNTRY: 'KE' },
  Ghana: { SYMBOL: '₵', CODE: 'GHS', COUNTRY: 'GH' },
  Bangladesh: { SYMBOL: '৳', CODE: 'BDT', COUNTRY: 'BD' },
  Pakistan: { SYMBOL: '₨', CODE: 'PKR', COUNTRY: 'PK' },
  'Sri Lanka': { SYMBOL: 'Rs', CODE: 'LKR', COUNTRY: 'LK' },
  Nepal: { SYMBOL: 'Rs', CODE: 'NPR', COUNTRY: 'NP' },
  Argentina: { SYMBOL: 'AR$', CODE: 'ARS', COUNTRY: 'AR' },
  Chile: { SYMBOL: 'CLP$', CODE: 'CLP', COUNTRY: 'CL' },
  Colombia: { SYMBOL: 'COL$', CODE: 'COP', COUNTRY: 'CO' },
  Peru: { SYMBOL: 'S/', CODE: 'PEN', COUNTRY: 'PE' },
  Venezuela: { SYMBOL: 'Bs.', CODE: 'VES', COUNTRY: 'VE' },
  Uruguay: { SYMBOL: '$U', CODE: 'UYU', COUNTRY: 'UY' },
  'Costa Rica': { SYMBOL: '₡', CODE: 'CRC', COUNTRY: 'CR' },
  Panama: { SYMBOL: 'B/.', CODE: 'PAB', COUNTRY: 'PA' },
  'Dominican Republic': { SYMBOL: 'RD$', CODE: 'DOP', COUNTRY: 'DO' },
  Jamaica: { SYMBOL: 'J$', CODE: 'JMD', COUNTRY: 'JM' },
  'Trinidad and Tobago': { SYMBOL: 'TT$', CODE: 'TTD', COUNTRY: 'TT' },
  Iceland: { SYMBOL: 'kr', CODE: 'ISK', COUNTRY: 'IS' },
  Serbia: { SYMBOL: 'дин.', CODE: 'RSD', COUNTRY: 'RS' },
  Ukraine: { SYMBOL: '₴', CODE: 'UAH', COUNTRY: 'UA' },
  Kazakhstan: { SYMBOL: '₸', CODE: 'KZT', COUNTRY: 'KZ' },
  Armenia: { SYMBOL: '֏', CODE: 'AMD', COUNTRY: 'AM' },
  Georgia: { SYMBOL: '₾', CODE: 'GEL', COUNTRY: 'GE' },
  Iran: { SYMBOL: '﷼', CODE: 'IRR', COUNTRY: 'IR' },
  Iraq: { SYMBOL: 'ع.د', CODE: 'IQD', COUNTRY: 'IQ' },
  Qatar: { SYMBOL: 'ر.ق', CODE: 'QAR', COUNTRY: 'QA' },
  Kuwait: { SYMBOL: 'د.ك', CODE: 'KWD', COUNTRY: 'KW' },
  Bahrain: { SYMBOL: 'ب.د', CODE: 'BHD', COUNTRY: 'BH' },
  Oman: { SYMBOL: 'ر.ع.', CODE: 'OMR', COUNTRY: 'OM' },
  Morocco: { SYMBOL: 'د.م.', CODE: 'MAD', COUNTRY: 'MA' },
  Tunisia: { SYMBOL: 'د.ت', CODE: 'TND', COUNTRY: 'TN' },
  Algeria: { SYMBOL: 'د.ج', CODE: 'DZD', COUNTRY: 'DZ' },
  Ethiopia: { SYMBOL: 'Br', CODE: 'ETB', COUNTRY: 'ET' },
  Tanzania: { SYMBOL: 'TSh', CODE: 'TZS', COUNTRY: 'TZ' },
  Uganda: { SYMBOL: 'USh', CODE: 'UGX', COUNTRY: 'UG' },
  Zambia: { SYMBOL: 'ZK', CODE: 'ZMW', COUNTRY: 'ZM' },
  Malawi: { SYMBOL: 'MK', CODE: 'MWK', COUNTRY: 'MW' },
  Botswana: { SYMBOL: 'P', CODE: 'BWP', COUNTRY: 'BW' },
  Mauritius: { SYMBOL: '₨', CODE: 'MUR', COUNTRY: 'MU' },
  Seychelles: { SYMBOL: '₨', CODE: 'SCR', COUNTRY: 'SC' },
  Namibia: { SYMBOL: 'N$', CODE: 'NAD', COUNTRY: 'NA' },
  Zimbabwe: { SYMBOL: 'Z$', CODE: 'ZWL', COUNTRY: 'ZW' },
  'West African States': { SYMBOL: 'CFA', CODE: 'XOF', COUNTRY: 'WA' },
  'Central African States': { SYMBOL: 'FCFA', CODE: 'XAF', COUNTRY: 'CA' },
  'Central African Republic': { SYMBOL: '₣', CODE: 'XAF', COUNTRY: 'CF' },
  Mongolia: { SYMBOL: '₮', CODE: 'MNT', COUNTRY: 'MN' },
  Cambodia: { SYMBOL: '៛', CODE: 'KHR', COUNTRY: 'KH' },
  Myanmar: { SYMBOL: 'K', CODE: 'MMK', COUNTRY: 'MM' },
  Laos: { SYMBOL: '₭', CODE: 'LAK', COUNTRY: 'LA' },
  Afghanistan: { SYMBOL: '؋', CODE: 'AFN', COUNTRY: 'AF' },
  Uzbekistan: { SYMBOL: 'soʻm', CODE: 'UZS', COUNTRY: 'UZ' },
  Turkmenistan: { SYMBOL: 'm', CODE: 'TMT', COUNTRY: 'TM' },
  Azerbaijan: { SYMBOL: '₼', CODE: 'AZN', COUNTRY: 'AZ' },
  Lebanon: { SYMBOL: 'ل.ل', CODE: 'LBP', COUNTRY: 'LB' },
  Syria: { SYMBOL: '£S', CODE: 'SYP', COUNTRY: 'SY' },
  Jordan: { SYMBOL: 'د.ا', CODE: 'JOD', COUNTRY: 'JO' },
  Yemen: { SYMBOL: '﷼', CODE: 'YER', COUNTRY: 'YE' },
  Sudan: { SYMBOL: 'ج.س.', CODE: 'SDG', COUNTRY: 'SD' },
  Somalia: { SYMBOL: 'Sh.So.', CODE: 'SOS', COUNTRY: 'SO' },
  Rwanda: { SYMBOL: 'FRw', CODE: 'RWF', COUNTRY: 'RW' },
  Burundi: { SYMBOL: 'FBu', CODE: 'BIF', COUNTRY: 'BI' },
  'DR Congo': { SYMBOL: 'FC', CODE: 'CDF', COUNTRY: 'CD' },
  Maldives: { SYMBOL: 'Rf', CODE: 'MVR', COUNTRY: 'MV' },
  Fiji: { SYMBOL: 'FJ$', CODE: 'FJD', COUNTRY: 'FJ' },
  Samoa: { SYMBOL: 'WS$', CODE: 'WST', COUNTRY: 'WS' },
  Tonga: { SYMBOL: 'T$', CODE: 'TOP', COUNTRY: 'TO' },
  'Papua New Guinea': { SYMBOL: 'K', CODE: 'PGK', COUNTRY: 'PG' },
  'Solomon Islands': { SYMBOL: 'SI$', CODE: 'SBD', COUNTRY: 'SB' },
  Vanuatu: { SYMBOL: 'Vt', CODE: 'VUV', COUNTRY: 'VU' },
  'East Caribbean States': { SYMBOL: 'EC$', CODE: 'XCD', COUNTRY: 'EC' },
  Barbados: { SYMBOL: 'Bds$', CODE: 'BBD', COUNTRY: 'BB' },
  Bahamas: { SYMBOL: 'B$', CODE: 'BSD', COUNTRY: 'BS' },
  Belize: { SYMBOL: 'BZ$', CODE: 'BZD', COUNTRY: 'BZ' },
  Bermuda: { SYMBOL: 'BD$', CODE: 'BMD', COUNTRY: 'BM' },
  'Cayman Islands': { SYMBOL: 'CI$', CODE: 'KYD', COUNTRY: 'KY' },
  Haiti: { SYMBOL: 'G', CODE: 'HTG', COUNTRY: 'HT' },
  Cuba: { SYMBOL: '₱', CODE: 'CUP', COUNTRY: 'CU' },
  Paraguay: { SYMBOL: '₲', CODE: 'PYG', COUNTRY: 'PY' },
  Bolivia: { SYMBOL: 'Bs', CODE: 'BOB', COUNTRY: 'BO' },
  Guatemala: { SYMBOL: 'Q', CODE: 'GTQ', COUNTRY: 'GT' },
  Honduras: { SYMBOL: 'L', CODE: 'HNL', COUNTRY: 'HN' },
  Nicaragua: { SYMBOL: 'C$', CODE: 'NIO', COUNTRY: 'NI' },
  'El Salvador': { SYMBOL: '₡', CODE: 'SVC', COUNTRY: 'SV' },
  'Puerto Rico': { SYMBOL: '$', CODE: 'USD', COUNTRY: 'US' },
};

export function isRegion(value: unknown): value is string {
  return typeof value === 'string' && Object.hasOwn(currencies, value);
}

export function currencyOfRegion(region: unknown): Currency {
  return currencies[isRegion(region) ? region : 'United Kingdom'];
}

/** Behind an Arabic sign, which would else turn round what follows it. Before that ends what is read from the right: a last point would stand at the amount. */
const BACK_TO_LEFT_TO_RIGHT = '\u200F\u200E';

const writtenSign = (symbol: string): string => (/\p{Script=Arabic}/u.test(symbol) ? symbol + BACK_TO_LEFT_TO_RIGHT : symbol);

/** What stands before the amounts of a region. */
export const signOfRegion = (region: unknown): string => writtenSign(currencyOfRegion(region).SYMBOL);

const symbols = new Map(Object.values(currencies).map(({ CODE, SYMBOL }) => [CODE, SYMBOL]));

/** What stands before an amount of any currency. Where its sign is that of the user's own, as "kr" in half of the North, it is the code. */
export function signOfCurrency(code: string, region: unknown): string {
  const own = currencyOfRegion(region);
  if (code === own.CODE) return writtenSign(own.SYMBOL);
  const symbol = symbols.get(code);
  return symbol && symbol !== own.SYMBOL ? writtenSign(symbol) : `${code} `;
}

/** Texts are compared and read without the marks that only guide their direction. */
export function withoutDirection(text: string): string {
  return text.replace(/[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/g, '');
}
