import { tellPracticeEnded } from '#server/consent/realServices';
import type { ServerContext } from '#server/core/context';
import type { BankConnections } from './connections';

/**
 * Ends links to made-up banks that aren't on offer any more: those that bear a real bank's name, and all of them
 * once there are keys for real banks. Their payments stay in the ledger, so the user hears what they are.
 */
export async function endPractice(context: ServerContext, connections: BankConnections, offered: readonly { id: string }[]): Promise<void> {
  const ended = context.store
    .prepare(
      `SELECT id, user_id AS userId FROM bank_connections
       WHERE consent_id IN (SELECT id FROM sandbox_consents) AND institution_id NOT IN (SELECT value FROM json_each(?))`,
    )
    .all(JSON.stringify(offered.map(({ id }) => id))) as { id: string; userId: number }[];
  for (const { id, userId } of ended) {
    const connection = connections.list(userId).find((each) => each.id === id)!;
    await connections.revoke(connection);
    const rest = 'and so are all payments that came from it. Those in your ledger stay until you delete them.';
    tellPracticeEnded(context, connection, 'bank', rest);
  }
}
