import { currencyOfRegion } from '#domain/currencies';
import { readConfig } from '#server/config/config';
import type { Store } from '#server/core/database';
import { exchangeRate } from './exchangeRates';
import { investedIn, forgetGains, readAccounts, replaceHoldings, type BrokerageAccount } from './portfolio';

export function currencyOf(store: Store, userId: number): string {
  const { region } = readConfig(store, userId);
  return currencyOfRegion(region).CODE;
}

/** The account with its amounts in another currency; prices stay as the exchange tells them. */
export function convertAccount<Account extends Omit<BrokerageAccount, 'appliedPence'>>(
  store: Store,
  account: Account,
  currency: string,
): Account {
  const rate = exchangeRate(store, account.currency, currency);
  return {
    ...account,
    currency,
    cashPence: Math.round(account.cashPence * rate),
    holdings: account.holdings.map((holding) => ({
      ...holding,
      exchangeRate: exchangeRate(store, holding.currency, currency),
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
    const { id, cashPence, holdings } = convertAccount(store, account, currency);
    const rate = exchangeRate(store, account.currency, currency);
    // To the penny where nobody has corrected what the brokerage says.
    const isAsReported = account.appliedPence === investedIn(account);
    const applied = isAsReported ? investedIn({ cashPence, holdings }) : account.appliedPence && Math.round(account.appliedPence * rate);
    changeAccount.run(currency, cashPence, applied, rate, id);
    replaceHoldings(store, id, holdings);
  }
  if (foreign.length > 0) forgetGains(store, userId);
  return foreign.length > 0;
}
