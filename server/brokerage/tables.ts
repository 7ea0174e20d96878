import type { Migration } from '#server/core/database';

/**
 * Amounts are pence of the user's own currency. `applied_pence` is what the user
 * confirmed as paid into the account, NULL until then. `gain_pence` is value less
 * what was paid in, kept for every day to compare with.
 */
export const brokerageMigrations: Migration[] = [
  {
    name: 'brokerage-1',
    sql: `CREATE TABLE brokerage_accounts (
            id TEXT PRIMARY KEY,
            user_id INTEGER NOT NULL REFERENCES users (id) ON DELETE CASCADE,
            label TEXT NOT NULL,
            currency TEXT NOT NULL,
            cash_pence INTEGER NOT NULL,
            applied_pence INTEGER
          ) STRICT;
          CREATE INDEX brokerage_accounts_by_user ON brokerage_accounts (user_id);
          CREATE TABLE holdings (
            account_id TEXT NOT NULL REFERENCES brokerage_accounts (id) ON DELETE CASCADE,
            instrument_id TEXT NOT NULL,
            ticker TEXT NOT NULL,
            exchange TEXT NOT NULL,
            mic TEXT NOT NULL,
            market TEXT NOT NULL CHECK (market IN ('UK', 'US', 'EU')),
            currency TEXT NOT NULL,
            type TEXT NOT NULL,
            quantity REAL NOT NULL,
            price REAL NOT NULL,
            exchange_rate REAL NOT NULL,
            cost_pence INTEGER NOT NULL,
            PRIMARY KEY (account_id, instrument_id)
          ) STRICT;
          CREATE TABLE portfolio_days (
            user_id INTEGER NOT NULL REFERENCES users (id) ON DELETE CASCADE,
            day INTEGER NOT NULL,
            gain_pence INTEGER NOT NULL,
            PRIMARY KEY (user_id, day)
          ) STRICT, WITHOUT ROWID;`,
  },
  { name: 'brokerage-2', sql: 'ALTER TABLE holdings ADD COLUMN is_cost_guessed INTEGER NOT NULL DEFAULT 0' },
  {
    name: 'brokerage-3',
    sql: `-- By how much the figures have grown without a word from the brokerage yet: now, and on each day.
          ALTER TABLE brokerage_accounts ADD COLUMN untold_pence INTEGER NOT NULL DEFAULT 0;
          ALTER TABLE portfolio_days ADD COLUMN untold_pence INTEGER NOT NULL DEFAULT 0;`,
  },
];
