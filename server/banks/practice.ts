import { tellPracticeEnded } from '#server/consent/realServices';
import type { ServerContext } from '#server/core/context';
import { dropAccounts } from './accounts';
import { findConnections } from './storedConnections';

/**
 * Ends links to made-up banks that aren't on offer any more: those that bear a real bank's name, and all of them
 * once there are keys for real banks. Their payments stay in the ledger, so the user hears what they are.
 */
export function endPractice(context: ServerContext, offered: readonly { id: string }[]): void {
  const { changes, store } = context;
  const ended = store
    .prepare(
      `SELECT id FROM bank_connections
       WHERE consent_id IN (SELECT id FROM sandbox_consents) AND institution_id NOT IN (SELECT value FROM json_each(?))`,
    )
    .pluck()
    .all(JSON.stringify(offered.map(({ id }) => id))) as string[];
  for (const connection of ended.flatMap((id) => findConnections(store, 'id', id))) {
    changes.commit(connection.userId, (raise) => {
      dropAccounts(store, connection);
      store.prepare('DELETE FROM bank_connections WHERE id = ?').run(connection.id);
      raise('banks', 'bankSync');
    });
    const rest = 'and so are all payments that came from it. Those in your ledger stay until you delete them.';
    if (connection.state !== 'pending') tellPracticeEnded(context, connection, 'bank', rest);
  }
}
