import { expect, test } from 'vitest';
import { inOrder, openStore } from '#server/core/database';
import { loanMigrations } from '#server/planning/loans/tables';
import { ledgerMigrations } from './tables';

test('a ledger from before the opening balance had a sign keeps its rows with all that belongs to them', () => {
  const users = { name: 'users', sql: 'CREATE TABLE users (id INTEGER PRIMARY KEY) STRICT' };
  const steps = [users, ...inOrder([...ledgerMigrations, ...loanMigrations])];
  const signed = steps.findIndex(({ name }) => name === 'loans-4-signed-opening-balance');
  const store = openStore(':memory:', steps.slice(0, signed));
  store.pragma('foreign_keys = OFF');
  store.exec(`INSERT INTO ledger_entries (user_id, ledger, day, pence, name, category) VALUES
                (1, 'Income', 20260101, 850000, 'baseline', 'baseline'), (1, 'Spending', 20260102, 450, 'Costa', 'Coffee');
              INSERT INTO ledger_imports VALUES (2, 1, 'b1', 'Monzo', 'automatic', '2026-01-02', NULL);`);
  store.pragma('foreign_keys = ON');
  for (const { sql } of steps.slice(signed)) store.exec(sql);
  expect(store.prepare('SELECT pence FROM ledger_entries ORDER BY id').pluck().all()).toEqual([850_000, 450]);
  expect(store.prepare('SELECT entry_id FROM ledger_imports').pluck().all()).toEqual([2]);
  const set = store.prepare('UPDATE ledger_entries SET pence = -1 WHERE id = ?');
  expect(set.run(1).changes).toBe(1);
  expect(() => set.run(2)).toThrow('CHECK');
});
