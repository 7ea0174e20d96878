import { expect, test } from 'vitest';
import { inOrder, openStore, takeStep } from '#server/core/database';
import { ledgerMigrations } from '#server/ledger/tables';
import { loanMigrations } from '#server/planning/loans/tables';
import { bankMigrations } from './tables';

test('days that were stored as texts become the ledger’s, and payments go on being counted', () => {
  const users = { name: 'users', sql: 'CREATE TABLE users (id INTEGER PRIMARY KEY) STRICT' };
  const steps = [users, ...inOrder([...ledgerMigrations, ...loanMigrations, ...bankMigrations])];
  const days = steps.findIndex(({ name }) => name === 'banks-14-days');
  const store = openStore(':memory:', steps.slice(0, days));
  store.pragma('foreign_keys = OFF');
  store.exec(`INSERT INTO removed_bank_accounts VALUES (1, 'monzo', '2026-05-01');
              INSERT INTO bank_records (import_id, user_id, account_id, status, booked_on, valued_on, pending_on, amount, currency, counterparty,
                                        reference, import_state)
              VALUES ('one', 1, 'monzo', 'booked', '2026-12-31', '2026-12-29', '2026-12-29', -850, 'GBP', 'TESCO', '', 'new')`);
  for (const step of steps.slice(days)) takeStep(store, step);
  expect(store.prepare('SELECT booked_on, valued_on, pending_on, confirmed_on FROM bank_records').raw().all()).toEqual([
    [20261231, 20261229, 20261229, null],
  ]);
  expect(store.prepare('SELECT imports_from FROM removed_bank_accounts').pluck().all()).toEqual([20260501]);
  store.exec("UPDATE bank_records SET import_state = 'ignored'");
  expect(store.prepare('SELECT import_state, count FROM bank_standings ORDER BY 1').raw().all()).toEqual([
    ['ignored', 1],
    ['new', 0],
  ]);
});
