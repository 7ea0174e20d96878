import { formatIsoDay, type Day } from '#domain/dates';
import type { BankRecovery, RecoveryChoice } from '#domain/banks';
import type { StoredImportState } from '#server/bankPayments/bankRecord';
import { matchRecovered } from '#server/bankPayments/matchAgain';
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
