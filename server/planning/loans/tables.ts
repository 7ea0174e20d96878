import type { Migration } from '#server/core/database';

/** A loan's first phase is its original agreement; every refinance adds one. */
export const loanMigrations: Migration[] = [
  {
    name: 'loans-1',
    sql: `CREATE TABLE loans (
            id INTEGER PRIMARY KEY AUTOINCREMENT,
            user_id INTEGER NOT NULL REFERENCES users (id) ON DELETE CASCADE,
            name TEXT NOT NULL,
            pence INTEGER NOT NULL CHECK (pence > 0),
            deposit_pence INTEGER NOT NULL DEFAULT 0,
            overpayment_mode TEXT NOT NULL CHECK (overpayment_mode IN ('REDUCE_TERM', 'REDUCE_MONTHLY_PAYMENT'))
          ) STRICT;
          CREATE INDEX loans_by_user ON loans (user_id);
          CREATE TABLE loan_phases (
            id INTEGER PRIMARY KEY AUTOINCREMENT,
            loan_id INTEGER NOT NULL REFERENCES loans (id) ON DELETE CASCADE,
            start_day INTEGER NOT NULL,
            months INTEGER NOT NULL CHECK (months > 0),
            periods TEXT NOT NULL
          ) STRICT;
          CREATE INDEX loan_phases_by_loan ON loan_phases (loan_id);`,
  },
];
