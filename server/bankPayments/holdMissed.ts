import { addDays, type Day } from '#domain/dates';
import type { Raise } from '#server/core/changes';
import type { Store } from '#server/core/database';
import { SETTLES_WITHIN_DAYS } from './compareRecords';

/**
 * A card that is replaced by another one comes as a new account, whose first reading shows what was paid in between. What the
 * card's former account hasn't told of is missed, as after days without access. Which card it is may be said before that
 * reading or after it.
 */
export function holdMissed(store: Store, userId: number, accountId: string, raise: Raise): void {
  const former = findFormerAccount(store, userId, accountId);
  if (!former || store.prepare(SUCCESSOR).get({ userId, accountId, ...former })) return;
  // Of what was pending when the card went some is older than the last purchase that was booked by then.
  const since = Math.max(former.firstOn, addDays(former.lastOn, -SETTLES_WITHIN_DAYS));
  if (store.prepare(HOLD_UNTOLD).run({ userId, accountId, formerId: former.id, since }).changes > 0) raise('banks');
}

export function findFormerAccount(store: Store, userId: number, accountId: string): FormerAccount | undefined {
  return store.prepare(FORMER_ACCOUNT).get({ userId, accountId }) as FormerAccount | undefined;
}

/** It has paid with the same card, and isn't linked any more. */
interface FormerAccount {
  id: string;
  card: string;
  /** The days of its first and last purchase. */
  firstOn: Day;
  lastOn: Day;
}

const FORMER_ACCOUNT = `
  SELECT account_id AS id, card, min(valued_on) AS firstOn, max(valued_on) AS lastOn
  FROM bank_records JOIN ledger_entries ON ledger_entries.id = entry_id
  WHERE bank_records.user_id = @userId AND ledger = 'Spending'
    AND card = (SELECT configured_card FROM bank_accounts WHERE user_id = @userId AND id = @accountId)
    AND account_id NOT IN (SELECT id FROM bank_accounts WHERE user_id = @userId AND (connection_id IS NOT NULL OR id = @accountId))
  GROUP BY account_id ORDER BY lastOn DESC LIMIT 1`;

/** Another account that was linked since has taken its place already, or both have paid with the card side by side. */
const SUCCESSOR = `
  SELECT 1 FROM bank_accounts
  WHERE user_id = @userId AND connection_id IS NOT NULL AND configured_card = @card
    AND iif(id = @accountId, imports_from <= @lastOn, imports_from >= @lastOn)`;

const HOLD_UNTOLD = `
  UPDATE bank_records SET import_state = 'held', opening = NULL
  WHERE user_id = @userId AND account_id = @accountId AND import_state = 'baseline' AND valued_on >= @since
    AND (valued_on, amount, payee_key) NOT IN (
      SELECT valued_on, amount, payee_key FROM bank_records
      WHERE user_id = @userId AND account_id = @formerId AND (status = 'booked' OR entry_id IS NOT NULL))`;
