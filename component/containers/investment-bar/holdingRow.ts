import { formatAmount, isBelowZero } from '#core/amounts';
import { FinancialState } from '#core/state/financialState';
import { UserState } from '#core/state/userState';
import { currencyOfRegion, signOfCurrency } from '#domain/currencies';
import { getHoldingMarketSession, type KnownSessions, type MarketSession } from '#domain/markets/sessions';

type Text = string | null;

interface AssetNames {
  ticker?: Text;
  exchange?: Text;
  exchangeLabel?: Text;
  currencyCode?: Text;
  currency?: Text;
  assetClass?: Text;
}

/** Brokerages leave out what they don't know, and name things in one of two places. */
export interface Holding extends AssetNames {
  instrument?: (AssetNames & { id?: Text; universalSymbolId?: Text; venueFigi?: Text; mic?: Text; type?: Text }) | null;
  market?: Text;
  currentPrice?: number | null;
  quantity?: number | null;
  ppl?: number | null;
  /** In the portfolio's currency. */
  walletImpact?: {
    currency?: Text;
    currentValue?: number | string | null;
    unrealizedProfitLoss?: number | null;
    costBasisUnavailable?: boolean;
  } | null;
}

export interface HoldingRow {
  key: string;
  ticker: string;
  session: MarketSession;
  price: string;
  profitLoss: string;
  isLoss: boolean;
  position: string;
  quantity: string;
  ratio: string;
}

const unavailable = 'Unavailable';
const unknown = '—';
const marketCurrencies = { US: 'USD', EU: 'EUR', UK: 'GBP' } as Record<string, string>;
const HIGHEST_POUND_PRICE = 1000;
const PENCE_IN_A_POUND = 100;

/** Symbol by market, of the price of one unit. */
const marketSymbols = { US: '$', EU: '€', UK: '£' } as Record<string, string>;

function toNumber(value: unknown): number | null {
  if (typeof value !== 'number' && (typeof value !== 'string' || !value.trim())) return null;
  return Number.isFinite(Number(value)) ? Number(value) : null;
}

/** The sign first, so that gains and losses can be told apart without their colour. */
function signed(amount: number, symbol: string): string {
  return `${isBelowZero(amount) ? '-' : '+'}${symbol}${formatAmount(Math.abs(amount))}`;
}

export function portfolioCurrency(): string {
  const { currencyCode, currency } = FinancialState.INVESTMENT.SUMMARY as { currencyCode?: string; currency?: string };
  return (currencyCode || currency || currencyOfRegion(UserState.REGION).CODE).toUpperCase();
}

/** Rows of the holdings in their order, as they stand now. */
export function holdingRows(holdings: readonly Holding[]): HoldingRow[] {
  const seen = new Map<string, number>();
  const sessions: KnownSessions = new Map();
  const now = new Date();
  return holdings.map((holding) => {
    const identity = identityOf(holding);
    const occurrence = seen.get(identity) ?? 0;
    seen.set(identity, occurrence + 1);
    return { key: `${identity}:${occurrence}`, ...describe(holding), session: getHoldingMarketSession(holding, now, sessions) };
  });
}

function identityOf({ instrument, ...holding }: Holding): string {
  const text = (...values: (string | null | undefined)[]) => values.map((value) => String(value ?? '').trim()).find(Boolean) ?? '';
  const ids = { instrument: instrument?.id, universal: instrument?.universalSymbolId, 'venue-figi': instrument?.venueFigi };
  for (const [kind, id] of Object.entries(ids)) if (text(id)) return `${kind}:${text(id)}`;
  const parts = [
    text(instrument?.ticker, holding.ticker),
    text(instrument?.exchange, holding.exchange),
    text(instrument?.currency, holding.currencyCode, holding.currency),
    text(instrument?.type, instrument?.assetClass, holding.assetClass),
  ];
  return `fallback:${parts.join(':')}`;
}

function describe(holding: Holding): Omit<HoldingRow, 'key' | 'session'> {
  const market = holding.market ?? 'UK';
  const price = priceOf(holding, market);
  const currency = portfolioCurrency();
  const symbol = signOfCurrency(currency, UserState.REGION);
  const position = positionOf(holding, market, price, currency);
  const profitLoss = profitOf(holding);
  const total = toNumber(FinancialState.INVESTMENT.SUMMARY.investments?.currentValue);
  return {
    ticker: holding.instrument?.ticker ?? holding.ticker ?? '',
    price: price === null ? unavailable : `${marketSymbols[market] ?? ''}${formatAmount(price)}`,
    profitLoss: profitLoss === null ? unavailable : signed(profitLoss, symbol),
    isLoss: isBelowZero(profitLoss ?? 0),
    position: position === null ? unavailable : `${symbol}${formatAmount(position)}`,
    quantity: toNumber(holding.quantity)?.toFixed(6) ?? unknown,
    ratio: position === null ? unknown : `${(total ? (position / total) * 100 : 0).toFixed(2)}%`,
  };
}

/** London quotes many shares in pence. */
function priceOf({ currentPrice }: Holding, market: string): number | null {
  const price = toNumber(currentPrice);
  return price !== null && market === 'UK' && price > HIGHEST_POUND_PRICE ? price / PENCE_IN_A_POUND : price;
}

/** What the holding is worth in the portfolio's currency; null when nobody says. */
function positionOf(
  { instrument, walletImpact, ...holding }: Holding,
  market: string,
  price: number | null,
  portfolio: string,
): number | null {
  if ((walletImpact?.currency || portfolio).toUpperCase() !== portfolio) return null;
  const value = toNumber(walletImpact?.currentValue);
  if (value !== null) return value;
  const given =
    instrument?.currencyCode || instrument?.currency || holding.currencyCode || holding.currency || marketCurrencies[market] || '';
  const currency = given.toUpperCase() === 'GBX' ? 'GBP' : given.toUpperCase();
  const quantity = toNumber(holding.quantity);
  return currency === portfolio && price !== null && quantity !== null ? price * quantity : null;
}

function profitOf({ walletImpact, ppl }: Holding): number | null {
  if (walletImpact?.costBasisUnavailable) return null;
  return toNumber(walletImpact?.unrealizedProfitLoss) ?? toNumber(ppl) ?? 0;
}
