import { compactKey } from '#domain/merchants';
import type { Migration, Store } from '#server/core/database';
import { recordOf, textOf } from '#server/core/input';

export const merchantNamesMigration: Migration = {
  name: 'file-merchants-1',
  sql: `CREATE TABLE file_merchants (
          user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
          -- As banks' files write the merchant.
          text_key TEXT NOT NULL,
          name TEXT NOT NULL,
          PRIMARY KEY (user_id, text_key)
        ) STRICT, WITHOUT ROWID;`,
};

/** What the merchants of a file were called in the import holds for the next file. */
export function rememberNames(store: Store, userId: number, merchants: unknown): void {
  const save = store.prepare('INSERT OR REPLACE INTO file_merchants (user_id, text_key, name) VALUES (?, ?, ?)');
  const forget = store.prepare('DELETE FROM file_merchants WHERE user_id = ? AND text_key = ?');
  for (const { text, name } of Array.isArray(merchants) ? merchants.map(recordOf) : []) {
    const [key, wanted] = [compactKey(textOf(text)), textOf(name).trim()];
    if (!key || !wanted) continue;
    if (compactKey(wanted) === key) forget.run(userId, key);
    else save.run(userId, key, wanted);
  }
}

/** Undefined for a merchant that goes by the file's own text, or is new. */
export function findGivenName(store: Store, userId: number): (text: string) => string | undefined {
  const find = store.prepare('SELECT name FROM file_merchants WHERE user_id = ? AND text_key = ?').pluck();
  return (text) => find.get(userId, compactKey(text)) as string | undefined;
}
