import type { Migration } from '#server/core/database';

export const accountMigrations: Migration[] = [
  {
    name: 'accounts-1',
    // Ids are never given twice: clients keep data under them.
    sql: `CREATE TABLE users (
            id INTEGER PRIMARY KEY AUTOINCREMENT,
            username TEXT NOT NULL,
            username_key TEXT NOT NULL UNIQUE,
            email TEXT NOT NULL,
            email_key TEXT NOT NULL UNIQUE,
            email_verified INTEGER NOT NULL,
            password_hash TEXT NOT NULL,
            created_at TEXT NOT NULL,
            last_login_at TEXT,
            has_onboarded INTEGER NOT NULL DEFAULT 0,
            has_seen_intro INTEGER NOT NULL DEFAULT 0,
            has_seen_mobile_intro INTEGER NOT NULL DEFAULT 0
          ) STRICT;
          CREATE TABLE sessions (
            id INTEGER PRIMARY KEY AUTOINCREMENT,
            user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
            token_hash TEXT NOT NULL UNIQUE,
            expires_at INTEGER NOT NULL
          ) STRICT;
          CREATE INDEX sessions_by_user ON sessions (user_id);
          CREATE TABLE trusted_devices (
            id INTEGER PRIMARY KEY,
            user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
            token_hash TEXT NOT NULL UNIQUE,
            device_hash TEXT,
            expires_at INTEGER NOT NULL
          ) STRICT;
          CREATE INDEX trusted_devices_by_user ON trusted_devices (user_id);
          CREATE TABLE codes (
            user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
            purpose TEXT NOT NULL,
            email_key TEXT NOT NULL,
            code_hash TEXT NOT NULL,
            tries_left INTEGER NOT NULL,
            expires_at INTEGER NOT NULL,
            PRIMARY KEY (user_id, purpose)
          ) STRICT, WITHOUT ROWID;
          CREATE TABLE proven_addresses (
            user_id INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
            email_key TEXT NOT NULL,
            expires_at INTEGER NOT NULL
          ) STRICT;
          CREATE TABLE attempts (
            key TEXT NOT NULL,
            at INTEGER NOT NULL
          ) STRICT;
          CREATE INDEX attempts_by_key ON attempts (key, at);`,
  },
  { name: 'accounts-3-used-codes', sql: 'ALTER TABLE codes ADD COLUMN is_used INTEGER NOT NULL DEFAULT 0;' },
];
