import { createHash } from 'node:crypto';
import type { CapitalAccount } from '#domain/brokerages';
import { fromPence, toPence, type Pence } from '#domain/money';
import { recordActivity } from '#server/activity/activityLog';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { forgetGains, portfolioWorth, readAccounts, type BrokerageAccount } from './portfolio';

/** What was paid into each account, for the user to confirm. */
export function capitalAccounts(store: Store, userId: number): CapitalAccount[] {
  const origin = store.prepare('SELECT link_id AS link, earlier_pence AS earlier FROM brokerage_accounts WHERE id = ?');
  return readAccounts(store, userId).map((account) => {
    const { link, earlier } = origin.get(account.id) as { link: string | null; earlier: Pence | null };
    const invested = investedIn(account);
    const proposed = account.appliedPence ?? earlier ?? invested;
    return {
      accountId: account.id,
      connectionId: link ?? '',
      label: account.label,
      currency: account.currency,
      fingerprint: fingerprintOf(account),
      ready: true,
      confirmationRequired: account.appliedPence === null,
      reviewRequired: false,
      method: 'invested-cash',
      reconnectionRequired: account.appliedPence === null && earlier !== null,
      source: sourceOf(account.appliedPence, earlier, invested),
      amount: fromPence(proposed).toFixed(2),
      appliedAmount: fromPence(account.appliedPence ?? 0).toFixed(2),
      reportedValue: { amount: fromPence(portfolioWorth([account]).value).toFixed(2), currency: account.currency },
    };
  });
}

function sourceOf(applied: Pence | null, earlier: Pence | null, invested: Pence): string {
  if (applied === null && earlier !== null) return 'previous-confirmation';
  return applied === null || applied === invested ? 'history' : 'user';
}

/** The confirmed amount leaves the main account. */
export function confirmCapital(context: ServerContext, userId: number, body: Record<string, unknown>): void {
  const { store } = context;
  const account = readAccounts(store, userId).find(({ id }) => id === body.accountId);
  if (!account) throw new Refusal('This brokerage account no longer exists.');
  if (body.fingerprint !== fingerprintOf(account) || body.currency !== account.currency)
    throw new Refusal('The figures of this account have changed. Check the amount again.');
  const text = textOf(body.amount);
  if (!/^-?(0|[1-9]\d{0,12})(\.\d{1,3})?$/.test(text)) throw new Refusal('Enter the amount as a number with up to two decimals.');
  const amount = toPence(Number(text));
  store.prepare('UPDATE brokerage_accounts SET applied_pence = ?, earlier_pence = NULL WHERE id = ?').run(amount, account.id);
  if (account.appliedPence === null) forgetGains(store, userId);
  recordActivity(context, userId, {
    title: `Edited brokerage capital: ${account.label}`,
    summary: 'Brokerage',
    amount,
    entityType: 'brokerage_capital',
    operation: 'updated',
    metadata: { before: { amount: fromPence(account.appliedPence ?? 0) }, after: { amount: fromPence(amount) } },
  });
}

/** Tells of capital that has left the main account, or come back to it, along with a whole brokerage account. */
export function recordMovedCapital(context: ServerContext, userId: number, before: readonly BrokerageAccount[]): void {
  const after = readAccounts(context.store, userId);
  const confirmed = (accounts: readonly BrokerageAccount[]) => accounts.filter(({ appliedPence }) => appliedPence !== null);
  const without = (some: readonly BrokerageAccount[], others: readonly BrokerageAccount[]) =>
    confirmed(some).filter(({ id }) => !confirmed(others).some((other) => other.id === id));
  const record = (verb: string, operation: 'created' | 'deleted', { label, appliedPence }: BrokerageAccount) =>
    recordActivity(context, userId, {
      title: `${verb} brokerage capital: ${label}`,
      summary: 'Brokerage',
      amount: appliedPence,
      entityType: 'brokerage_capital',
      operation,
    });
  for (const account of without(before, after)) record('Deleted', 'deleted', account);
  for (const account of without(after, before)) record('Added', 'created', account);
}

/** What the holdings cost, and the cash beside them. */
export function investedIn(account: Pick<BrokerageAccount, 'cashPence' | 'holdings'>): Pence {
  return account.holdings.reduce((sum, { costPence }) => sum + costPence, account.cashPence);
}

/** Names what a confirmation rests on: cost and cash, not prices. */
function fingerprintOf(account: BrokerageAccount): string {
  return createHash('sha256')
    .update(JSON.stringify([account.id, investedIn(account), account.cashPence]))
    .digest('hex')
    .slice(0, 32);
}
