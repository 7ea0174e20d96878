import { createHash } from 'node:crypto';
import type { GrantedAccount } from '../aggregator';
import { firstRate } from '../exchangeRates';
import type { Holding } from '../portfolio';

/** Half a per cent up or down at the most. */
const LARGEST_MOVE = 0.005;

/** The shares that made-up accounts hold, at the price they start with. */
const shares = {
  AAPL: { exchange: 'NASDAQ', mic: 'XNAS', market: 'US', currency: 'USD', type: 'equity', price: 231.4 },
  MSFT: { exchange: 'NASDAQ', mic: 'XNAS', market: 'US', currency: 'USD', type: 'equity', price: 452.1 },
  SAP: { exchange: 'XETRA', mic: 'XETR', market: 'EU', currency: 'EUR', type: 'equity', price: 218.35 },
  SHEL: { exchange: 'LSE', mic: 'XLON', market: 'UK', currency: 'GBP', type: 'equity', price: 27.31 },
  VWRL: { exchange: 'LSE', mic: 'XLON', market: 'UK', currency: 'GBP', type: 'etf', price: 104.62 },
} as const satisfies Record<string, Omit<Holding, 'instrumentId' | 'ticker' | 'quantity' | 'exchangeRate' | 'costPence'>>;

/** In an account kept in pounds. */
export function holdingOf(ticker: keyof typeof shares, quantity: number, costPence: number): Holding {
  const share = shares[ticker];
  return {
    instrumentId: `${share.mic}-${ticker}`,
    ticker,
    ...share,
    quantity,
    exchangeRate: firstRate(share.currency, 'GBP'),
    costPence,
  };
}

/** The account with the prices of the next half hour. */
export function movePrices(account: GrantedAccount, slot: number): GrantedAccount {
  const move = (holding: Holding) => ({
    ...holding,
    price: Math.round(holding.price * (1 + moveOf(holding.instrumentId, slot)) * 100) / 100,
  });
  return { ...account, holdings: account.holdings.map(move) };
}

function moveOf(instrumentId: string, slot: number): number {
  const luck = createHash('sha256').update(`${instrumentId} ${slot}`).digest().readUInt16BE();
  return (luck / 32_767.5 - 1) * LARGEST_MOVE;
}
