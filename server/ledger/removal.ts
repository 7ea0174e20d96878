import type { Raise } from '#server/core/changes';
import type { Store } from '#server/core/database';

/** Takes rows out of the ledger for good. What a bank reported of them is not imported again. */
export function removeEntries(store: Store, ids: readonly number[], raise: Raise): void {
  const list = JSON.stringify(ids);
  const freed = store
    .prepare(
      `UPDATE bank_records
       SET import_state = 'ignored', entry_id = NULL, role = NULL, question = NULL, dismissed = iif(gone_at IS NULL, NULL, 'gone')
       WHERE entry_id IN (SELECT value FROM json_each(?))`,
    )
    .run(list);
  if (freed.changes > 0 || areImported(store, list)) raise('bankSync');
  deleteRows(store, 'ledger_entries', list);
  raise('transactions');
}

export function removeReserveMovement(store: Store, id: number): void {
  deleteRows(store, 'reserve_movements', JSON.stringify([id]));
}

/** Their keys stay: a device that never heard the answer to one sends it again. */
function deleteRows(store: Store, table: 'ledger_entries' | 'reserve_movements', list: string): void {
  const rows = `FROM ${table} WHERE id IN (SELECT value FROM json_each(?))`;
  store.prepare(`INSERT OR IGNORE INTO deleted_entries SELECT user_id, entry_key ${rows} AND entry_key IS NOT NULL`).run(list);
  store.prepare(`DELETE ${rows}`).run(list);
}

/** Whether a bank reported any of these rows; `list` is their ids as JSON. */
export function areImported(store: Store, list: string): boolean {
  return store.prepare('SELECT 1 FROM ledger_imports WHERE entry_id IN (SELECT value FROM json_each(?)) LIMIT 1').get(list) !== undefined;
}
