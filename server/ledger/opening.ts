import { dayOf } from '#domain/dates';
import { BASELINE } from '#domain/ledger/entry';
import type { Pence } from '#domain/money';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { addEntry } from './entries';
import { addReserveMovement, OPENING_DAY } from './reserve';

/** What a new user starts with. The part put aside comes out of the whole. */
export function addOpeningBalance({ store, now }: ServerContext, userId: number, opening: { baseline: Pence; reserve: Pence }): void {
  const day = dayOf(now());
  addEntry(store, userId, { ledger: 'Income', day, pence: opening.baseline, name: BASELINE, category: BASELINE });
  if (opening.reserve > 0) addReserveMovement(store, userId, { day, pence: opening.reserve, name: 'Emergency Fund' });
}

export function openingBalance(store: Store, userId: number): Pence | undefined {
  return store
    .prepare(`SELECT pence FROM ledger_entries WHERE user_id = ? AND ledger = 'Income' AND name = '${BASELINE}' ORDER BY id LIMIT 1`)
    .pluck()
    .get(userId) as Pence | undefined;
}

/**
 * The opening balance was counted after these payments, so they leave the main account as it is; but not for as long as one has a
 * later day. A purchase that is spread over months goes by the id and the day of its first row.
 */
export function leaveToOpening(store: Store, userId: number, ids: readonly number[]): void {
  store
    .prepare(
      `UPDATE ledger_entries
       SET in_opening = iif(ifnull((SELECT first_day FROM ledger_spreads WHERE id = spread_id), day) <= ${OPENING_DAY}, 1, -1)
       WHERE user_id = @userId AND ifnull(spread_id, id) IN (SELECT value FROM json_each(@ids))`,
    )
    .run({ userId, ids: JSON.stringify(ids) });
}
