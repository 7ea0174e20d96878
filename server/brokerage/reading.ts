import { randomUUID } from 'node:crypto';
import { dayOf, type Day } from '#domain/dates';
import type { Pence } from '#domain/money';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { keepActivities, keepHistory } from './activities';
import type { GrantedAccount } from './aggregator';
import { convertAccount, currencyOf, exchangeRate } from './exchange';
import {
  investedIn,
  addAccount,
  forgetGains,
  noteGain,
  portfolioWorth,
  readAccounts,
  replaceHoldings,
  type BrokerageAccount,
} from './portfolio';

interface KnownAccount {
  id: string;
  applied: Pence | null;
  reported: Pence | null;
  settledOn: Day;
  explained: Pence | null;
}

/**
 * Takes over what a brokerage's accounts hold now. Answers whether anything but prices has changed.
 * Belongs into a transaction that raises `portfolio`.
 */
export function takeOverAccounts(
  context: ServerContext,
  link: { id: string; userId: number },
  granted: readonly GrantedAccount[],
  listed?: readonly string[],
): boolean {
  const { store, now } = context;
  const { userId } = link;
  // An account from before ids were kept is known by its name.
  const find = store.prepare(
    `SELECT id, applied_pence AS applied, reported_pence AS reported, settled_on AS settledOn, explained_pence AS explained
     FROM brokerage_accounts
     WHERE link_id = ? AND (source_id = ? OR (source_id IS NULL AND label = ?))`,
  );
  const update = store.prepare(
    `UPDATE brokerage_accounts SET link_id = @linkId, source_id = @sourceId, label = @label, currency = @currency, cash_pence = @cash,
                                   reported_pence = @reported, explained_pence = @explained, applied_pence = @applied WHERE id = @id`,
  );
  // A joint account is seen through the logins of both its holders, and counts once.
  const elsewhere = store.prepare('SELECT 1 FROM brokerage_accounts WHERE user_id = ? AND source_id = ? AND link_id <> ?');
  const before = readAccounts(store, userId);
  let isNews = listed !== undefined && dropClosed(store, link.id, listed);
  if (isNews) forgetGains(store, userId);
  for (const told of granted) {
    if (elsewhere.get(userId, told.id, link.id)) continue;
    const account = keepCosts(
      told,
      before.find(({ id }) => id === (find.get(link.id, told.id, told.label) as KnownAccount | undefined)?.id),
    );
    const { currency, holdings, cashPence, label } = convertAccount(account, currencyOf(store, userId));
    const reported = investedIn(account);
    const known = find.get(link.id, account.id, label) as KnownAccount | undefined;
    const id = known?.id ?? randomUUID();
    const named = { userId, accountId: id, currency: account.currency };
    let applied = known?.applied ?? null;
    let explained = known?.explained ?? reported;
    if (known) {
      const change = known.reported === null || account.isLate ? null : reported - known.reported;
      const news = keepActivities(store, named, account.activities, {
        change,
        isConfirmed: applied !== null,
        today: dayOf(now()),
        ...(account.isLate ? { settledOn: known.settledOn, grown: reported - explained } : {}),
      });
      explained += news.explained;
      // What was paid in left the main account, and what was paid out is back in it.
      if (applied !== null) applied += Math.round(news.transferred * exchangeRate(account.currency, currency));
      isNews ||= news.isNew;
      replaceHoldings(store, id, holdings);
    } else {
      applied = account.isHistoryComplete ? investedIn({ cashPence, holdings }) : null;
      addAccount(store, userId, { id, label, currency, cashPence, appliedPence: applied, holdings });
      store.prepare('UPDATE brokerage_accounts SET settled_on = ? WHERE id = ?').run(dayOf(now()), id);
      keepHistory(store, named, account.activities);
      if (applied !== null) forgetGains(store, userId);
      isNews = true;
    }
    update.run({ id, linkId: link.id, sourceId: account.id, label, currency, cash: cashPence, reported, explained, applied });
  }
  const { value, applied, confirmationRequired } = portfolioWorth(readAccounts(store, userId));
  if (!confirmationRequired) noteGain(store, userId, dayOf(now()), value - applied);
  return isNews;
}

/** What nobody tells the cost of keeps the one it had. */
function keepCosts(told: GrantedAccount, before: BrokerageAccount | undefined): GrantedAccount {
  if (!before) return told;
  const rate = exchangeRate(before.currency, told.currency);
  const holdings = told.holdings.map((holding) => {
    const known = holding.isCostGuessed ? before.holdings.find(({ instrumentId }) => instrumentId === holding.instrumentId) : null;
    if (!known?.quantity) return holding;
    const costPence = Math.round(((known.costPence * holding.quantity) / known.quantity) * rate);
    return { ...holding, costPence, isCostGuessed: known.isCostGuessed };
  });
  return { ...told, holdings };
}

/** What the brokerage no longer lists goes, and what was paid in is back in the main account. */
function dropClosed(store: Store, linkId: string, listed: readonly string[]): boolean {
  const { changes } = store
    .prepare('DELETE FROM brokerage_accounts WHERE link_id = ? AND source_id NOT IN (SELECT value FROM json_each(?))')
    .run(linkId, JSON.stringify(listed));
  return changes > 0;
}
