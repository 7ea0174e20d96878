import type { Migration } from '#server/core/database';

export const bankMigrations: Migration[] = [
  {
    name: 'banks-1',
    sql: `CREATE TABLE bank_connections (
            id TEXT PRIMARY KEY,
            user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
            institution_id TEXT NOT NULL,
            name TEXT NOT NULL,
            state TEXT NOT NULL CHECK (state IN ('pending', 'connected', 'attention')),
            status TEXT NOT NULL,
            consent_id TEXT NOT NULL UNIQUE,
            link TEXT NOT NULL,
            renews TEXT REFERENCES bank_connections ON DELETE SET NULL,
            ends_at TEXT,
            created_at TEXT NOT NULL
          ) STRICT;
          CREATE INDEX bank_connections_by_user ON bank_connections (user_id);
          CREATE TABLE bank_accounts (
            id TEXT NOT NULL,
            user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
            connection_id TEXT REFERENCES bank_connections ON DELETE SET NULL,
            institution_id TEXT NOT NULL,
            institution_name TEXT NOT NULL,
            name TEXT NOT NULL,
            configured_card TEXT,
            auto_sync INTEGER NOT NULL DEFAULT 1,
            auto_import INTEGER NOT NULL DEFAULT 0,
            timezone TEXT NOT NULL,
            currency TEXT NOT NULL,
            balance INTEGER,
            next_sync_at TEXT,
            last_success_at TEXT,
            last_status TEXT,
            -- Records dated before are history: they are never imported by themselves.
            imports_from TEXT NOT NULL,
            PRIMARY KEY (user_id, id)
          ) STRICT;
          CREATE INDEX bank_accounts_by_connection ON bank_accounts (connection_id);
          CREATE TABLE bank_records (
            import_id TEXT PRIMARY KEY,
            user_id INTEGER NOT NULL,
            account_id TEXT NOT NULL,
            bank_id TEXT NOT NULL,
            status TEXT NOT NULL,
            booked_on TEXT NOT NULL,
            valued_on TEXT NOT NULL,
            amount INTEGER NOT NULL,
            currency TEXT NOT NULL,
            counterparty TEXT NOT NULL,
            reference TEXT NOT NULL,
            import_state TEXT NOT NULL,
            UNIQUE (user_id, account_id, bank_id),
            FOREIGN KEY (user_id, account_id) REFERENCES bank_accounts ON DELETE CASCADE
          ) STRICT;`,
  },
];
