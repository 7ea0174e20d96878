import type { Migration } from '#server/core/database';

/** A date that is corrected by so much was a slip: nothing was ever paid then. */
const SLIP_MONTHS = 6;

function monthOf(row: 'NEW' | 'OLD'): string {
  return `(${row}.day / 10000 * 12 + ${row}.day / 100 % 100 - 1)`;
}

/** Until "loans-3" the month of every payment that went counted as unpaid, also where it was a slip. */
function keepMonth(what: string, condition: string): string {
  return `CREATE TRIGGER loan_payment_${what} AFTER ${condition} OLD.loan_id IS NOT NULL AND OLD.pence > ifnull(OLD.overpaid_pence, 0)
          BEGIN
            UPDATE loans SET recorded_from = min(ifnull(recorded_from, ${monthOf('OLD')}), ${monthOf('OLD')}) WHERE id = OLD.loan_id;
          END;`;
}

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
  {
    name: 'loans-2-payments',
    sql: `ALTER TABLE loans ADD COLUMN recorded_from INTEGER;
          ALTER TABLE loan_phases ADD COLUMN payment_pence INTEGER;
          ALTER TABLE loan_phases ADD COLUMN overpayment_mode TEXT;
          ${keepMonth('deleted', 'DELETE ON ledger_entries WHEN')}
          ${keepMonth(
            'moved',
            `UPDATE OF day, pence, overpaid_pence, loan_id ON ledger_entries
             WHEN ${monthOf('NEW')} - ${monthOf('OLD')} < ${SLIP_MONTHS} AND`,
          )}`,
  },
  {
    name: 'loans-3-months-entered-as-they-ran',
    // A payment typed by mistake left months unpaid for good. Since then `admitLoanPayment` says from when months count.
    sql: `DROP TRIGGER loan_payment_deleted;
          DROP TRIGGER loan_payment_moved;
          UPDATE loans SET recorded_from = NULL;`,
  },
  {
    name: 'loans-5-day-of-entry',
    sql: 'ALTER TABLE loans ADD COLUMN entered_day INTEGER;',
  },
];
