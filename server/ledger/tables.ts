import type { Migration } from '#server/core/database';

/** Days are numbers such as 20250331, amounts whole pence. Instalments carry the id of their first one as `spread_id`. */
export const ledgerMigrations: Migration[] = [
  {
    name: 'ledger-1-entries',
    sql: `CREATE TABLE ledger_entries (
            id INTEGER PRIMARY KEY AUTOINCREMENT,
            user_id INTEGER NOT NULL REFERENCES users (id) ON DELETE CASCADE,
            ledger TEXT NOT NULL,
            day INTEGER NOT NULL,
            pence INTEGER NOT NULL CHECK (pence >= 0),
            name TEXT NOT NULL,
            category TEXT NOT NULL DEFAULT '',
            card TEXT NOT NULL DEFAULT '',
            region TEXT NOT NULL DEFAULT '',
            description TEXT,
            sinking_fund TEXT,
            action TEXT CHECK (action IN ('repayment', 'cash_advance')),
            loan_id INTEGER,
            overpaid_pence INTEGER,
            source TEXT,
            payment_rail TEXT,
            spread_id INTEGER,
            spread_part INTEGER,
            brokerage TEXT
          ) STRICT;
          CREATE INDEX ledger_entries_by_day ON ledger_entries (user_id, day);
          CREATE INDEX ledger_entries_by_spread ON ledger_entries (spread_id) WHERE spread_id IS NOT NULL;
          CREATE INDEX ledger_entries_by_loan ON ledger_entries (user_id, loan_id) WHERE loan_id IS NOT NULL;
          CREATE INDEX ledger_entries_by_fund ON ledger_entries (user_id, sinking_fund) WHERE sinking_fund IS NOT NULL;

          CREATE TABLE ledger_spreads (
            id INTEGER PRIMARY KEY REFERENCES ledger_entries (id) ON DELETE CASCADE,
            user_id INTEGER NOT NULL REFERENCES users (id) ON DELETE CASCADE,
            parts INTEGER NOT NULL,
            first_day INTEGER NOT NULL,
            last_day INTEGER NOT NULL,
            pence INTEGER NOT NULL
          ) STRICT;
          CREATE INDEX ledger_spreads_by_user ON ledger_spreads (user_id);

          CREATE TABLE ledger_imports (
            entry_id INTEGER PRIMARY KEY REFERENCES ledger_entries (id) ON DELETE CASCADE,
            user_id INTEGER NOT NULL REFERENCES users (id) ON DELETE CASCADE,
            bank_import_id TEXT NOT NULL,
            account_label TEXT NOT NULL,
            import_source TEXT NOT NULL,
            imported_at TEXT NOT NULL,
            seen_at TEXT
          ) STRICT;
          CREATE UNIQUE INDEX ledger_imports_by_bank ON ledger_imports (user_id, bank_import_id);

          CREATE TABLE reserve_movements (
            id INTEGER PRIMARY KEY AUTOINCREMENT,
            user_id INTEGER NOT NULL REFERENCES users (id) ON DELETE CASCADE,
            day INTEGER NOT NULL,
            pence INTEGER NOT NULL,
            name TEXT NOT NULL
          ) STRICT;
          CREATE INDEX reserve_movements_by_day ON reserve_movements (user_id, day);

          CREATE TABLE subscription_choices (
            user_id INTEGER NOT NULL REFERENCES users (id) ON DELETE CASCADE,
            merchant TEXT NOT NULL,
            region TEXT NOT NULL,
            choice TEXT NOT NULL CHECK (choice IN ('track', 'cancel', 'remove')),
            day INTEGER NOT NULL,
            PRIMARY KEY (user_id, merchant, region)
          ) STRICT, WITHOUT ROWID;`,
  },
  {
    name: 'ledger-2-entry-keys',
    // The key goes with its row: what was deleted can be entered again.
    sql: `ALTER TABLE ledger_entries ADD COLUMN entry_key TEXT;
          CREATE UNIQUE INDEX ledger_entries_by_key ON ledger_entries (user_id, entry_key) WHERE entry_key IS NOT NULL;
          ALTER TABLE reserve_movements ADD COLUMN entry_key TEXT;
          CREATE UNIQUE INDEX reserve_movements_by_key ON reserve_movements (user_id, entry_key) WHERE entry_key IS NOT NULL;`,
  },
  {
    name: 'loans-4-signed-opening-balance',
    // The rows stay: imports and spreads would go with a table that is made anew. Those triggers stood in the way before.
    sql: `ALTER TABLE ledger_entries RENAME COLUMN pence TO unsigned_pence;
          ALTER TABLE ledger_entries ADD COLUMN pence INTEGER NOT NULL DEFAULT 0 CHECK (pence >= 0 OR lower(category) = 'baseline');
          UPDATE ledger_entries SET pence = unsigned_pence;
          ALTER TABLE ledger_entries DROP COLUMN unsigned_pence;`,
  },
  {
    name: 'ledger-3-deleted-keys',
    // A device that never heard the answer sends the row again, days later perhaps.
    sql: `CREATE TABLE deleted_entries (
            user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
            entry_key TEXT NOT NULL,
            PRIMARY KEY (user_id, entry_key)
          ) STRICT, WITHOUT ROWID;`,
  },
  {
    name: 'ledger-4-cancelled-price',
    // A merchant may have several contracts: each decision names the payment it is about, and the last one counts.
    sql: `ALTER TABLE subscription_choices RENAME TO choices_by_merchant;
          CREATE TABLE subscription_choices (
            user_id INTEGER NOT NULL REFERENCES users (id) ON DELETE CASCADE,
            merchant TEXT NOT NULL,
            region TEXT NOT NULL,
            choice TEXT NOT NULL CHECK (choice IN ('track', 'cancel', 'remove')),
            day INTEGER NOT NULL,
            pence INTEGER,
            paid INTEGER
          ) STRICT;
          INSERT INTO subscription_choices SELECT *, NULL, NULL FROM choices_by_merchant;
          DROP TABLE choices_by_merchant;`,
  },
  {
    name: 'ledger-5-decided-payment',
    // Two contracts of one price may be paid on one day.
    sql: 'ALTER TABLE subscription_choices ADD COLUMN entry_id INTEGER;',
  },
  {
    name: 'ledger-6-in-opening',
    // Whether the opening balance 'holds' the row's money already, 'would' hold it if the row had an earlier day, or counts it 'twice'.
    sql: 'ALTER TABLE ledger_entries ADD COLUMN in_opening TEXT;',
  },
  {
    name: 'ledger-7-amount-owed',
    // Earlier versions would add what a card owes on a day to its other rows: they go on with their own copy.
    sql: `CREATE INDEX ledger_entries_amounts_owed ON ledger_entries (user_id, card) WHERE ledger = 'CreditRepay' AND category = 'baseline'`,
  },
];
