import type { Migration, Store } from './database';

export const documentMigrations: Migration[] = [
  {
    name: 'core-3-documents',
    sql: `CREATE TABLE documents (
            user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
            name TEXT NOT NULL,
            value TEXT NOT NULL,
            PRIMARY KEY (user_id, name)
          ) STRICT, WITHOUT ROWID;`,
  },
];

/** What a user keeps as one record that is read and replaced whole. */
type DocumentName = 'config' | 'cards' | 'formerCredit' | 'budgets' | 'openingCorrectedOn';

export function readDocument(store: Store, userId: number, name: DocumentName): unknown {
  const value = store.prepare('SELECT value FROM documents WHERE user_id = ? AND name = ?').pluck().get(userId, name);
  return value === undefined ? undefined : JSON.parse(value as string);
}

export function writeDocument(store: Store, userId: number, name: DocumentName, value: unknown): void {
  store.prepare('INSERT OR REPLACE INTO documents (user_id, name, value) VALUES (?, ?, ?)').run(userId, name, JSON.stringify(value));
}
