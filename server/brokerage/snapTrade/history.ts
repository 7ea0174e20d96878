import { parseIsoDay } from '#domain/dates';
import { toPence } from '#domain/money';
import type { BrokerageActivity } from '../aggregator';
import { readCurrency } from './currencies';

/** What the service tells of something that has happened in an account; newest first. */
export interface ToldActivity {
  id: string;
  /** Of its own list, or whatever the brokerage calls it. */
  type: string;
  trade_date: string | null;
  settlement_date?: string | null;
  /** Positive for money that came, and for shares that did. */
  amount: number | null;
  units?: number | null;
  currency: { code: string } | null;
  symbol?: { id: string; symbol: string } | null;
  option_symbol?: { id: string; ticker: string } | null;
}

/** Money that comes or goes. What the service has no word for keeps the brokerage's. */
const transfers = /CONTRIBUTION|WITHDRAWAL|TRANSFER|DEPOSIT|JOURNAL|\b(ACH|WIRE)\b/i;
const earnings = new Map<string, BrokerageActivity['type']>([
  ['DIVIDEND', 'dividend'],
  ['SUBSTITUTE_DIVIDEND', 'dividend'],
  ['DISTRIBUTION', 'dividend'],
  ['INTEREST', 'interest'],
  ['REBATE', 'interest'],
  ['FEE', 'fee'],
  ['TAX', 'fee'],
]);
/** These say what shares have cost. */
const purchases = ['BUY', 'REI'];
/** These change how many there are, and not what they have cost. */
const splits = ['SPLIT', 'REVERSE_SPLIT', 'STOCK_DIVIDEND'];

interface Held {
  units: number;
  /** Not a number where shares came without a price. */
  cost: number;
}

/** Purchases change nothing but what is held. A sale earns what it brings beyond the average cost; where nobody knows that, it isn't told. */
export function readHistory(told: readonly ToldActivity[]): BrokerageActivity[] {
  const held = new Map<string, Held>();
  return told.toReversed().flatMap((each) => {
    const day = parseIsoDay((each.trade_date ?? each.settlement_date ?? '').slice(0, 10));
    const currency = readCurrency(each.currency?.code);
    const earned = tradeShares(held, each) ?? each.amount ?? 0;
    const pence = toPence((earned || 0) * (currency?.unit ?? 0));
    const type = typeOf(each, pence);
    if (!day || !currency || !type || pence === 0) return [];
    const symbol = each.option_symbol?.ticker ?? each.symbol?.symbol ?? '';
    return [{ id: each.id, type, day, pence, currency: currency.code, symbol }];
  });
}

function typeOf({ type, units, symbol }: ToldActivity, pence: number): BrokerageActivity['type'] | null {
  if (type === 'SELL') return units ? 'sale' : null;
  if (transfers.test(type) && !units && !symbol) return pence > 0 ? 'deposit' : 'withdrawal';
  const earning = earnings.get(type) ?? null;
  // A fee that comes back is none.
  return earning === 'fee' && pence > 0 ? 'interest' : earning;
}

/** Notes what is held now, and answers what that has earned; null for what moves no shares. */
function tradeShares(held: Map<string, Held>, { type, units, amount, currency, ...each }: ToldActivity): number | null {
  if (!units || earnings.has(type)) return null;
  const share = each.option_symbol ?? each.symbol;
  if (!share) return 0;
  const key = `${share.id} ${currency?.code}`;
  const before = held.get(key) ?? { units: 0, cost: 0 };
  const left = before.units + units;
  if (units > 0 || splits.includes(type)) {
    const cost = purchases.includes(type) ? -(amount ?? NaN) : splits.includes(type) ? 0 : NaN;
    held.set(key, { units: left, cost: before.cost + cost });
    return 0;
  }
  // Fractions of shares don't add up to the last decimal.
  const isAll = Math.abs(left) < before.units * 1e-6;
  const cost = isAll ? before.cost : before.cost * (-units / before.units);
  held.set(key, isAll ? { units: 0, cost: 0 } : { units: left, cost: before.cost - cost });
  return isAll || left > 0 ? (amount ?? 0) - cost : NaN;
}
