import { dayOf } from '#domain/dates';
import type { ActivityEntry } from '#domain/activity';
import { fromPence, type Pence } from '#domain/money';
import type { Field, ServerContext } from '#server/core/context';

const MOST_ENTRIES = 100;
const USUAL_ENTRIES = 50;

export interface Activity extends Omit<ActivityEntry, 'id' | 'amount' | 'timestamp' | 'metadata'> {
  amount: Pence | null;
  metadata?: ActivityEntry['metadata'];
}

/** The user's record of changes to their money. */
export const activity: Field = {
  name: 'activity',
  migrations: [
    {
      name: 'activity-1',
      sql: `CREATE TABLE activity (
              id INTEGER PRIMARY KEY,
              user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
              title TEXT NOT NULL,
              summary TEXT NOT NULL,
              amount INTEGER,
              entity_type TEXT NOT NULL,
              operation TEXT NOT NULL,
              at TEXT NOT NULL,
              metadata TEXT NOT NULL
            ) STRICT;
            CREATE INDEX activity_by_user ON activity (user_id, id);`,
    },
    // The day that the user's calendar showed, wherever they are by now.
    { name: 'activity-2-day', sql: 'ALTER TABLE activity ADD COLUMN day INTEGER;' },
  ],
  routes(routes, { store }) {
    routes.read('GET /api/financial/activity', ({ user, query }) => {
      const limit = Math.min(wholeNumber(query.get('limit')) || USUAL_ENTRIES, MOST_ENTRIES);
      const offset = wholeNumber(query.get('offset'));
      const rows = store
        .prepare('SELECT * FROM activity WHERE user_id = ? ORDER BY id DESC LIMIT ? OFFSET ?')
        .all(user.id, limit + 1, offset) as ActivityRow[];
      return { entries: rows.slice(0, limit).map(toEntry), pagination: { hasNext: rows.length > limit, offset } };
    });
  },
};

/** Belongs into the transaction of the change it tells of. */
export function recordActivity({ store, now }: ServerContext, userId: number, entry: Activity): void {
  store
    .prepare(
      `INSERT INTO activity (user_id, title, summary, amount, entity_type, operation, at, metadata, day)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      userId,
      entry.title,
      entry.summary,
      entry.amount,
      entry.entityType,
      entry.operation,
      now().toISOString(),
      JSON.stringify(entry.metadata ?? {}),
      dayOf(now()),
    );
}

interface ActivityRow {
  id: number;
  title: string;
  summary: string;
  amount: Pence | null;
  entity_type: string;
  operation: ActivityEntry['operation'];
  at: string;
  metadata: string;
}

function toEntry(row: ActivityRow): ActivityEntry {
  return {
    id: row.id,
    title: row.title,
    summary: row.summary,
    amount: row.amount === null ? null : fromPence(row.amount),
    entityType: row.entity_type,
    operation: row.operation,
    timestamp: row.at,
    metadata: JSON.parse(row.metadata),
  };
}

function wholeNumber(text: string | null): number {
  return text && /^\d{1,9}$/.test(text) ? Number(text) : 0;
}
