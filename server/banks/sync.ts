import { addDays, dayOf, type Day } from '#domain/dates';
import type { BankTransaction, StoredImportState } from '#server/bankPayments/bankRecord';
import { takeReading } from '#server/bankPayments/takeReading';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import { DAY_MS } from '#server/core/time';
import { BankReadError, type AccountReading, type BankAggregator, type KnownAccount } from './aggregator';
import { mailNewPayments } from './paymentMails';

const HOUR_MS = 3_600_000;
const SYNC_EVERY_MS = 6 * HOUR_MS;
const RETRY_AFTER_MS = HOUR_MS;
/** Without network, or with keys that are refused, nobody has troubled the bank: once it is mended, its accounts soon say so. */
const RETRY_SOON_MS = 5 * 60_000;
/** No bank asks for more: a later time was set while the clock was wrong. */
const LONGEST_REST_MS = DAY_MS;
const HISTORY_DAYS = 90;

export function nextSync(now: Date): string {
  return new Date(now.getTime() + SYNC_EVERY_MS).toISOString();
}

function historyStart(now: Date): Day {
  return addDays(dayOf(now), -HISTORY_DAYS);
}

interface SyncedAccount {
  currency: string;
  /** The day at the bank, which may be ahead of the user's. */
  linkedOn: Day;
  lastSuccessAt: string | null;
  isAfterPause: number;
  /** The latest day that waits for a decision about missed activity. */
  heldUntil: Day | null;
}

/**
 * Takes over what the bank shows of an account since `historyStart`. Belongs into a transaction that raises `bankSync`.
 * After a pause in access everything new is held back, until the user has said what becomes of it.
 */
function syncAccount(
  context: ServerContext,
  userId: number,
  accountId: string,
  { balance, transactions, since = historyStart(context.now()) }: AccountReading,
  raise: Raise,
): void {
  const { store, now } = context;
  const [at, today] = [now().toISOString(), dayOf(now())];
  const account = store.prepare(SYNCED_ACCOUNT).get({ userId, accountId, tomorrow: addDays(today, 1) }) as SyncedAccount;
  store
    .prepare(
      `UPDATE bank_accounts
       SET balance = ifnull(@balance, balance), last_success_at = @at, last_status = 'success', trouble = '', is_after_pause = 0,
           imports_from = @importsFrom, next_sync_at = iif(auto_sync, @next, NULL)
       WHERE user_id = @userId AND id = @accountId`,
    )
    .run({
      balance,
      userId,
      accountId,
      at,
      importsFrom: Math.min(account.linkedOn, today),
      next: nextSync(now()),
    });
  const stateOf = (transaction: BankTransaction) => firstState(account, transaction, today);
  const reading = { at, since, transactions, isFirst: account.lastSuccessAt === null };
  takeReading(context, userId, { id: accountId, currency: account.currency }, reading, stateOf, raise);
}

/** An account that was linked while the clock was ahead would take nothing for new until that day. */
const SYNCED_ACCOUNT = `
  SELECT currency, min(imports_from, @tomorrow) AS linkedOn, last_success_at AS lastSuccessAt, is_after_pause AS isAfterPause,
         (SELECT max(valued_on) FROM bank_records WHERE user_id = @userId AND account_id = @accountId AND import_state = 'held') AS heldUntil
  FROM bank_accounts WHERE user_id = @userId AND id = @accountId`;

/**
 * The opening balance holds what was paid by the day of linking. Of what the bank dates ahead on that day only the user knows
 * whether it is in there. All else is new, or was missed.
 */
function firstState(account: SyncedAccount, { valuedOn }: BankTransaction, today: Day): StoredImportState {
  const { linkedOn, lastSuccessAt, isAfterPause, heldUntil } = account;
  const isFirst = lastSuccessAt === null && !isAfterPause;
  if (valuedOn < Math.min(linkedOn, today) || (isFirst && valuedOn <= linkedOn)) return 'baseline';
  if (isFirst && linkedOn >= today) return 'needs_review';
  return isAfterPause || (heldUntil !== null && valuedOn <= heldUntil) ? 'held' : 'new';
}

/** Nobody asks for a renewal, which another service couldn't give: the keys may come back. */
const KEYS_GONE = 'The keys that this bank was linked with are gone: put them back, or disconnect it and connect it anew.';

interface DueAccount extends KnownAccount {
  userId: number;
  accountId: string;
  sourceId: string;
  connectionId: string;
  consentId: string;
  lastSuccessAt: string | null;
}

/** Reads every account whose time has come, one after the other, and mails what is new. `lose` hears of connections whose access has ended. */
export async function syncDueAccounts(
  context: ServerContext,
  aggregator: BankAggregator,
  lose: (connectionId: string) => void,
): Promise<void> {
  const now = context.now();
  const due = context.store
    .prepare(`${DUE_ACCOUNTS} AND (next_sync_at <= ? OR next_sync_at > ?)`)
    .all(now.toISOString(), new Date(now.getTime() + LONGEST_REST_MS).toISOString()) as DueAccount[];
  const ended: DueAccount[] = [];
  for (const account of due) {
    try {
      if (!aggregator.knows(account.consentId)) throw new BankReadError('unasked', KEYS_GONE);
      const reading = await aggregator.readAccount(account.sourceId, historyStart(context.now()), account);
      commitReading(context, account, reading);
    } catch (error) {
      if (error instanceof BankReadError && error.reason === 'ended') ended.push(account);
      else noteFailure(context, account, error);
    }
  }
  // All others have been read by now.
  for (const account of ended)
    if (isShutAlone(context, account)) noteFailure(context, account, shutAlone(now));
    else lose(account.connectionId);
  if (due.length > 0) await mailNewPayments(context);
}

/**
 * Some banks shut one of their accounts as soon as it is linked, and go on showing the others: to renew access would change
 * nothing. One that could be read for longer has lost it.
 */
function isShutAlone({ store }: ServerContext, { connectionId, lastSuccessAt }: DueAccount): boolean {
  return Boolean(
    store
      .prepare(
        `SELECT max(last_success_at) > max(@last, created_at) AND @last < strftime('%Y-%m-%dT%H:%M:%fZ', created_at, '+1 day')
         FROM bank_connections JOIN bank_accounts ON connection_id = bank_connections.id WHERE bank_connections.id = @connectionId`,
      )
      .pluck()
      .get({ last: lastSuccessAt ?? '', connectionId }),
  );
}

function shutAlone(now: Date): BankReadError {
  const retryAt = new Date(now.getTime() + DAY_MS);
  return new BankReadError('unavailable', 'The bank shows its other accounts, but not this one.', retryAt);
}

const DUE_ACCOUNTS = `
  SELECT bank_accounts.user_id AS userId, bank_accounts.id AS accountId, source_id AS sourceId, connection_id AS connectionId, consent_id AS consentId,
         last_success_at AS lastSuccessAt, bank_accounts.institution_id AS institutionId, currency
  FROM bank_accounts JOIN bank_connections ON bank_connections.id = connection_id
  WHERE bank_connections.state = 'connected'`;

function commitReading(context: ServerContext, account: DueAccount, reading: AccountReading): void {
  const { userId, accountId } = account;
  context.changes.commit(userId, (raise) => {
    // The bank took its time: the account may have gone meanwhile, or been read by a newer request.
    const stored = context.store.prepare(`${DUE_ACCOUNTS} AND bank_accounts.user_id = ? AND bank_accounts.id = ?`).get(userId, accountId);
    if ((stored as DueAccount | undefined)?.lastSuccessAt !== account.lastSuccessAt) return;
    syncAccount(context, userId, accountId, reading, raise);
    raise('bankSync');
  });
}

/** How long a bank is left alone after a failure. */
function restAfter(error: unknown, lastSuccessAt: string | null, now: Date): number {
  if (error instanceof BankReadError && error.reason === 'unasked') return RETRY_SOON_MS;
  if (!(error instanceof BankReadError && error.retryAt)) return RETRY_AFTER_MS;
  const wishedMs = error.retryAt.getTime() - now.getTime();
  if (error.reason === 'limited' || !lastSuccessAt) return wishedMs;
  // After some failures in a row a service may shut an account out: the longer a bank has been down, the longer it has its rest.
  return Math.max(wishedMs, Math.min((now.getTime() - Date.parse(lastSuccessAt)) / 2, LONGEST_REST_MS));
}

function noteFailure({ changes, store, now }: ServerContext, { userId, accountId, lastSuccessAt }: DueAccount, error: unknown): void {
  const isExplained = error instanceof BankReadError;
  if (!isExplained) console.error('A bank account could not be read; it is tried again later:', error);
  const status = isExplained && error.reason === 'limited' ? 'quota_blocked' : 'failed';
  const words = isExplained ? error.message : 'Lumeto could not read what the bank has answered.';
  // What never came as far as the bank is mostly up to the user.
  const trouble = isExplained && error.reason === 'unasked' ? words : `${words} Lumeto asks again by itself.`;
  const retryAt = new Date(now().getTime() + restAfter(error, lastSuccessAt, now()));
  changes.commit(userId, (raise) => {
    store
      .prepare('UPDATE bank_accounts SET last_status = ?, trouble = ?, next_sync_at = iif(auto_sync, ?, NULL) WHERE user_id = ? AND id = ?')
      .run(status, trouble, retryAt.toISOString(), userId, accountId);
    raise('bankSync');
  });
}
