import { createHash } from 'node:crypto';
import type { CapitalAccount, HeldAtOpening } from '#domain/brokerages';
import type { Day } from '#domain/dates';
import { groupBy } from '#domain/groupBy';
import { fromPence, sumOf, toPence, type Pence } from '#domain/money';
import { recordActivity } from '#server/activity/activityLog';
import { isPracticeBank } from '#server/banks/sandbox/sandbox';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { hasDeposited, savedAtOpening } from '#server/ledger/reserve';
import { settleWaiting, worthIn, worthSince } from './activities';
import {
  forgetGains,
  investedIn,
  moveGains,
  portfolioWorth,
  readAccounts,
  replaceHoldings,
  type BrokerageAccount,
  type Holding,
} from './portfolio';
import { practice } from './sandbox/sandbox';

interface Origin {
  link: string | null;
  /** What was confirmed before access was lost. */
  earlier: Pence | null;
  isVerified: number;
  /** What the holdings cost and the cash beside them, as the brokerage counts them. */
  reported: Pence | null;
  brokerage: string;
  slug: string | null;
  openingDay: Day | null;
}

function originOf(store: Store, accountId: string): Origin {
  const find = store.prepare(
    `SELECT link_id AS link, earlier_pence AS earlier, is_verified AS isVerified, reported_pence AS reported,
            name AS brokerage, slug, opening_day AS openingDay
     FROM brokerage_accounts LEFT JOIN brokerage_links ON brokerage_links.id = link_id WHERE brokerage_accounts.id = ?`,
  );
  return find.get(accountId) as Origin;
}

/** What was paid into each account, for the user to confirm. */
export function capitalAccounts(store: Store, userId: number): CapitalAccount[] {
  const hasOpen = store.prepare("SELECT 1 FROM brokerage_activities WHERE account_id = ? AND state = 'open' LIMIT 1");
  return readAccounts(store, userId).map((account) => {
    const { id, label, currency, appliedPence: applied } = account;
    const origin = originOf(store, id);
    const { link, earlier, isVerified } = origin;
    const invested = investedIn(account);
    // What waits for its review is in the account already, and counts as paid in only then.
    const stated = applied === null ? null : applied + worthIn(store, id, 'open', currency);
    const isRestored = applied === null && earlier !== null;
    return {
      accountId: id,
      connectionId: link ?? '',
      label,
      currency,
      fingerprint: fingerprintOf(account, origin),
      ready: true,
      confirmationRequired: applied === null,
      // Before the amount is confirmed nothing can be reviewed.
      reviewRequired: applied !== null && hasOpen.get(id) !== undefined,
      method: 'invested-cash',
      reconnectionRequired: isRestored,
      source: isRestored ? 'previous-confirmation' : applied === null || isVerified ? 'history' : 'user',
      amount: fromPence(stated ?? earlier ?? invested).toFixed(2),
      appliedAmount: fromPence(applied ?? 0).toFixed(2),
      reportedValue: { amount: fromPence(portfolioWorth([account]).value).toFixed(2), currency },
    };
  });
}

interface LinkedLater extends Omit<HeldAtOpening, 'amount'> {
  pence: Pence;
  accountId?: string;
}

/**
 * Each account that was linked after the opening balance was counted, with what it held by then, the newest last. Not those for practice:
 * their money is made up, and would stay in the opening balance for good.
 */
function linkedLater(store: Store, userId: number): LinkedLater[] {
  const invested = readAccounts(store, userId).flatMap(({ id, currency, appliedPence }) => {
    const { brokerage: place, slug, openingDay } = originOf(store, id);
    if (appliedPence === null || openingDay === null || slug === practice.slug) return [];
    return { accountId: id, place, pence: appliedPence - worthSince(store, id, openingDay, currency) };
  });
  return [...invested, ...savedAtOpening(store, userId).filter(({ institutionId }) => !isPracticeBank(institutionId))];
}

const totalOf = (accounts: readonly LinkedLater[]) => sumOf(accounts.map(({ pence }) => pence));

/** What the opening balance may lack, for each place. Nothing as long as an amount waits to be confirmed. */
export function heldAtOpening(store: Store, userId: number): HeldAtOpening[] {
  if (readAccounts(store, userId).some(({ appliedPence }) => appliedPence === null)) return [];
  return [...groupBy(linkedLater(store, userId), ({ place }) => place)]
    .map(([place, accounts]) => ({ place, amount: fromPence(totalOf(accounts)), reserveId: accounts.at(-1)!.reserveId }))
    .filter(({ amount }) => amount > 0);
}

/**
 * The user has changed the opening balance: by just what was at a brokerage or in savings, or as they saw fit. That isn't offered again.
 * Answers whether it was such a sum.
 */
export function settleAtOpening(store: Store, userId: number, added: Pence): boolean {
  const later = linkedLater(store, userId);
  const repaired = [...groupBy(later, ({ place }) => place).values()].find((accounts) => totalOf(accounts) === added);
  if (!repaired && hasDeposited(store, userId, added)) return true;
  for (const { accountId, reserveId } of repaired ?? later)
    store.prepare(accountId ? SETTLE_INVESTED : SETTLE_SAVED).run(accountId ?? reserveId);
  return repaired !== undefined;
}

const SETTLE_INVESTED = 'UPDATE brokerage_accounts SET opening_day = NULL WHERE id = ?';
const SETTLE_SAVED = 'UPDATE bank_accounts SET reserve_id = NULL WHERE reserve_id = ?';

/** The confirmed amount leaves the main account. */
export function confirmCapital(context: ServerContext, userId: number, body: Record<string, unknown>): void {
  const { store } = context;
  const account = readAccounts(store, userId).find(({ id }) => id === body.accountId);
  if (!account) throw new Refusal('This brokerage account no longer exists.');
  const origin = originOf(store, account.id);
  if (body.fingerprint !== fingerprintOf(account, origin) || body.currency !== account.currency)
    throw new Refusal('The figures of this account have changed. Check the amount again.');
  const text = textOf(body.amount);
  if (!/^-?(0|[1-9]\d{0,12})(\.\d{1,3})?$/.test(text)) throw new Refusal('Enter the amount as a number with up to two decimals.');
  const confirmed = toPence(Number(text));
  const open = worthIn(store, account.id, 'open', account.currency);
  const waiting = settleWaiting(store, account.id, account.currency);
  const before = account.appliedPence;
  // An amount from before knows nothing of what has moved since, or is told of later.
  const isKnown = confirmed === (before === null ? origin.earlier : before + open);
  const amount = isKnown && before === null ? confirmed + waiting : confirmed - open;
  store.prepare('UPDATE brokerage_accounts SET applied_pence = ?, earlier_pence = NULL WHERE id = ?').run(amount, account.id);
  if (before !== null) moveGains(store, userId, before - amount);
  // An account that is back as it was has gained as before.
  else if (!isKnown) forgetGains(store, userId);
  if (!isKnown) {
    // It was given for the figures on show, which may be days old.
    store
      .prepare('UPDATE brokerage_accounts SET is_verified = 0, settled_on = read_on, explained_pence = reported_pence WHERE id = ?')
      .run(account.id);
    settleCosts(store, account, confirmed);
  }
  recordActivity(context, userId, {
    title: `Edited brokerage capital: ${account.label}`,
    summary: 'Brokerage',
    amount,
    entityType: 'brokerage_capital',
    operation: 'updated',
    metadata: { before: { amount: fromPence(before ?? 0) }, after: { amount: fromPence(amount) } },
  });
}

/** The confirmed amount also tells what those shares have cost whose price nobody knew. */
function settleCosts(store: Store, account: BrokerageAccount, confirmed: Pence): void {
  const guessed = investedIn({ cashPence: 0, holdings: account.holdings.filter(({ isCostGuessed }) => isCostGuessed) });
  if (guessed === 0) return;
  const share = 1 + (confirmed - investedIn(account)) / guessed;
  const settle = (holding: Holding) => ({ ...holding, costPence: Math.round(holding.costPence * share), isCostGuessed: 0 });
  replaceHoldings(
    store,
    account.id,
    account.holdings.map((holding) => (holding.isCostGuessed ? settle(holding) : holding)),
  );
}

/** Tells of capital that has left the main account, or come back to it, without the user's doing in Lumeto. */
export function recordMovedCapital(context: ServerContext, userId: number, before: readonly BrokerageAccount[]): void {
  const confirmed = (accounts: readonly BrokerageAccount[]) =>
    new Map(accounts.flatMap(({ id, label, appliedPence }) => (appliedPence === null ? [] : [[id, { label, amount: appliedPence }]])));
  const [old, now] = [confirmed(before), confirmed(readAccounts(context.store, userId))];
  const record = (verb: string, operation: 'created' | 'updated' | 'deleted', label: string, amount: Pence, metadata = {}) =>
    recordActivity(context, userId, {
      title: `${verb} brokerage capital: ${label}`,
      summary: 'Brokerage',
      amount,
      entityType: 'brokerage_capital',
      operation,
      metadata,
    });
  for (const [id, { label, amount }] of old) if (!now.has(id)) record('Deleted', 'deleted', label, amount);
  for (const [id, { label, amount }] of now) {
    const earlier = old.get(id)?.amount;
    if (earlier === undefined) record('Added', 'created', label, amount);
    else if (earlier !== amount)
      record('Edited', 'updated', label, amount, { before: { amount: fromPence(earlier) }, after: { amount: fromPence(amount) } });
  }
}

/** Names what a confirmation rests on: cost, cash and what was paid in, but neither prices nor exchange rates. */
function fingerprintOf({ id, appliedPence }: BrokerageAccount, { reported }: Origin): string {
  return createHash('sha256')
    .update(JSON.stringify([id, reported, appliedPence]))
    .digest('hex')
    .slice(0, 32);
}
