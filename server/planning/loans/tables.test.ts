import { expect, test } from 'vitest';
import { openStore } from '#server/core/database';
import { ledgerMigrations } from '#server/ledger/tables';
import { loanMigrations } from './tables';

test('a ledger from before the opening balance had a sign keeps its rows with all that belongs to them', () => {
  const store = openStore(':memory:', [...ledgerMigrations, ...loanMigrations.slice(0, 2)]);
  store.pragma('foreign_keys = OFF');
  store.exec(`INSERT INTO ledger_entries (user_id, ledger, day, pence, name, category) VALUES
                (1, 'Income', 20260101, 850000, 'baseline', 'baseline'), (1, 'Spending', 20260102, 450, 'Costa', 'Coffee');
              INSERT INTO ledger_imports VALUES (2, 1, 'b1', 'Monzo', 'automatic', '2026-01-02', NULL);`);
  store.pragma('foreign_keys = ON');
  for (const { sql } of loanMigrations.slice(2)) store.exec(sql);
  expect(store.prepare('SELECT pence FROM ledger_entries ORDER BY id').pluck().all()).toEqual([850_000, 450]);
  expect(store.prepare('SELECT entry_id FROM ledger_imports').pluck().all()).toEqual([2]);
  const set = store.prepare('UPDATE ledger_entries SET pence = -1 WHERE id = ?');
  expect(set.run(1).changes).toBe(1);
  expect(() => set.run(2)).toThrow('CHECK');
});
