import { randomUUID } from 'node:crypto';
import { dayOf, type Day } from '#domain/dates';
import type { Pence } from '#domain/money';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { convertAccount, currencyOf } from './accountCurrency';
import { keepActivities, keepHistory } from './activities';
import type { GrantedAccount, GrantedPortal } from './aggregator';
import { exchangeRate } from './exchangeRates';
import {
  addAccount,
  forgetGains,
  investedIn,
  moveGains,
  noteGain,
  portfolioWorth,
  readAccounts,
  removeAccounts,
  replaceHoldings,
  type BrokerageAccount,
} from './portfolio';

interface Link {
  id: string;
  userId: number;
}

interface KnownAccount {
  id: string;
  applied: Pence | null;
  settledOn: Day;
  explained: Pence | null;
}

/**
 * Takes over what a brokerage's accounts hold now. Answers whether anything but prices has changed.
 * Belongs into a transaction that raises `portfolio`.
 */
export function takeOverAccounts(context: ServerContext, link: Link, { accounts, listed }: GrantedPortal): boolean {
  const { store, now } = context;
  const closed = store
    .prepare('SELECT id FROM brokerage_accounts WHERE link_id = ? AND source_id NOT IN (SELECT value FROM json_each(?))')
    .pluck()
    .all(link.id, JSON.stringify(listed)) as string[];
  removeAccounts(store, link.userId, closed);
  // A joint account is seen through the logins of both its holders, and counts once.
  const elsewhere = store.prepare('SELECT 1 FROM brokerage_accounts WHERE user_id = ? AND source_id = ? AND link_id <> ?');
  const news = accounts.filter(({ id }) => !elsewhere.get(link.userId, id, link.id)).map((told) => takeOver(context, link, told));
  const { value, applied, confirmationRequired } = portfolioWorth(readAccounts(store, link.userId));
  if (!confirmationRequired) noteGain(store, link.userId, dayOf(now()), value - applied);
  return closed.length > 0 || news.includes(true);
}

function takeOver({ store, now }: ServerContext, { id: linkId, userId }: Link, told: GrantedAccount): boolean {
  // An account from before ids were kept is known by its name.
  const known = store
    .prepare(
      `SELECT id, applied_pence AS applied, settled_on AS settledOn, explained_pence AS explained FROM brokerage_accounts
       WHERE link_id = ? AND (source_id = ? OR (source_id IS NULL AND label = ?))`,
    )
    .get(linkId, told.id, told.label) as KnownAccount | undefined;
  const before = readAccounts(store, userId).find(({ id }) => id === known?.id);
  const account = convertAccount(store, before ? keepCosts(store, told, before) : told, currencyOf(store, userId));
  const { label, currency, cashPence, holdings } = account;
  // What nobody tells the cost of says nothing about money that came or went.
  const reported = investedIn({ cashPence: told.cashPence, holdings: told.holdings.filter(({ isCostGuessed }) => !isCostGuessed) });
  const today = dayOf(now());
  const named = { userId, accountId: known?.id ?? randomUUID(), currency: told.currency };
  let applied = known ? known.applied : told.isHistoryComplete ? investedIn(account) : null;
  let explained = known?.explained ?? reported;
  let isNews = !known;
  if (known) {
    const settlement = { settledOn: known.settledOn, isConfirmed: applied !== null, grown: reported - explained };
    const { moved, ...news } = keepActivities(store, named, told.activities, settlement, today);
    for (const { day, pence } of moved) {
      const own = Math.round(pence * exchangeRate(store, told.currency, currency));
      applied = (applied ?? 0) + own;
      // What is told of late has looked like a gain until now.
      moveGains(store, userId, -own, day);
    }
    explained += news.explained;
    ({ isNew: isNews } = news);
    replaceHoldings(store, known.id, holdings);
  } else {
    addAccount(store, userId, { ...account, id: named.accountId, appliedPence: applied });
    store
      .prepare('UPDATE brokerage_accounts SET settled_on = ?, is_verified = ? WHERE id = ?')
      .run(today, Number(told.isHistoryComplete), named.accountId);
    keepHistory(store, named, told.activities);
    forgetGains(store, userId);
  }
  store
    .prepare(
      `UPDATE brokerage_accounts SET link_id = @linkId, source_id = @sourceId, label = @label, currency = @currency, cash_pence = @cashPence,
                                     reported_pence = @reported, explained_pence = @explained, applied_pence = @applied
       WHERE id = @id`,
    )
    .run({ id: named.accountId, linkId, sourceId: told.id, label, currency, cashPence, reported, explained, applied });
  return isNews;
}

/** What nobody tells the cost of keeps the one it had. */
function keepCosts(store: Store, told: GrantedAccount, before: BrokerageAccount): GrantedAccount {
  const rate = exchangeRate(store, before.currency, told.currency);
  const holdings = told.holdings.map((holding) => {
    const known = holding.isCostGuessed ? before.holdings.find(({ instrumentId }) => instrumentId === holding.instrumentId) : null;
    if (!known?.quantity) return holding;
    const costPence = Math.round(((known.costPence * holding.quantity) / known.quantity) * rate);
    return { ...holding, costPence, isCostGuessed: known.isCostGuessed };
  });
  return { ...told, holdings };
}
