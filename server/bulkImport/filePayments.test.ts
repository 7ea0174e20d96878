import { expect, test } from 'vitest';
import { inOrder, openStore, takeStep } from '#server/core/database';
import { ledgerMigrations } from '#server/ledger/tables';
import { loanMigrations } from '#server/planning/loans/tables';
import { filePaymentsMigrations } from './filePayments';

test('what merchants were called while names stood beside the payments is known by the payments now', () => {
  const users = { name: 'users', sql: 'CREATE TABLE users (id INTEGER PRIMARY KEY) STRICT; INSERT INTO users VALUES (1)' };
  const steps = [users, ...inOrder([...ledgerMigrations, ...loanMigrations, ...filePaymentsMigrations])];
  const payees = steps.findIndex(({ name }) => name === 'file-payments-4-payees');
  const store = openStore(':memory:', steps.slice(0, payees));
  const addRow = store.prepare(
    "INSERT INTO ledger_entries (id, user_id, ledger, day, pence, name) VALUES (?, 1, 'Spending', 20260501, 340, ?)",
  );
  const addPayment = store.prepare("INSERT INTO file_payments VALUES (1, 'payment ' || ?, ?, 'Monzo', 20260501)");
  // The third has got another name since.
  for (const [index, name] of ['Lunch', 'Lunch', 'Bread', 'Amex'].entries()) {
    addRow.run(index, name);
    addPayment.run(index, index);
  }
  store.exec(`INSERT INTO file_merchants VALUES (1, 'pretamanger221', 'Lunch', 1), (1, 'pretamanger1043', 'Lunch', 1), (1, 'kamps', 'Bakery', 2),
                                                (1, 'gone', 'Gone', NULL);
              INSERT INTO bill_payees VALUES (1, 'newday ltd', 'Amex')`);
  takeStep(store, steps[payees]);
  const named = store
    .prepare('SELECT payee_key, name FROM file_payments JOIN ledger_entries ON id = entry_id ORDER BY payee_key')
    .raw()
    .all();
  expect(named).toEqual([
    ['kamps', 'Bread'],
    ['newday', 'Amex'],
    ['pretamanger1043', 'Lunch'],
    ['pretamanger221', 'Lunch'],
  ]);
});
