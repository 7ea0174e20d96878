import type { Migration, Store } from '#server/core/database';
import type { KeptPayment } from './filePayments';

export const billPayeesMigration: Migration = {
  name: 'bill-payees-1',
  sql: `CREATE TABLE bill_payees (
          user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
          payee TEXT NOT NULL,
          card TEXT NOT NULL,
          PRIMARY KEY (user_id, payee)
        ) STRICT, WITHOUT ROWID;`,
};

/** To whom a file has paid nothing but the bills of one card, the next file will pay them, too. */
export function rememberBillPayees(store: Store, userId: number, payments: readonly KeptPayment[]): void {
  const billed = store.prepare("SELECT card FROM ledger_entries WHERE id = ? AND user_id = ? AND ledger = 'CreditRepay'").pluck();
  const cards = new Map<string, unknown>();
  for (const { payee, entryId } of payments) {
    const card = billed.get(entryId, userId);
    if (payee) cards.set(payee, !cards.has(payee) || cards.get(payee) === card ? card : undefined);
  }
  const forget = store.prepare('DELETE FROM bill_payees WHERE user_id = ? AND payee = ?');
  const remember = store.prepare('INSERT INTO bill_payees (user_id, payee, card) VALUES (?, ?, ?)');
  for (const [payee, card] of cards) {
    forget.run(userId, payee);
    if (card) remember.run(userId, payee, card);
  }
}
