import { sumOf, toPence, type Pence } from '#domain/money';
import type { BrokerageActivity, GrantedAccount } from '../aggregator';
import { exchangeRate } from '../exchange';
import { investedIn, type Holding } from '../portfolio';
import { readCurrency } from './currencies';

/** What the service tells of an account, beside much else. */
export interface ToldAccount {
  id: string;
  /** The brokerage's own, the same through every connection; some give none. */
  institution_account_id?: string | null;
  name: string | null;
  institution_name: string;
  balance: { total: { currency?: string } | null };
  status?: string | null;
  account_category?: string | null;
  is_paper: boolean;
  sync_status: {
    transactions?: { initial_sync_completed?: boolean; last_successful_sync?: string | null };
    holdings?: { initial_sync_completed?: boolean; holdings_unavailable?: boolean };
  };
}

export interface ToldBalance {
  currency: { code: string };
  cash: number | null;
}

/** Numbers come as texts, exact to the last of their decimals. */
export interface ToldPosition {
  instrument: {
    kind: string;
    id: string;
    symbol: string;
    raw_symbol?: string;
    exchange?: string | null;
    currency?: string | null;
    /** Of an option: how many shares one is about. */
    multiplier?: string;
  };
  units?: string | null;
  price?: string | null;
  /** Of one unit. */
  cost_basis?: string | null;
  currency?: string | null;
  cash_equivalent?: boolean;
}

/** What these are worth is no price times units, but stands in the account's cash. */
const contracts = ['future', 'cfd'];
/** The exchanges that the page knows show prices with these signs. */
const markets: Readonly<Record<string, Holding['market']>> = { GBP: 'UK', EUR: 'EU', USD: 'US', CAD: 'US', AUD: 'US' };
/** Within a thousandth, as average costs are rounded. */
const LARGEST_DOUBT = 0.001;

/** Neither a bank account nor play money, nor one that the brokerage keeps to itself. */
export function isReadable(account: ToldAccount): boolean {
  const { account_category: category, is_paper: isPaper, sync_status: sync } = account;
  return !isClosed(account) && !isPaper && (category ?? 'INVESTMENT') === 'INVESTMENT' && !sync.holdings?.holdings_unavailable;
}

/** The service's own ids last as long as a connection. */
export function idOf({ id, institution_account_id: own, institution_name: institution }: ToldAccount): string {
  return own ? `${institution} ${own}` : id;
}

export const isClosed = ({ status }: ToldAccount): boolean => status === 'closed' || status === 'archived';

/** Until then it seems to be empty. */
export function isComplete({ sync_status: { holdings, transactions } }: ToldAccount): boolean {
  return holdings?.initial_sync_completed !== false && transactions?.initial_sync_completed !== false;
}

export function describeAccount(
  told: ToldAccount,
  balances: readonly ToldBalance[],
  positions: readonly ToldPosition[],
  activities: readonly BrokerageActivity[],
): GrantedAccount {
  const { name, institution_name: institution, balance } = told;
  const currency = readCurrency(balance.total?.currency ?? balances[0]?.currency.code)?.code ?? 'USD';
  const into = (amount: number, from: string): Pence => toPence(amount * exchangeRate(from, currency));
  const cash = balances.map((each) => ({ amount: each.cash ?? 0, in: readCurrency(each.currency.code) }));
  const cashPence = sumOf(cash.map((each) => (each.in ? into(each.amount * each.in.unit, each.in.code) : 0)));
  const holdings = new Map<string, Holding>();
  let isCostKnown = true;
  for (const { instrument, cash_equivalent: isCash, units, price: lastPrice, cost_basis: paid = null, ...position } of positions) {
    const quote = readCurrency(position.currency ?? instrument.currency ?? currency);
    // What counts as cash stands among the balances.
    if (isCash || contracts.includes(instrument.kind) || !quote) continue;
    const quoted = quote.code;
    const quantity = Number(units ?? 0);
    const size = quote.unit * Number(instrument.multiplier ?? 1);
    const price = Number(lastPrice ?? paid ?? 0) * size;
    // Shares that came from elsewhere without a price cost what they are worth until the user knows better.
    const cost = paid === null ? price : Number(paid) * size;
    isCostKnown &&= paid !== null;
    const known = holdings.get(instrument.id);
    const shown = quoted in markets ? quoted : 'EUR';
    const shownPrice = price * exchangeRate(quoted, shown);
    // The page takes what costs more in London for pence, as it mostly is there.
    const isInPence = shown === 'GBP' && shownPrice > 1000;
    holdings.set(instrument.id, {
      instrumentId: instrument.id,
      ticker: instrument.raw_symbol ?? instrument.symbol.replaceAll(/ +/g, ' '),
      exchange: instrument.exchange ?? '',
      mic: instrument.exchange ?? '',
      market: markets[shown],
      currency: isInPence ? 'GBX' : shown,
      type: instrument.kind === 'stock' ? 'equity' : instrument.kind,
      quantity: quantity + (known?.quantity ?? 0),
      price: isInPence ? shownPrice * 100 : shownPrice,
      exchangeRate: exchangeRate(isInPence ? 'GBX' : shown, currency),
      costPence: into(quantity * cost, quoted) + (known?.costPence ?? 0),
      isCostGuessed: Number(paid === null),
    });
  }
  const account = { cashPence, holdings: [...holdings.values()] };
  const explained = sumOf(activities.map((each) => into(each.pence / 100, each.currency ?? currency)));
  const invested = investedIn(account);
  return {
    id: idOf(told),
    label: name || `${institution} account`,
    currency,
    ...account,
    activities,
    isLate: true,
    // Where all that has happened adds up to what is there, nothing is missing.
    isHistoryComplete: isCostKnown && Math.abs(explained - invested) <= Math.abs(invested) * LARGEST_DOUBT,
  };
}
