import type { Store } from '#server/core/database';

export interface BankConnection {
  id: string;
  userId: number;
  institutionId: string;
  name: string;
  /** Which of the client's three lists it stands in. */
  state: 'pending' | 'connected' | 'attention';
  /** Why it needs attention. */
  status: string;
  consentId: string;
  link: string;
  /** The connection that this one takes the place of when it succeeds. */
  renews: string | null;
  accountIds: string[];
}

/** Those whose column has that value, in the order in which they were asked for. */
export function findConnections(store: Store, column: 'id' | 'user_id' | 'consent_id', value: string | number): BankConnection[] {
  return store.prepare(`${SELECT} WHERE ${column} = ? ORDER BY created_at, id`).all(value).map(toConnection);
}

const SELECT = `SELECT id, user_id AS userId, institution_id AS institutionId, name, state, status, consent_id AS consentId, link, renews,
                       (SELECT json_group_array(id) FROM bank_accounts WHERE connection_id = bank_connections.id) AS accountIds
                FROM bank_connections`;

function toConnection(row: unknown): BankConnection {
  const connection = row as Omit<BankConnection, 'accountIds'> & { accountIds: string };
  return { ...connection, accountIds: JSON.parse(connection.accountIds) };
}
