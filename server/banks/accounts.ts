import { createHash } from 'node:crypto';
import { RESERVE, type BankAccount } from '#domain/banks';
import { mentions } from '#domain/ledger/bankPayments';
import { fromPence, type Pence } from '#domain/money';
import { correctCard } from '#server/bankPayments/correctCard';
import { holdMissed } from '#server/bankPayments/holdMissed';
import { holdUntyped } from '#server/bankPayments/holdUntyped';
import { Household } from '#server/bankPayments/household';
import { matchWaiting } from '#server/bankPayments/matchAgain';
import { bringSavings, releaseUndecided } from '#server/bankPayments/savings';
import { startWork } from '#server/bankPayments/work';
import { readMappings } from '#server/bankReview/mappings';
import { countRecords } from '#server/bankReview/reviewList';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { Refusal } from '#server/core/refusal';
import { readCards } from '#server/ledger/cards';
import { bankDay, type GrantedAccount } from './aggregator';
import { isPracticeBank } from './sandbox/sandbox';
import type { BankConnection } from './storedConnections';
import { nextSync } from './sync';

interface AccountRow {
  id: string;
  institution_id: string;
  institution_name: string;
  name: string;
  configured_card: string | null;
  auto_sync: number;
  auto_import: number;
  timezone: string;
  currency: string;
  balance: Pence | null;
  next_sync_at: string | null;
  last_success_at: string | null;
  last_status: string | null;
  trouble: string;
  connection_state: string | null;
  ends_at: string | null;
}

export function readBankAccounts(store: Store, userId: number): BankAccount[] {
  const rows = store
    .prepare(
      `SELECT bank_accounts.*, bank_connections.state AS connection_state, bank_connections.ends_at
       FROM bank_accounts LEFT JOIN bank_connections ON bank_connections.id = connection_id
       WHERE bank_accounts.user_id = ? ORDER BY bank_accounts.rowid`,
    )
    .all(userId) as AccountRow[];
  const household = new Household(store, userId);
  return rows.map((row) => toAccount(household, row));
}

/** Puts granted accounts under their connection, due to be read; those known from an earlier one keep their settings and records. */
export function attachAccounts({ store, now }: ServerContext, connection: BankConnection, accounts: readonly GrantedAccount[]): void {
  const attach = store.prepare(
    `INSERT INTO bank_accounts (id, source_id, number_key, user_id, connection_id, institution_id, institution_name, name, timezone, currency, imports_from,
                                is_after_pause, next_sync_at)
     VALUES (@id, @sourceId, @numberKey, @userId, @connectionId, @institutionId, @institutionName, @name, '', @currency, ifnull(@removedFrom, @today),
             @removedFrom IS NOT NULL, @now)
     ON CONFLICT DO UPDATE
     SET connection_id = excluded.connection_id, source_id = excluded.source_id, number_key = excluded.number_key,
         institution_id = excluded.institution_id, institution_name = excluded.institution_name, next_sync_at = iif(auto_sync, excluded.next_sync_at, NULL),
         is_after_pause = last_success_at IS NOT NULL OR excluded.is_after_pause,
         imports_from = iif(last_success_at IS NULL, excluded.imports_from, imports_from)`,
  );
  const findRemoved = store.prepare('SELECT imports_from FROM removed_bank_accounts WHERE user_id = ? AND account_id = ?').pluck();
  const { userId, institutionId } = connection;
  for (const { id: sourceId, number, name, currency, timeZone: bankZone } of accounts) {
    const id = findKnownAccount(store, connection, { id: sourceId, number }) ?? accountIdOf(institutionId, number);
    attach.run({
      id,
      numberKey: digest([number]),
      removedFrom: findRemoved.get(userId, id) ?? null,
      sourceId,
      userId,
      connectionId: connection.id,
      institutionId,
      institutionName: connection.name,
      name,
      currency,
      today: bankDay(now(), bankZone),
      now: now().toISOString(),
    });
  }
}

interface KnownRow {
  id: string;
  sourceId: string;
  numberKey: string;
  institutionId: string;
  bank: string;
}

/** Services list some banks under several names: the account of another entry is the same one if its number is. */
function findKnownAccount(
  store: Store,
  { userId, institutionId, name }: BankConnection,
  { id, number }: Pick<GrantedAccount, 'id' | 'number'>,
): string | undefined {
  const rows = store
    .prepare(
      `SELECT id, source_id AS sourceId, number_key AS numberKey, institution_id AS institutionId, institution_name AS bank
       FROM bank_accounts WHERE user_id = ?`,
    )
    .all(userId) as KnownRow[];
  const hasNumber = (row: KnownRow) => row.numberKey === digest([number]) || row.id === accountIdOf(row.institutionId, number);
  const isOfBank = ({ bank }: KnownRow) => bank === name || mentions(bank, name) || mentions(name, bank);
  const known =
    rows.find((row) => row.sourceId === id) ??
    rows.find((row) => row.id === accountIdOf(institutionId, number)) ??
    rows.find((row) => hasNumber(row) && isOfBank(row));
  return known?.id;
}

/** The same account has the same id whenever it is linked, also after it was gone for good, or through another service that names its bank otherwise. */
export function accountIdOf(institutionId: string, number: string): string {
  const isIban = /^[A-Z]{2}\d{2}[\dA-Z]{11,30}\b/.test(number);
  return digest(isIban ? [number] : [institutionId, number]);
}

function digest(parts: readonly string[]): string {
  return createHash('sha256').update(JSON.stringify(parts)).digest('hex').slice(0, 32);
}

/**
 * Forgets a bank's accounts, also those that its last consent left out. What became a ledger row or was decided against
 * stays known, and so does the day since which payments count, so that none is missed or imported twice when the bank is
 * linked again; so do accounts for which the user has rules (2 marks one that was deleted or refused).
 */
export function dropAccounts(store: Store, { id, userId, institutionId }: BankConnection): void {
  const ofBank = 'user_id = @userId AND (connection_id = @id OR (connection_id IS NULL AND institution_id = @institutionId))';
  const dropped = store.prepare(`SELECT id FROM bank_accounts WHERE ${ofBank}`).pluck().all({ id, userId, institutionId });
  store
    .prepare(
      `INSERT OR REPLACE INTO removed_bank_accounts SELECT user_id, id, imports_from FROM bank_accounts
       WHERE ${ofBank} AND last_success_at IS NOT NULL
       AND EXISTS (SELECT 1 FROM bank_records WHERE user_id = @userId AND account_id = bank_accounts.id AND import_state <> 'baseline')`,
    )
    .run({ id, userId, institutionId });
  // Somebody's own word holds, also if the bank is linked anew. What another account has still tells only a part of what is owed.
  store
    .prepare(
      `UPDATE ledger_entries SET source = NULL
       WHERE user_id = @userId AND ledger = 'CreditRepay' AND category = 'baseline'
         AND card IN (SELECT configured_card FROM bank_accounts WHERE ${ofBank})
         AND (source = 'manual' OR card IN (SELECT configured_card FROM bank_accounts WHERE user_id = @userId AND NOT (${ofBank})))`,
    )
    .run({ id, userId, institutionId });
  // What savings have brought along is a practice bank's invention, or comes back with the next link.
  store
    .prepare(`DELETE FROM reserve_movements WHERE id IN (SELECT reserve_id FROM bank_accounts WHERE ${ofBank})`)
    .run({ id, userId, institutionId });
  // Rules for made-up payments would only keep their account listed.
  if (isPracticeBank(institutionId))
    store
      .prepare(`DELETE FROM bank_mappings WHERE user_id = @userId AND account_id IN (SELECT id FROM bank_accounts WHERE ${ofBank})`)
      .run({ id, userId, institutionId });
  store
    .prepare(
      `DELETE FROM bank_accounts WHERE ${ofBank}
       AND NOT EXISTS (SELECT 1 FROM bank_mappings WHERE user_id = @userId AND account_id = bank_accounts.id AND is_paused < 2)`,
    )
    .run({ id, userId, institutionId });
  store
    .prepare(`UPDATE bank_accounts SET connection_id = NULL, last_success_at = NULL, next_sync_at = NULL WHERE ${ofBank}`)
    .run({ id, userId, institutionId });
  store
    .prepare('DELETE FROM balances_before WHERE user_id = ? AND account_id IN (SELECT value FROM json_each(?))')
    .run(userId, JSON.stringify(dropped));
  store
    .prepare(
      `DELETE FROM bank_records WHERE entry_id IS NULL AND user_id = ? AND account_id IN (SELECT value FROM json_each(?))
       AND NOT (import_state IN ('baseline', 'ignored', 'superseded') AND EXISTS (
         SELECT 1 FROM removed_bank_accounts AS removed
         WHERE removed.user_id = bank_records.user_id AND removed.account_id = bank_records.account_id AND imports_from <= valued_on))`,
    )
    .run(userId, JSON.stringify(dropped));
}

/** Ends the link to a bank's accounts. A card of theirs may have been replaced already, by one of another bank. */
export function disconnectAccounts(store: Store, connection: BankConnection, raise: Raise): void {
  dropAccounts(store, connection);
  raise('restEasy');
  const { userId } = connection;
  const linked = store.prepare('SELECT id FROM bank_accounts WHERE user_id = ? AND connection_id IS NOT NULL').pluck().all(userId);
  for (const id of linked as string[]) holdMissed(store, userId, id, raise);
}

export function configureCard(store: Store, userId: number, accountId: string, card: string | null): void {
  const { CREDIT, DEBIT } = readCards(store, userId);
  if (card !== null && ![...CREDIT, ...DEBIT, RESERVE].includes(card)) throw new Refusal('Choose one of your cards.');
  // Payments need a card, and nothing else: from its choice on they are imported.
  store
    .prepare('UPDATE bank_accounts SET auto_import = 1 WHERE user_id = ? AND id = ? AND configured_card IS NULL AND ? IS NOT NULL')
    .run(userId, accountId, card);
  change(store, userId, accountId, 'configured_card', card);
}

/** Takes one setting, as the client sends them one by one. */
export function changeBankAccount(
  context: ServerContext,
  userId: number,
  accountId: string,
  setting: Record<string, unknown>,
  raise: Raise,
): void {
  const { store } = context;
  const account = readBankAccounts(store, userId).find((each) => each.accountId === accountId);
  if (!account) throw new Refusal('This bank account is not linked any more.');
  if (!account.connectionActive) throw new Refusal('Reconnect this bank before changing its settings.');
  const { configuredCard, timezone, autoSyncEnabled, autoImportEnabled, inHand } = setting;
  if (configuredCard === null || typeof configuredCard === 'string') {
    configureCard(store, userId, accountId, configuredCard);
    if (account.configuredCard !== configuredCard) {
      holdMissed(store, userId, accountId, raise);
      // An account without a card has decided nothing yet: all that it has booked since the opening balance counts.
      if (account.configuredCard !== null) releaseUndecided(store, userId, accountId, raise);
      holdUntyped(context, userId, accountId, raise);
      if (configuredCard !== null && configuredCard !== RESERVE) correctCard(context, userId, account, raise);
    }
    matchWaiting(context, userId, accountId, inHand, raise);
    if (account.configuredCard !== configuredCard) bringSavings(startWork(context, userId, raise), accountId);
    return;
  }
  if (typeof timezone === 'string') return change(store, userId, accountId, 'timezone', knownTimezone(timezone));
  if (typeof autoImportEnabled === 'boolean') {
    change(store, userId, accountId, 'auto_import', Number(autoImportEnabled));
    return matchWaiting(context, userId, accountId, inHand, raise);
  }
  if (typeof autoSyncEnabled !== 'boolean') throw new Refusal('This setting could not be read.');
  change(store, userId, accountId, 'auto_sync', Number(autoSyncEnabled));
  change(store, userId, accountId, 'next_sync_at', autoSyncEnabled ? nextSync(context.now()) : null);
}

type Column = 'configured_card' | 'timezone' | 'auto_sync' | 'auto_import' | 'next_sync_at';

function change(store: Store, userId: number, accountId: string, column: Column, value: string | number | null): void {
  const { changes } = store.prepare(`UPDATE bank_accounts SET ${column} = ? WHERE user_id = ? AND id = ?`).run(value, userId, accountId);
  if (changes === 0) throw new Refusal('This bank account is not linked any more.');
}

const ownTimezone = () => Intl.DateTimeFormat().resolvedOptions().timeZone;

/** Empty for the computer's own, so that the account travels along with it. */
function knownTimezone(name: string): string {
  try {
    const { timeZone } = Intl.DateTimeFormat('en-GB', { timeZone: name }).resolvedOptions();
    return timeZone === ownTimezone() ? '' : timeZone;
  } catch {
    throw new Refusal('This time zone is not known.');
  }
}

function toAccount(household: Household, row: AccountRow): BankAccount {
  const amount = row.balance === null ? [] : [{ balanceAmount: { amount: fromPence(row.balance).toFixed(2), currency: row.currency } }];
  return {
    accountId: row.id,
    institutionId: row.institution_id,
    institutionName: row.institution_name,
    accountName: row.currency === household.currency ? row.name : `${row.name}, ${row.currency}`,
    configuredCard: row.configured_card,
    connectionActive: row.connection_state === 'connected',
    autoSyncEnabled: row.auto_sync === 1,
    autoImportEnabled: row.auto_import === 1,
    nextSyncAt: row.next_sync_at,
    timezone: row.timezone || ownTimezone(),
    connectionEndsAt: row.ends_at,
    ...countRecords(household, row.id),
    ...(row.last_status ? { latestSync: { status: row.last_status, ...(row.trouble ? { trouble: row.trouble } : {}) } } : {}),
    balance: { balances: amount },
    quotas: { transactions: { lastSuccessAt: row.last_success_at } },
    mappingCounts: readMappings(household, row.id).counts,
  };
}
