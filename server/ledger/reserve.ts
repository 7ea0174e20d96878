import { BASELINE } from '#domain/ledger/entry';
import type { Pence } from '#domain/money';
import type { Store } from '#server/core/database';
import type { ReserveMovement } from './engines/reserve';

/** Newest first. */
export function readReserve(store: Store, userId: number): ReserveMovement[] {
  const rows = store
    .prepare(
      `SELECT id, day, pence, name, entry_key IS NULL AND name = 'Emergency Fund' AND day = ${OPENING_DAY} AS isOpening
       FROM reserve_movements WHERE user_id = @userId ORDER BY day DESC, id DESC`,
    )
    .all({ userId }) as (ReserveMovement & { isOpening: unknown })[];
  return rows.map((row) => ({ ...row, isOpening: Boolean(row.isOpening) }));
}

/** What was there at first has no key: nobody sent it as an entry. The ledger begins with it, so no index finds it sooner. */
export const OPENING_DAY = `(SELECT day FROM ledger_entries
  WHERE +user_id = @userId AND ledger = 'Income' AND lower(name) = '${BASELINE}' AND lower(category) = '${BASELINE}' ORDER BY id LIMIT 1)`;

/** What each savings account has brought along, until the user has changed the opening balance. */
export function savedAtOpening(store: Store, userId: number): { reserveId: number; institutionId: string; place: string; pence: Pence }[] {
  return store
    .prepare(
      `SELECT reserve_id AS reserveId, institution_id AS institutionId, institution_name AS place, pence
       FROM bank_accounts JOIN reserve_movements ON reserve_movements.id = reserve_id
       WHERE bank_accounts.user_id = ? ORDER BY reserve_id`,
    )
    .all(userId) as ReturnType<typeof savedAtOpening>;
}

/** Whether somebody has typed deposits of just this sum: one of them, or all together. */
export function hasDeposited(store: Store, userId: number, pence: Pence): boolean {
  const find = store.prepare(
    `SELECT max(pence = @pence) OR sum(pence) = @pence FROM reserve_movements
     WHERE user_id = @userId AND pence > 0 AND entry_key NOT LIKE 'bank:%'`,
  );
  return find.pluck().get({ userId, pence }) === 1;
}

/** Answers the movement's id. */
export function addReserveMovement(store: Store, userId: number, movement: Omit<ReserveMovement, 'id' | 'isOpening'>): number {
  const { lastInsertRowid } = store
    .prepare('INSERT INTO reserve_movements (user_id, day, pence, name) VALUES (?, ?, ?, ?)')
    .run(userId, movement.day, movement.pence, movement.name);
  return Number(lastInsertRowid);
}
