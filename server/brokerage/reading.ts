import { randomUUID } from 'node:crypto';
import { dayOf } from '#domain/dates';
import type { Pence } from '#domain/money';
import type { ServerContext } from '#server/core/context';
import { keepActivities, keepHistory } from './activities';
import type { GrantedAccount } from './aggregator';
import { convertAccount, currencyOf, exchangeRate } from './exchange';
import { investedIn, addAccount, forgetGains, noteGain, portfolioWorth, readAccounts, replaceHoldings } from './portfolio';

interface KnownAccount {
  id: string;
  applied: Pence | null;
  reported: Pence | null;
}

/**
 * Takes over what a brokerage's accounts hold now. Answers whether anything but prices has changed.
 * Belongs into a transaction that raises `portfolio`.
 */
export function takeOverAccounts(
  context: ServerContext,
  link: { id: string; userId: number },
  granted: readonly GrantedAccount[],
): boolean {
  const { store, now } = context;
  const { userId } = link;
  // An account from before ids were kept is known by its name.
  const find = store.prepare(
    `SELECT id, applied_pence AS applied, reported_pence AS reported FROM brokerage_accounts
     WHERE link_id = ? AND (source_id = ? OR (source_id IS NULL AND label = ?))`,
  );
  const update = store.prepare(
    `UPDATE brokerage_accounts SET link_id = @linkId, source_id = @sourceId, label = @label, currency = @currency, cash_pence = @cash,
                                   reported_pence = @reported, applied_pence = @applied WHERE id = @id`,
  );
  let isNews = false;
  for (const account of granted) {
    const { currency, holdings, cashPence, label } = convertAccount(account, currencyOf(store, userId));
    const reported = investedIn(account);
    const known = find.get(link.id, account.id, label) as KnownAccount | undefined;
    const id = known?.id ?? randomUUID();
    const named = { userId, accountId: id, currency: account.currency };
    let applied = known?.applied ?? null;
    if (known) {
      const change = known.reported === null ? null : reported - known.reported;
      const { transferred, isNew } = keepActivities(store, named, account.activities, {
        change,
        isConfirmed: applied !== null,
        today: dayOf(now()),
      });
      // What was paid in left the main account, and what was paid out is back in it.
      if (applied !== null) applied += Math.round(transferred * exchangeRate(account.currency, currency));
      isNews ||= isNew;
      replaceHoldings(store, id, holdings);
    } else {
      applied = account.isHistoryComplete ? investedIn({ cashPence, holdings }) : null;
      addAccount(store, userId, { id, label, currency, cashPence, appliedPence: applied, holdings });
      keepHistory(store, named, account.activities);
      if (applied !== null) forgetGains(store, userId);
      isNews = true;
    }
    update.run({ id, linkId: link.id, sourceId: account.id, label, currency, cash: cashPence, reported, applied });
  }
  const { value, applied, confirmationRequired } = portfolioWorth(readAccounts(store, userId));
  if (!confirmationRequired) noteGain(store, userId, dayOf(now()), value - applied);
  return isNews;
}
