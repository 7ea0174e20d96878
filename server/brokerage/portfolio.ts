import type { Day } from '#domain/dates';
import { fromPence, sumOf, type Pence } from '#domain/money';
import type { Portfolio, PortfolioHolding } from '#domain/portfolio';
import type { Store } from '#server/core/database';

export interface BrokerageAccount {
  id: string;
  label: string;
  currency: string;
  cashPence: Pence;
  /** What the user confirmed as paid in; null until then. */
  appliedPence: Pence | null;
  holdings: Holding[];
}

export interface Holding {
  instrumentId: string;
  ticker: string;
  exchange: string;
  mic: string;
  market: 'UK' | 'US' | 'EU';
  currency: string;
  type: string;
  quantity: number;
  price: number;
  /** Units of the user's currency for one of the instrument's. */
  exchangeRate: number;
  costPence: Pence;
  /** Nobody tells what it has cost: until the user does, it is what it was worth at first sight. */
  isCostGuessed?: number;
}

export function readAccounts(store: Store, userId: number): BrokerageAccount[] {
  const accounts = store
    .prepare(
      `SELECT id, label, currency, cash_pence AS cashPence, applied_pence AS appliedPence
       FROM brokerage_accounts WHERE user_id = ? ORDER BY rowid`,
    )
    .all(userId) as Omit<BrokerageAccount, 'holdings'>[];
  const holdings = store.prepare(
    `SELECT instrument_id AS instrumentId, ticker, exchange, mic, market, currency, type, quantity, price,
            exchange_rate AS exchangeRate, cost_pence AS costPence, is_cost_guessed AS isCostGuessed
     FROM holdings WHERE account_id = ? ORDER BY rowid`,
  );
  return accounts.map((account) => ({ ...account, holdings: holdings.all(account.id) as Holding[] }));
}

export function addAccount(store: Store, userId: number, account: BrokerageAccount): void {
  store
    .prepare('INSERT INTO brokerage_accounts (id, user_id, label, currency, cash_pence, applied_pence) VALUES (?, ?, ?, ?, ?, ?)')
    .run(account.id, userId, account.label, account.currency, account.cashPence, account.appliedPence);
  replaceHoldings(store, account.id, account.holdings);
}

/** With what it holds now. */
export function replaceAccount(store: Store, { id, label, currency, cashPence, holdings }: Omit<BrokerageAccount, 'appliedPence'>): void {
  store.prepare('UPDATE brokerage_accounts SET label = ?, currency = ?, cash_pence = ? WHERE id = ?').run(label, currency, cashPence, id);
  replaceHoldings(store, id, holdings);
}

export function replaceHoldings(store: Store, accountId: string, holdings: readonly Holding[]): void {
  store.prepare('DELETE FROM holdings WHERE account_id = ?').run(accountId);
  const addHolding = store.prepare(
    `INSERT INTO holdings (account_id, instrument_id, ticker, exchange, mic, market, currency, type, quantity, price, exchange_rate, cost_pence,
                           is_cost_guessed)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  );
  for (const { instrumentId, ticker, exchange, mic, market, currency, type, quantity, price, ...said } of holdings) {
    const { exchangeRate, costPence, isCostGuessed = 0 } = said;
    const values = [instrumentId, ticker, exchange, mic, market, currency, type, quantity, price, exchangeRate, costPence, isCostGuessed];
    addHolding.run(accountId, ...values);
  }
}

/** What was paid into them is back in the main account, and the rows about what they earned are the user's own from now on. */
export function removeAccounts(store: Store, userId: number, ids: readonly string[]): void {
  if (ids.length === 0) return;
  const list = JSON.stringify(ids);
  store
    .prepare(
      `UPDATE ledger_entries SET brokerage = NULL
       WHERE id IN (SELECT entry_id FROM brokerage_activities WHERE account_id IN (SELECT value FROM json_each(?)))`,
    )
    .run(list);
  store.prepare('DELETE FROM brokerage_accounts WHERE id IN (SELECT value FROM json_each(?))').run(list);
  forgetGains(store, userId);
}

/** What the holdings cost, and the cash beside them. */
export function investedIn(account: Pick<BrokerageAccount, 'cashPence' | 'holdings'>): Pence {
  return account.holdings.reduce((sum, { costPence }) => sum + costPence, account.cashPence);
}

/** What all accounts are worth, and how much of it was paid in from the main account. */
export interface PortfolioWorth {
  value: Pence;
  applied: Pence;
  confirmationRequired: boolean;
}

export function portfolioWorth(accounts: readonly BrokerageAccount[]): PortfolioWorth {
  return {
    value: sumOf(accounts.map((account) => account.cashPence + sumOf(account.holdings.map(valueOf)))),
    applied: sumOf(accounts.map((account) => account.appliedPence ?? 0)),
    confirmationRequired: accounts.some((account) => account.appliedPence === null),
  };
}

/** The gain as it stood on that day, or null when none was noted by then. */
export function gainOn(store: Store, userId: number, day: Day): Pence | null {
  const row = store
    .prepare('SELECT gain_pence AS gain FROM portfolio_days WHERE user_id = ? AND day <= ? ORDER BY day DESC LIMIT 1')
    .get(userId, day) as { gain: Pence } | undefined;
  return row?.gain ?? null;
}

export function noteGain(store: Store, userId: number, day: Day, gain: Pence): void {
  store
    .prepare(
      `INSERT OR REPLACE INTO portfolio_days (user_id, day, gain_pence, untold_pence)
       SELECT @userId, @day, @gain, ifnull(sum(untold_pence), 0) FROM brokerage_accounts WHERE user_id = @userId`,
    )
    .run({ userId, day, gain });
}

/** Money that a brokerage tells of late has looked like a gain, but only since its figures had it. */
export function explainGains(store: Store, userId: number, by: Pence, from: Day): void {
  store
    .prepare(
      `UPDATE portfolio_days SET gain_pence = gain_pence - @by, untold_pence = untold_pence - @by
       WHERE user_id = @userId AND day >= @from AND abs(untold_pence - @by) < abs(untold_pence)`,
    )
    .run({ userId, by, from });
}

/** For an amount that was corrected: it was always the right one, or from a day on. */
export function moveGains(store: Store, userId: number, by: Pence, from: Day = 0): void {
  store.prepare('UPDATE portfolio_days SET gain_pence = gain_pence + ? WHERE user_id = ? AND day >= ?').run(by, userId, from);
}

/** Gains compare like with like: with other accounts they start anew. */
export function forgetGains(store: Store, userId: number): void {
  store.prepare('DELETE FROM portfolio_days WHERE user_id = ?').run(userId);
}

/** The portfolio as the page reads it; null without an account. */
export function describePortfolio(accounts: readonly BrokerageAccount[], currencyCode: string): Portfolio | null {
  if (accounts.length === 0) return null;
  const holdings = accounts.flatMap((account) => account.holdings);
  const [value, cost] = [sumOf(holdings.map(valueOf)), sumOf(holdings.map((holding) => holding.costPence))];
  return {
    account: {
      currencyCode,
      investments: {
        currentValue: fromPence(value),
        totalCost: fromPence(cost),
        unrealizedProfitLoss: fromPence(value - cost),
        costBasisUnavailable: false,
        costBasisEstimated: holdings.some(({ isCostGuessed }) => isCostGuessed),
      },
      cash: { availableToTrade: fromPence(sumOf(accounts.map((account) => account.cashPence))) },
      accounting: { capitalConfirmationRequired: portfolioWorth(accounts).confirmationRequired },
    },
    asset_holdings: holdings.map((holding) => describeHolding(holding, currencyCode)),
  };
}

function describeHolding(holding: Holding, currencyCode: string): PortfolioHolding {
  const profit = fromPence(valueOf(holding) - holding.costPence);
  const { instrumentId, ticker, exchange, mic, currency, type, market, price, quantity } = holding;
  return {
    instrument: { id: instrumentId, ticker, exchange, mic, currency, type },
    market,
    currentPrice: price,
    quantity,
    ppl: profit,
    walletImpact: {
      currency: currencyCode,
      currentValue: fromPence(valueOf(holding)),
      unrealizedProfitLoss: profit,
      costBasisUnavailable: Boolean(holding.isCostGuessed),
    },
  };
}

function valueOf(holding: Holding): Pence {
  return Math.round(holding.quantity * holding.price * holding.exchangeRate * 100);
}
