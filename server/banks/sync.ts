import { randomUUID } from 'node:crypto';
import type { Pence } from '#domain/money';
import type { ServerContext } from '#server/core/context';
import { DAY_MS } from '#server/core/time';
import { isoDate, type BankAggregator, type BankTransaction, type IsoDate } from './aggregator';

const SYNC_EVERY_MS = 6 * 3_600_000;
const HISTORY_MS = 90 * DAY_MS;

export function nextSync(now: Date): string {
  return new Date(now.getTime() + SYNC_EVERY_MS).toISOString();
}

export function historyStart(now: Date): IsoDate {
  return isoDate(now.getTime() - HISTORY_MS);
}

/** Takes over what the bank shows of an account. Belongs into a transaction that raises `bankSync`. */
export function syncAccount(
  { store, now }: ServerContext,
  userId: number,
  accountId: string,
  { balance, transactions }: { balance: Pence; transactions: readonly BankTransaction[] },
): void {
  const keep = store.prepare(
    `INSERT INTO bank_records (import_id, user_id, account_id, bank_id, status, booked_on, valued_on, amount, currency, counterparty, reference,
                               import_state)
     SELECT @importId, user_id, id, @id, @status, @bookedOn, @valuedOn, @amount, currency, @counterparty, @reference,
            iif(@valuedOn < imports_from, 'baseline', 'new')
     FROM bank_accounts WHERE user_id = @userId AND id = @accountId
     ON CONFLICT (user_id, account_id, bank_id) DO UPDATE
     SET status = excluded.status, booked_on = excluded.booked_on, amount = excluded.amount`,
  );
  for (const transaction of transactions) keep.run({ ...transaction, importId: randomUUID(), userId, accountId });
  store
    .prepare(
      `UPDATE bank_accounts SET balance = @balance, last_success_at = @now, last_status = 'success', next_sync_at = iif(auto_sync, @next, NULL)
       WHERE user_id = @userId AND id = @accountId`,
    )
    .run({ balance, userId, accountId, now: now().toISOString(), next: nextSync(now()) });
}

/** Reads every account whose time has come, one after the other. */
export async function syncDueAccounts(context: ServerContext, aggregator: BankAggregator): Promise<void> {
  const due = context.store
    .prepare(
      `SELECT bank_accounts.user_id AS userId, bank_accounts.id AS accountId
       FROM bank_accounts JOIN bank_connections ON bank_connections.id = connection_id
       WHERE next_sync_at <= ? AND bank_connections.state = 'connected'`,
    )
    .all(context.now().toISOString()) as { userId: number; accountId: string }[];
  for (const { userId, accountId } of due) {
    try {
      const read = await aggregator.readAccount(accountId, historyStart(context.now()));
      context.changes.commit(userId, (raise) => {
        syncAccount(context, userId, accountId, read);
        raise('bankSync');
      });
    } catch (error) {
      console.error('A bank account could not be read; it is tried again later:', error);
      context.store
        .prepare("UPDATE bank_accounts SET last_status = 'failed', next_sync_at = ? WHERE user_id = ? AND id = ?")
        .run(nextSync(context.now()), userId, accountId);
    }
  }
}
