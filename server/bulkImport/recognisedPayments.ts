import type { Migration, Store } from '#server/core/database';
import { recordOf } from '#server/core/input';
import { keyOfPayment } from './knownPayments';

export const recognisedPaymentsMigration: Migration = {
  name: 'file-payments-1',
  // Beside the rows: one that was typed keeps the key under which its device may send it again.
  sql: `CREATE TABLE file_payments (
          user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
          payment_key TEXT NOT NULL,
          entry_id INTEGER NOT NULL REFERENCES ledger_entries ON DELETE CASCADE,
          PRIMARY KEY (user_id, payment_key)
        ) STRICT, WITHOUT ROWID;
        CREATE INDEX file_payments_by_entry ON file_payments (entry_id);`,
};

/** A row that stands for a payment of this file stands for none of the next one's, and isn't asked about again. */
export function rememberRecognised(store: Store, userId: number, payments: unknown): void {
  const save = store.prepare('INSERT OR REPLACE INTO file_payments SELECT user_id, ?, id FROM ledger_entries WHERE id = ? AND user_id = ?');
  for (const payment of Array.isArray(payments) ? payments.map(recordOf) : [])
    save.run(keyOfPayment(payment, Number(payment.number) || 0), Number(payment.entryId) || 0, userId);
}
