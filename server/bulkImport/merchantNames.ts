import { compactKey } from '#domain/merchants';
import type { Migration, Store } from '#server/core/database';
import { recordOf, textOf } from '#server/core/input';

export const merchantNamesMigrations: Migration[] = [
  {
    name: 'file-merchants-1',
    sql: `CREATE TABLE file_merchants (
            user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
            -- As banks' files write the merchant.
            text_key TEXT NOT NULL,
            name TEXT NOT NULL,
            PRIMARY KEY (user_id, text_key)
          ) STRICT, WITHOUT ROWID;`,
  },
  {
    name: 'file-merchants-2-rows',
    // One of its payments, which may get another name in the ledger.
    sql: `ALTER TABLE file_merchants ADD COLUMN entry_id INTEGER REFERENCES ledger_entries ON DELETE SET NULL;
          CREATE INDEX file_merchants_by_entry ON file_merchants (entry_id);`,
  },
];

/** What the merchants of a file were called in the import holds for the next file. */
export function rememberNames(store: Store, userId: number, merchants: unknown, rowsByName: ReadonlyMap<string, number>): void {
  const save = store.prepare('INSERT OR REPLACE INTO file_merchants (user_id, text_key, name, entry_id) VALUES (?, ?, ?, ?)');
  for (const { text, name } of Array.isArray(merchants) ? merchants.map(recordOf) : []) {
    const [key, wanted] = [compactKey(textOf(text)), textOf(name).trim()];
    if (key && wanted) save.run(userId, key, wanted, rowsByName.get(wanted) ?? null);
  }
}

/**
 * Undefined for a merchant that goes by the file's own text, or is new. One whose payments have all got another name in the
 * ledger goes by that.
 */
export function findGivenName(store: Store, userId: number): (text: string) => string | undefined {
  const names = new Set(store.prepare('SELECT DISTINCT name FROM ledger_entries WHERE user_id = ?').pluck().all(userId));
  const find = store.prepare(
    `SELECT file_merchants.name AS given, ledger_entries.name AS now
     FROM file_merchants LEFT JOIN ledger_entries ON id = entry_id WHERE file_merchants.user_id = ? AND text_key = ?`,
  );
  return (text) => {
    const key = compactKey(text);
    const { given, now } = (find.get(userId, key) ?? {}) as { given?: string; now?: string | null };
    const name = given !== undefined && !names.has(given) ? (now ?? given) : given;
    return name !== undefined && compactKey(name) !== key ? name : undefined;
  };
}
