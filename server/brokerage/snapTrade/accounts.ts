import { sumOf, toPence, type Pence } from '#domain/money';
import type { BrokerageActivity, GrantedAccount } from '../aggregator';
import { investedIn, portfolioWorth, type Holding } from '../portfolio';
import { readCurrency } from './currencies';

/** What the service tells of an account, beside much else. */
export interface ToldAccount {
  id: string;
  /** The brokerage's own, the same through every connection; some give none. */
  institution_account_id?: string | null;
  /** On statements, and maybe only its end. */
  number?: string;
  name: string | null;
  institution_name: string;
  balance: { total: { amount?: number; currency?: string } | null };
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
export function idOf({ id, institution_account_id: own, number, institution_name: institution }: ToldAccount): string {
  return own || number ? `${institution} ${own || number}` : id;
}

export const isClosed = ({ status }: ToldAccount): boolean => status === 'closed' || status === 'archived';

/** Until then it seems to be empty. */
export const hasHoldings = ({ sync_status: { holdings } }: ToldAccount): boolean => holdings?.initial_sync_completed !== false;

/** Some brokerages never tell of one. */
export const hasHistory = ({ sync_status: { transactions } }: ToldAccount): boolean => transactions?.initial_sync_completed !== false;

interface Told {
  account: ToldAccount;
  balances: readonly ToldBalance[];
  positions: readonly ToldPosition[];
  activities: readonly BrokerageActivity[];
}

/** Units of the second currency for one of the first. */
type Rate = (from: string, to: string) => number;

/** London quotes in pence, and not every brokerage says so: then what the whole account is worth tells. */
export function describeAccount(told: Told, rate: Rate): GrantedAccount {
  const asTold = describe(told, rate, 1);
  const { amount, currency } = told.account.balance.total ?? {};
  const total = readCurrency(currency);
  if (!amount || !total) return asTold;
  const worth = toPence(amount * total.unit * rate(total.code, asTold.currency));
  const inPence = describe(told, rate, 0.01);
  const [pounds, pence] = [asTold, inPence].map((account) => portfolioWorth([{ ...account, appliedPence: null }]).value);
  // The total may not hold a deposit yet. What is more than all of it by far is in pence, whatever has been paid in since.
  const isInPence = pounds - pence > worth * 2 || Math.abs(worth - pence) * 10 < Math.abs(worth - pounds);
  return isInPence ? inPence : asTold;
}

function describe({ account: told, balances, positions, activities }: Told, rate: Rate, londonUnit: number): GrantedAccount {
  const currency = readCurrency(told.balance.total?.currency ?? balances[0]?.currency.code)?.code ?? 'USD';
  const into = (amount: number, from: string): Pence => toPence(amount * rate(from, currency));
  const cash = balances.map((each) => ({ amount: each.cash ?? 0, in: readCurrency(each.currency.code) }));
  const account = {
    cashPence: sumOf(cash.map((each) => (each.in ? into(each.amount * each.in.unit, each.in.code) : 0))),
    holdings: joinHoldings(positions.flatMap((position) => readHolding(position, currency, rate, londonUnit) ?? [])),
  };
  const explained = sumOf(activities.map((each) => into(each.pence / 100, each.currency ?? currency)));
  const invested = investedIn(account);
  const isCostKnown = !account.holdings.some(({ isCostGuessed }) => isCostGuessed);
  return {
    id: idOf(told),
    label: told.name || `${told.institution_name} account`,
    currency,
    ...account,
    activities,
    // Where all that has happened adds up to what is there, nothing is missing.
    isHistoryComplete: isCostKnown && Math.abs(explained - invested) <= Math.abs(invested) * LARGEST_DOUBT,
  };
}

/** Null for what stands in the account's cash, or is worth nobody knows what. */
function readHolding(position: ToldPosition, own: string, rate: Rate, londonUnit: number): Holding | null {
  const { instrument, cost_basis: paid = null } = position;
  const quote = readCurrency(position.currency ?? instrument.currency ?? own);
  if (position.cash_equivalent || contracts.includes(instrument.kind) || !quote) return null;
  const isLondon = quote.code === 'GBP' && quote.unit === 1 && instrument.exchange === 'XLON';
  const size = quote.unit * (isLondon ? londonUnit : 1) * Number(instrument.multiplier ?? 1);
  const quantity = Number(position.units ?? 0);
  const price = Number(position.price ?? paid ?? 0) * size;
  // Shares that came from elsewhere without a price cost what they are worth until the user knows better.
  const cost = paid === null ? price : Number(paid) * size;
  return {
    instrumentId: instrument.id,
    ticker: instrument.raw_symbol ?? instrument.symbol.replaceAll(/ +/g, ' '),
    exchange: instrument.exchange ?? '',
    mic: instrument.exchange ?? '',
    type: instrument.kind === 'stock' ? 'equity' : instrument.kind,
    quantity,
    ...showPrice(price, quote.code, own, rate),
    costPence: toPence(quantity * cost * rate(quote.code, own)),
    isCostGuessed: Number(paid === null),
  };
}

/** What is listed in several parts is held once. */
function joinHoldings(parts: readonly Holding[]): Holding[] {
  const joined = new Map<string, Holding>();
  for (const part of parts) {
    const known = joined.get(part.instrumentId);
    const { quantity, costPence, isCostGuessed } = known ?? { quantity: 0, costPence: 0, isCostGuessed: 0 };
    joined.set(part.instrumentId, {
      ...part,
      quantity: part.quantity + quantity,
      costPence: part.costPence + costPence,
      isCostGuessed: Number(part.isCostGuessed || isCostGuessed),
    });
  }
  return [...joined.values()];
}

/** In a currency whose sign the page has for a market. */
function showPrice(
  price: number,
  quoted: string,
  own: string,
  rate: Rate,
): Pick<Holding, 'market' | 'currency' | 'price' | 'exchangeRate'> {
  const shown = quoted in markets ? quoted : 'EUR';
  const shownPrice = price * rate(quoted, shown);
  // The page takes what costs more in London for pence, as it mostly is there.
  const isInPence = shown === 'GBP' && shownPrice > 1000;
  const currency = isInPence ? 'GBX' : shown;
  return { market: markets[shown], currency, price: isInPence ? shownPrice * 100 : shownPrice, exchangeRate: rate(currency, own) };
}
