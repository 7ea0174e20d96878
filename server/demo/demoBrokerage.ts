import { randomUUID } from 'node:crypto';
import { investedIn } from '#server/brokerage/portfolio';
import { BrokerageSandbox } from '#server/brokerage/sandbox/sandbox';
import type { ServerContext } from '#server/core/context';
import { demoAccount } from './savings';

/** Lets a made-up brokerage have kept the household's account from the beginning. */
export function linkDemoAccount(context: ServerContext, userId: number): void {
  const { store, now } = context;
  const { id, label, currency, cashPence, holdings } = demoAccount;
  const account = { id, label, currency, cashPence, holdings, isHistoryComplete: true, activities: [] };
  const portalId = new BrokerageSandbox(context).host('TRADING212', [account]);
  const linkId = randomUUID();
  store
    .prepare(
      "INSERT INTO brokerage_links (id, user_id, portal_id, state, slug, name, at) VALUES (?, ?, ?, 'connected', 'TRADING212', ?, ?)",
    )
    .run(linkId, userId, portalId, 'Trading 212', now().toISOString());
  store
    .prepare('UPDATE brokerage_accounts SET link_id = ?, source_id = id, reported_pence = ?, is_verified = 1 WHERE user_id = ?')
    .run(linkId, investedIn(account), userId);
  // What the household has earned there is in its ledger already.
  store
    .prepare(
      `INSERT INTO brokerage_activities (id, user_id, account_id, source_id, type, day, pence, currency, symbol, state, kind, category, entry_id)
       SELECT brokerage ->> 'id', user_id, ?, brokerage ->> 'id', 'dividend', day, pence, ?, '', 'settled', 'income', category, id
       FROM ledger_entries WHERE user_id = ? AND brokerage IS NOT NULL`,
    )
    .run(id, currency, userId);
}
