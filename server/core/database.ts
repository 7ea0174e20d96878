import { closeSync, openSync } from 'node:fs';
import Database from 'better-sqlite3';

export type Store = Database.Database;

/** One step of a field's tables. A step that has shipped is never edited: add another. */
export interface Migration {
  name: string;
  sql: string;
}

/** Opens the server's one file and brings its tables up to date; `:memory:` for tests. */
export function openStore(file: string, migrations: readonly Migration[]): Store {
  if (file !== ':memory:') closeSync(openSync(file, 'a', 0o600));
  const store = new Database(file);
  store.pragma('journal_mode = WAL');
  store.pragma('foreign_keys = ON');
  // What was accepted survives a power cut.
  store.pragma('synchronous = FULL');
  store.pragma('busy_timeout = 2000');
  store.exec('CREATE TABLE IF NOT EXISTS migrations (name TEXT PRIMARY KEY, applied_at TEXT NOT NULL) STRICT');

  const applied = store.prepare('SELECT 1 FROM migrations WHERE name = ?');
  const remember = store.prepare('INSERT INTO migrations (name, applied_at) VALUES (?, ?)');
  const migrate = store.transaction((migration: Migration) => {
    store.exec(migration.sql);
    remember.run(migration.name, new Date().toISOString());
  });
  for (const migration of migrations) if (!applied.get(migration.name)) migrate(migration);
  return store;
}
