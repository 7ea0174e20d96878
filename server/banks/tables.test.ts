import { expect, test } from 'vitest';
import { inOrder, openStore, takeStep } from '#server/core/database';
import { ledgerMigrations } from '#server/ledger/tables';
import { loanMigrations } from '#server/planning/loans/tables';
import { bankMigrations } from './tables';

/** The tables as they were before a step, and that with all that came since. */
function openBefore(name: string) {
  const users = { name: 'users', sql: 'CREATE TABLE users (id INTEGER PRIMARY KEY) STRICT' };
  const steps = [users, ...inOrder([...ledgerMigrations, ...loanMigrations, ...bankMigrations])];
  const first = steps.findIndex((step) => step.name === name);
  const store = openStore(':memory:', steps.slice(0, first));
  store.pragma('foreign_keys = OFF');
  return { store, later: steps.slice(first) };
}

test('days that were stored as texts become the ledger’s, and payments go on being counted', () => {
  const { store, later } = openBefore('banks-14-days');
  store.exec(`INSERT INTO removed_bank_accounts VALUES (1, 'monzo', '2026-05-01');
              INSERT INTO bank_records (import_id, user_id, account_id, status, booked_on, valued_on, pending_on, amount, currency, counterparty,
                                        reference, import_state)
              VALUES ('one', 1, 'monzo', 'booked', '2026-12-31', '2026-12-29', '2026-12-29', -850, 'GBP', 'TESCO', '', 'new')`);
  for (const step of later) takeStep(store, step);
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

test('what somebody said they owe on a card still holds, though its former account counts no more', () => {
  const { store, later } = openBefore('banks-23-former-accounts');
  store.exec(`INSERT INTO bank_accounts (id, user_id, institution_id, institution_name, name, configured_card, timezone, currency, imports_from)
              SELECT value, 1, '', '', '', 'Amex', '', 'GBP', 20260501 FROM json_each('["former", "new"]');
              INSERT INTO balances_before (user_id, account_id, day, pence, told_by) VALUES (1, 'new', 20260601, -80000, 7), (1, 'new', 20260601, -84000, NULL);
              INSERT INTO bank_records (import_id, user_id, account_id, status, booked_on, valued_on, amount, currency, counterparty, reference, import_state)
              VALUES ('kept', 1, 'former', 'booked', 20260510, 20260510, -4000, 'GBP', 'TESCO', '', 'imported'),
                     ('own', 1, 'new', 'booked', 20260602, 20260602, -700, 'GBP', 'TESCO', '', 'imported')`);
  for (const step of later) takeStep(store, step);
  expect(store.prepare('SELECT pence, told_by FROM balances_before').raw().all()).toEqual([[-84000, 7]]);
});
