import { createHash } from 'node:crypto';
import { nameOfPayment, numberEquals, type FilePayment } from '#domain/bulkImport';
import { parseDay, type Day } from '#domain/dates';
import { compactKey } from '#domain/merchants';
import { TAKERS } from '#domain/merchantText';
import { namesSomebody, payeeKey } from '#server/bankPayments/payees';
import type { Migration, Store } from '#server/core/database';
import { recordOf, textOf } from '#server/core/input';

/** A key has lost the star behind it, and with that even a number is a shop: "paypal 9922abc". */
const TAKER = new RegExp(`^(?:${TAKERS})(?= )`);

export const filePaymentsMigrations: Migration[] = [
  {
    name: 'file-merchants-1',
    sql: `CREATE TABLE file_merchants (
            user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
            -- As banks' files write the merchant.
            text_key TEXT NOT NULL,
            name TEXT NOT NULL,
            PRIMARY KEY (user_id, text_key)
          ) STRICT, WITHOUT ROWID;`,
  },
  {
    name: 'file-merchants-2-rows',
    // One of its payments, which may get another name in the ledger.
    sql: `ALTER TABLE file_merchants ADD COLUMN entry_id INTEGER REFERENCES ledger_entries ON DELETE SET NULL;
          CREATE INDEX file_merchants_by_entry ON file_merchants (entry_id);`,
  },
  {
    name: 'file-payments-1',
    // Beside the rows: one that was typed keeps the key under which its device may send it again.
    sql: `CREATE TABLE file_payments (
            user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
            payment_key TEXT NOT NULL,
            entry_id INTEGER NOT NULL REFERENCES ledger_entries ON DELETE CASCADE,
            PRIMARY KEY (user_id, payment_key)
          ) STRICT, WITHOUT ROWID;
          CREATE INDEX file_payments_by_entry ON file_payments (entry_id);`,
  },
  {
    name: 'file-payments-2-accounts',
    // Nobody knows any more which account's file brought an older one.
    sql: `ALTER TABLE file_payments ADD COLUMN card_in_file TEXT NOT NULL DEFAULT '';
          ALTER TABLE file_payments ADD COLUMN day INTEGER NOT NULL DEFAULT 0;
          INSERT OR IGNORE INTO file_payments (user_id, payment_key, entry_id)
          SELECT user_id, entry_key, id FROM ledger_entries WHERE entry_key GLOB 'csv:*';
          UPDATE file_payments SET day = (SELECT day FROM ledger_entries WHERE id = entry_id);
          UPDATE ledger_entries SET entry_key = NULL WHERE entry_key GLOB 'csv:*';`,
  },
  {
    name: 'bill-payees-1',
    sql: `CREATE TABLE bill_payees (
            user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
            payee TEXT NOT NULL,
            card TEXT NOT NULL,
            PRIMARY KEY (user_id, payee)
          ) STRICT, WITHOUT ROWID;`,
  },
  {
    name: 'file-payments-3-left-out',
    // One without a row was left out, or its row was deleted: the next file that tells of it doesn't bring it back.
    sql: `ALTER TABLE file_payments RENAME TO file_payments_with_rows;
          CREATE TABLE file_payments (
            user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
            payment_key TEXT NOT NULL,
            entry_id INTEGER REFERENCES ledger_entries ON DELETE SET NULL,
            card_in_file TEXT NOT NULL,
            day INTEGER NOT NULL,
            PRIMARY KEY (user_id, payment_key)
          ) STRICT, WITHOUT ROWID;
          INSERT INTO file_payments SELECT user_id, payment_key, entry_id, card_in_file, day FROM file_payments_with_rows;
          DROP TABLE file_payments_with_rows;
          CREATE INDEX file_payments_by_entry ON file_payments (entry_id);`,
  },
  {
    name: 'file-payments-4-payees',
    // What merchants were called was kept beside the payments, and whom cards' bills were paid to: each goes to a row of that name.
    functions: { payee_key: payeeKey },
    sql: `ALTER TABLE file_payments ADD COLUMN payee_key TEXT NOT NULL DEFAULT '';
          INSERT OR REPLACE INTO file_merchants (user_id, text_key, name) SELECT user_id, payee_key(payee), card FROM bill_payees;
          WITH named AS (
                 SELECT file_merchants.user_id, text_key,
                        iif((file_merchants.user_id, file_merchants.name) IN (SELECT user_id, name FROM ledger_entries),
                            file_merchants.name, ledger_entries.name) AS name
                 FROM file_merchants LEFT JOIN ledger_entries ON id = entry_id),
               texts AS (SELECT *, row_number() OVER (PARTITION BY user_id, name) AS number FROM named),
               payments AS (SELECT file_payments.user_id, payment_key, name,
                                   row_number() OVER (PARTITION BY file_payments.user_id, name ORDER BY id DESC) AS number
                            FROM file_payments JOIN ledger_entries ON id = entry_id)
          UPDATE file_payments SET payee_key = text_key FROM texts JOIN payments USING (user_id, name, number)
          WHERE file_payments.user_id = payments.user_id AND file_payments.payment_key = payments.payment_key;
          DROP TABLE file_merchants;
          DROP TABLE bill_payees;
          CREATE INDEX file_payments_of_payee ON file_payments (user_id, payee_key, entry_id);`,
  },
  {
    name: 'file-payments-5-payees',
    // The texts have gone, but an old key has all words that still name the payee. One without a space is a whole text, and stays that.
    functions: { key_again: (key) => payeeKey(key.replace(TAKER, '$& *')) },
    sql: `UPDATE file_payments SET payee_key = key_again(payee_key)
          WHERE payee_key GLOB '* *' AND key_again(payee_key) NOT IN ('', payee_key)`,
  },
];

/** A payment as a file has told of it. */
export interface NamedPayment {
  key: string;
  /** What the file calls the card of its account. */
  cardInFile: string;
  day: Day;
}

/** The ledger's row for it is one that the file brought, or one that was there before. */
export interface KeptPayment extends NamedPayment {
  entryId: number;
  payeeKey: string;
}

export function readFilePayment({ originalMerchant, date, amount, card, ledger, number }: Record<string, unknown>): FilePayment {
  return {
    originalMerchant: textOf(originalMerchant),
    date: textOf(date),
    amount: textOf(amount),
    card: textOf(card),
    ledger: (['Income', 'CreditRepay'] as const).find((each) => each === ledger) ?? 'Spending',
    number: Number.isSafeInteger(number) ? Math.max(0, Number(number)) : undefined,
  };
}

/** What the file says of payments, whatever the review has changed. */
export function readInFile(reviewed: readonly Record<string, unknown>[]): FilePayment[] {
  return numberEquals(reviewed.map((payment) => readFilePayment({ ...payment, ...recordOf(payment.inFile) })));
}

/**
 * Names a payment by what the bank said of it, for everything else may have changed since, and by its number among
 * equal ones. Its place in the file says nothing: the next file often begins with the end of the last one.
 */
export function keyOfPayment(payment: FilePayment, number?: number): string {
  return `csv:${createHash('sha256').update(nameOfPayment(payment, number)).digest('hex').slice(0, 40)}`;
}

export function namePayment(payment: FilePayment): Omit<KeptPayment, 'entryId'> {
  const named = payeeKey(payment.originalMerchant);
  return {
    key: keyOfPayment(payment),
    cardInFile: payment.card,
    day: parseDay(payment.date) ?? 0,
    // Of "TRANSFER 00123" the number alone says who was paid.
    payeeKey: namesSomebody(named) ? named : compactKey(payment.originalMerchant),
  };
}

/** From now on each row stands for its payment. */
export function keepPayments(store: Store, userId: number, payments: readonly KeptPayment[]): void {
  const save = store.prepare(
    `INSERT OR REPLACE INTO file_payments (user_id, payment_key, entry_id, card_in_file, day, payee_key)
     SELECT user_id, @key, id, @cardInFile, @day, @payeeKey FROM ledger_entries WHERE id = @entryId AND user_id = @userId`,
  );
  for (const payment of payments) save.run({ userId, ...payment });
}

/** What the user has taken out of a review stays out of the next one. */
export function leaveOut(store: Store, userId: number, payments: readonly NamedPayment[]): void {
  const save = store.prepare(
    'INSERT OR IGNORE INTO file_payments (user_id, payment_key, card_in_file, day) VALUES (@userId, @key, @cardInFile, @day)',
  );
  for (const { key, cardInFile, day } of payments) save.run({ userId, key, cardInFile, day });
}

/** What files have told of a row. */
export function findPaymentsOf(store: Store): (entryId: number) => NamedPayment[] {
  const find = store.prepare('SELECT payment_key AS key, card_in_file AS cardInFile, day FROM file_payments WHERE entry_id = ?');
  return (entryId) => find.all(entryId) as NamedPayment[];
}

/** What became of a payment that a file told of, by its name; undefined for a new one. */
export function findOutcome(store: Store, userId: number): (key: string) => 'file' | 'leftOut' | undefined {
  const named = store
    .prepare("SELECT iif(entry_id IS NULL, 'leftOut', 'file') FROM file_payments WHERE user_id = ? AND payment_key = ?")
    .pluck();
  return (key) => named.get(userId, key) as 'file' | 'leftOut' | undefined;
}
