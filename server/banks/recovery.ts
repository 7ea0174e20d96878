import { addDays, formatIsoDay, type Day } from '#domain/dates';
import type { BankRecovery, RecoveryChoice } from '#domain/banks';
import type { StoredImportState } from '#server/bankPayments/bankRecord';
import { matchRecovered } from '#server/bankPayments/matchAgain';
import { SETTLES_WITHIN_DAYS } from '#server/bankPayments/compareRecords';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { Refusal } from '#server/core/refusal';

/** What missed payments become. Those to be imported are sorted then as if they had just come. */
const stateAfter: Record<RecoveryChoice, StoredImportState> = { import: 'new', review: 'needs_review', ignore: 'ignored' };

/** The missed activity that waits for the user's choice, if there is any. */
export function readRecovery(store: Store, connectionId: string): BankRecovery | undefined {
  const missed = store
    .prepare(
      `SELECT valued_on AS fromDay, account_id AS accountId
       FROM bank_records JOIN bank_accounts ON bank_accounts.user_id = bank_records.user_id AND bank_accounts.id = account_id
       WHERE connection_id = ? AND import_state = 'held' ORDER BY valued_on LIMIT 1`,
    )
    .get(connectionId) as { fromDay: Day; accountId: string } | undefined;
  return missed && { fromDate: formatIsoDay(missed.fromDay), accountId: missed.accountId };
}

/**
 * A card that is replaced by another one comes as a new account, whose first reading shows what was paid in between. What the
 * card's former account hasn't told of is missed, as after days without access. Which card it is may be said before that
 * reading or after it.
 */
export function holdMissed(store: Store, userId: number, accountId: string, raise: Raise): void {
  const former = store.prepare(FORMER_ACCOUNT).get({ userId, accountId }) as FormerAccount | undefined;
  if (!former || store.prepare(SUCCESSOR).get({ userId, accountId, ...former })) return;
  // Of what was pending when the card went some is older than the last purchase that was booked by then.
  const since = Math.max(former.firstOn, addDays(former.lastOn, -SETTLES_WITHIN_DAYS));
  if (store.prepare(HOLD_UNTOLD).run({ userId, accountId, formerId: former.id, since }).changes > 0) raise('banks');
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

/** Another account that was linked since has taken its place already. */
const SUCCESSOR = `
  SELECT 1 FROM bank_accounts
  WHERE user_id = @userId AND id <> @accountId AND connection_id IS NOT NULL AND configured_card = @card AND imports_from >= @lastOn`;

const HOLD_UNTOLD = `
  UPDATE bank_records SET import_state = 'held', opening = NULL
  WHERE user_id = @userId AND account_id = @accountId AND import_state = 'baseline' AND valued_on >= @since
    AND (valued_on, amount, payee_key) NOT IN (
      SELECT valued_on, amount, payee_key FROM bank_records
      WHERE user_id = @userId AND account_id = @formerId AND (status = 'booked' OR entry_id IS NOT NULL))`;

/** The choice holds for all accounts of the connection; once it is made, another changes nothing. */
export function recover(context: ServerContext, userId: number, connectionId: string, choice: unknown, raise: Raise): void {
  const { store } = context;
  if (choice !== 'import' && choice !== 'review' && choice !== 'ignore') throw new Refusal('This choice could not be read.');
  const isLinked = store
    .prepare("SELECT 1 FROM bank_connections WHERE id = ? AND user_id = ? AND state = 'connected'")
    .get(connectionId, userId);
  if (!isLinked) throw new Refusal('This bank is not linked any more. Reconnect it to recover missed transactions.');
  const recovered = store
    .prepare(
      `UPDATE bank_records SET import_state = ?, is_manual = ?
       WHERE import_state = 'held' AND user_id = ? AND account_id IN (SELECT id FROM bank_accounts WHERE connection_id = ?)
       RETURNING import_id`,
    )
    .pluck()
    .all(stateAfter[choice], choice === 'review' ? 1 : 0, userId, connectionId) as string[];
  if (choice !== 'ignore') matchRecovered(context, userId, recovered, choice === 'import', raise);
}
