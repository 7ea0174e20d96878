import { tellPracticeEnded } from '#server/consent/realServices';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { accountIdOf, dropAccounts } from './accounts';
import { findConnections, type BankConnection } from './storedConnections';

/**
 * Ends links to made-up banks that aren't on offer any more: those that bear a real bank's name, and all of them
 * once there are keys for real banks. Their payments stay in the ledger, so the user hears what they are.
 */
export function endPractice(context: ServerContext, offered: readonly { id: string }[]): void {
  const { changes, store } = context;
  const offeredIds = JSON.stringify(offered.map(({ id }) => id));
  const ended = store
    .prepare(
      `SELECT id FROM bank_connections
       WHERE consent_id IN (SELECT id FROM sandbox_consents) AND institution_id NOT IN (SELECT value FROM json_each(?))`,
    )
    .pluck()
    .all(offeredIds) as string[];
  for (const connection of ended.flatMap((id) => findConnections(store, 'id', id))) {
    const rows = countRows(store, connection);
    changes.commit(connection.userId, (raise) => {
      dropAccounts(store, connection);
      store.prepare('DELETE FROM bank_connections WHERE id = ?').run(connection.id);
      raise('banks', 'bankSync', 'restEasy');
    });
    if (connection.state !== 'pending') tellPracticeEnded(context, connection, 'bank', describeRest(connection.name, rows));
  }
  forgetAccounts(store, offeredIds);
}

/** No real account was ever one of these, nor of those that the user has disconnected before. */
function forgetAccounts(store: Store, offeredIds: string): void {
  const accounts = store
    .prepare(
      `SELECT DISTINCT institution_id, account.value ->> 'id' FROM sandbox_consents, json_each(accounts) AS account
       WHERE institution_id NOT IN (SELECT value FROM json_each(?))`,
    )
    .raw()
    .all(offeredIds) as [institutionId: string, number: string][];
  const ids = JSON.stringify(accounts.map((account) => accountIdOf(...account)));
  for (const table of ['bank_records', 'removed_bank_accounts', 'bank_mappings'])
    store.prepare(`DELETE FROM ${table} WHERE account_id IN (SELECT value FROM json_each(?))`).run(ids);
  store.prepare('DELETE FROM bank_accounts WHERE id IN (SELECT value FROM json_each(?))').run(ids);
}

function countRows(store: Store, { userId, institutionId }: BankConnection): number {
  return store
    .prepare(
      `SELECT count(*) FROM ledger_imports JOIN bank_records ON import_id = bank_import_id
       WHERE account_id IN (SELECT id FROM bank_accounts WHERE user_id = @userId AND institution_id = @institutionId)
         AND bank_records.user_id = @userId`,
    )
    .pluck()
    .get({ userId, institutionId }) as number;
}

function describeRest(name: string, rows: number): string {
  if (rows === 0) return 'and none of its payments is in your ledger.';
  return `and so are all payments that came from it. Those in your ledger (${rows}) stay until you delete them: each says “Imported from ${name}” when you open it.`;
}
