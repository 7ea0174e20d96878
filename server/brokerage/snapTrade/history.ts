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
/** From another account, or to it. */
const movedShares = /TRANSFER/i;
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
  /** Null where shares came without a price. */
  cost: number | null;
}

/** Purchases change nothing but what is held. A sale earns what it brings beyond the average cost; where nobody knows that, it isn't told. */
export function readHistory(told: readonly ToldActivity[]): BrokerageActivity[] {
  const held = new Map<string, Held>();
  return told.toReversed().flatMap((each): BrokerageActivity[] => {
    const day = parseIsoDay((each.trade_date ?? each.settlement_date ?? '').slice(0, 10));
    const currency = readCurrency(each.currency?.code);
    const share = each.option_symbol ?? each.symbol;
    const isTrade = Boolean(share && each.units) && !earnings.has(each.type);
    const earned = isTrade ? trade(held, `${share!.id} ${each.currency?.code}`, each) : each.amount;
    const pence = toPence((earned ?? 0) * (currency?.unit ?? 0));
    const type = isTrade ? 'sale' : typeOf(each, pence);
    if (day && isTrade && movedShares.test(each.type)) return [{ id: each.id, type: 'shares', day, pence: 0, symbol: share!.id }];
    if (!day || !currency || !type || pence === 0) return [];
    const symbol = each.option_symbol?.ticker ?? each.symbol?.symbol ?? '';
    return [{ id: each.id, type, day, pence, currency: currency.code, symbol }];
  });
}

function typeOf({ type, symbol }: ToldActivity, pence: number): BrokerageActivity['type'] | null {
  if (transfers.test(type) && !symbol) return pence > 0 ? 'deposit' : 'withdrawal';
  const earning = earnings.get(type) ?? null;
  // A fee that comes back is none.
  return earning === 'fee' && pence > 0 ? 'interest' : earning;
}

/** Notes what is held now, and answers what a sale has earned; null for whatever isn't one, or where that is unknown. */
function trade(held: Map<string, Held>, share: string, { type, units, amount }: ToldActivity): number | null {
  const moved = units ?? 0;
  const before = held.get(share) ?? { units: 0, cost: 0 };
  const left = before.units + moved;
  if (moved > 0 || splits.includes(type)) {
    const paid = splits.includes(type) ? 0 : purchases.includes(type) && amount !== null ? -amount : null;
    held.set(share, { units: left, cost: before.cost === null || paid === null ? null : before.cost + paid });
    return null;
  }
  // Fractions of shares don't add up to the last decimal.
  const isAll = Math.abs(left) < before.units * 1e-6;
  if (isAll) held.set(share, { units: 0, cost: 0 });
  // More than there was: its purchase is older than the history.
  else if (left < 0) held.set(share, { units: left, cost: null });
  else held.set(share, { units: left, cost: before.cost && (before.cost * left) / before.units });
  const sold = held.get(share)!;
  if (type !== 'SELL' || before.cost === null || sold.cost === null) return null;
  return (amount ?? 0) - (before.cost - sold.cost);
}
