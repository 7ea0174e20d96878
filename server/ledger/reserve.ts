import type { Store } from '#server/core/database';
import type { ReserveMovement } from './engines/reserve';

/** Newest first. */
export function readReserve(store: Store, userId: number): ReserveMovement[] {
  return store
    .prepare('SELECT id, day, pence, name FROM reserve_movements WHERE user_id = ? ORDER BY day DESC, id DESC')
    .all(userId) as ReserveMovement[];
}

/** Answers the movement's id. */
export function addReserveMovement(store: Store, userId: number, movement: Omit<ReserveMovement, 'id'>): number {
  const { lastInsertRowid } = store
    .prepare('INSERT INTO reserve_movements (user_id, day, pence, name) VALUES (?, ?, ?, ?)')
    .run(userId, movement.day, movement.pence, movement.name);
  return Number(lastInsertRowid);
}
