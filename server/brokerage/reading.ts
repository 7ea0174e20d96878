import { randomUUID } from 'node:crypto';
import { dayOf, type Day } from '#domain/dates';
import { sumOf, type Pence } from '#domain/money';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { readOpeningDay } from '#server/ledger/opening';
import { convertAccount, currencyOf } from './accountCurrency';
import { keepActivities, keepHistory } from './activities';
import type { GrantedAccount, GrantedPortal } from './aggregator';
import { exchangeRate, firstRate } from './exchangeRates';
import {
  addAccount,
  explainGains,
  forgetGains,
  investedIn,
  noteGain,
  portfolioWorth,
  readAccounts,
  removeAccounts,
  replaceAccount,
  type BrokerageAccount,
} from './portfolio';

interface Link {
  id: string;
  userId: number;
}

interface KnownAccount {
  id: string;
  /** What was paid in; null until that is confirmed. */
  applied: Pence | null;
  settledOn: Day;
  explained: Pence | null;
}

/** Takes out the accounts that the brokerage has closed, and answers what they were called. */
export function removeClosed(store: Store, link: Link, { listed }: GrantedPortal): string[] {
  const closed = store
    .prepare('SELECT id, label FROM brokerage_accounts WHERE link_id = ? AND source_id NOT IN (SELECT value FROM json_each(?))')
    .all(link.id, JSON.stringify(listed)) as { id: string; label: string }[];
  const ids = closed.map(({ id }) => id);
  removeAccounts(store, link.userId, ids);
  return closed.map(({ label }) => label);
}

/**
 * Takes over what a brokerage's accounts hold now. Answers whether anything but prices has changed.
 * Belongs into a transaction that raises `portfolio`.
 */
export function takeOverAccounts(context: ServerContext, link: Link, { accounts }: GrantedPortal): boolean {
  const { store, now } = context;
  // A joint account is seen through the logins of both its holders, and counts once.
  const elsewhere = store.prepare('SELECT 1 FROM brokerage_accounts WHERE user_id = ? AND source_id = ? AND link_id <> ?');
  const news = accounts.filter(({ id }) => !elsewhere.get(link.userId, id, link.id)).map((told) => takeOver(context, link, told));
  const { value, applied, confirmationRequired } = portfolioWorth(readAccounts(store, link.userId));
  if (!confirmationRequired) noteGain(store, link.userId, dayOf(now()), value - applied);
  return news.includes(true);
}

function takeOver({ store, now }: ServerContext, link: Link, told: GrantedAccount): boolean {
  const today = dayOf(now());
  // An account from before ids were kept is known by its name.
  const known = store
    .prepare(
      `SELECT id, applied_pence AS applied, settled_on AS settledOn, explained_pence AS explained FROM brokerage_accounts
       WHERE link_id = ? AND (source_id = ? OR (source_id IS NULL AND label = ?))`,
    )
    .get(link.id, told.id, told.label) as KnownAccount | undefined;
  const reported = reportedIn(told);
  const { id, isNews, ...paidIn } = known ? follow(store, link, known, told, reported, today) : begin(store, link, told, reported, today);
  store
    .prepare(
      `UPDATE brokerage_accounts SET link_id = @linkId, source_id = @sourceId, reported_pence = @reported, explained_pence = @explained,
                                     applied_pence = @applied, read_on = @today
       WHERE id = @id`,
    )
    .run({ id, linkId: link.id, sourceId: told.id, reported, today, ...paidIn });
  return isNews;
}

/**
 * What is invested, to tell by how much money has come or gone since. What nobody tells the cost of says nothing about
 * that, and nor do exchange rates.
 */
function reportedIn({ cashPence, currency, holdings }: GrantedAccount): Pence {
  const known = holdings.filter(({ isCostGuessed }) => !isCostGuessed);
  const costs = known.map((each) => Math.round((each.costPence * firstRate(each.currency, currency)) / each.exchangeRate));
  return cashPence + sumOf(costs);
}

interface Taken {
  id: string;
  applied: Pence | null;
  explained: Pence;
  isNews: boolean;
}

function begin(store: Store, { userId }: Link, told: GrantedAccount, reported: Pence, today: Day): Taken {
  const id = randomUUID();
  const account = convertAccount(store, told, currencyOf(store, userId));
  const applied = told.isHistoryComplete ? investedIn(account) : null;
  addAccount(store, userId, { ...account, id, appliedPence: applied });
  store
    .prepare('UPDATE brokerage_accounts SET settled_on = ?, is_verified = ?, opening_day = ? WHERE id = ?')
    .run(today, Number(told.isHistoryComplete), readOpeningDay(store, userId), id);
  keepHistory(store, { userId, accountId: id, currency: told.currency }, told.activities);
  forgetGains(store, userId);
  return { id, applied, explained: reported, isNews: true };
}

function follow(store: Store, { userId }: Link, known: KnownAccount, told: GrantedAccount, reported: Pence, today: Day): Taken {
  const { id, settledOn } = known;
  const explained = known.explained ?? reported;
  const before = readAccounts(store, userId).find((each) => each.id === id)!;
  const account = convertAccount(store, keepCosts(store, told, before), currencyOf(store, userId));
  replaceAccount(store, { ...account, id });
  const settlement = { settledOn, isConfirmed: known.applied !== null, grown: reported - explained };
  const news = keepActivities(store, { userId, accountId: id, currency: told.currency }, told.activities, settlement, today);
  const rate = exchangeRate(store, told.currency, account.currency);
  const moved = news.moved.map(({ day, pence }) => ({ day, pence: Math.round(pence * rate) }));
  for (const { day, pence } of moved) explainGains(store, userId, pence, day);
  const untold = Math.round((settlement.grown - news.explained) * rate);
  store.prepare('UPDATE brokerage_accounts SET untold_pence = ? WHERE id = ?').run(untold, id);
  // Nobody tells what shares have cost that move: no earlier amount holds.
  if (news.haveSharesMoved) store.prepare('UPDATE brokerage_accounts SET earlier_pence = NULL WHERE id = ?').run(id);
  const applied = known.applied === null || news.haveSharesMoved ? null : known.applied + sumOf(moved.map(({ pence }) => pence));
  return { id, applied, explained: explained + news.explained, isNews: news.isNew };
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
