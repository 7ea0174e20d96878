import { addDays, monthIndexOfDay, parseDay, type Day } from '#domain/dates';
import type { LedgerEntry } from '#domain/ledger/entry';
import { newDebtOf } from '#domain/ledger/kinds';
import type { Pence } from '#domain/money';
import { pairUp } from '#domain/pairing';
import { ledgerBook } from '#server/ledger/book';
import { selectRecords } from './bankRecord';
import { SETTLES_WITHIN_DAYS } from './compareRecords';
import type { Household } from './household';
import { findHurried } from './matchers';
import { isAbout, readSurroundings } from './surroundings';

/** What a linked credit card owes by its bank: what was owed before its oldest payment, and all payments. Null if no balance is known. */
export function readOwed({ store, userId, currency }: Household, card: string): Pence | null {
  return store.prepare(OWED).pluck().get({ userId, card, currency }) as Pence | null;
}

/**
 * The card's rows of which its bank has yet to tell; after some weeks it never will. A payment that no row stands for, since it waits or
 * was ignored, is a typed one of the same sum, or one that the review would ask about, as it lacks the pence or the tip. What was paid
 * before the account was linked is never asked about. Payments may be `leftOut`, as if the bank hadn't told of them.
 */
export function findUntold(household: Household, card: string, leftOut: readonly string[] = []): LedgerEntry[] {
  const { store, userId, currency } = household;
  const readOn = store.prepare(LAST_READ).pluck().get({ userId, card }) as Day;
  const since = addDays(readOn, -SETTLES_WITHIN_DAYS);
  // Whoever types late may leave the form's day as it is.
  const bookedAfter = addDays(since, -SETTLES_WITHIN_DAYS);
  const payments = selectRecords(store, LATEST, { userId, card, currency, bookedAfter });
  const told = payments.filter(({ importId }) => !leftOut.includes(importId));
  const free = [...ledgerBook(store, userId)]
    .flatMap(([month, rows]) => (month < monthIndexOfDay(since) ? [] : rows))
    .filter((row) => row.card === card && parseDay(row.date)! > since && !told.some(({ entryId }) => entryId === row.id));
  const withoutRow = told.filter(({ entryId }) => entryId === null);
  const pairs = withoutRow.flatMap((one) => {
    const about = free.filter((row) => isAbout(Math.abs(newDebtOf(row)), Math.abs(one.amount)));
    const asked = about.length > 0 && one.state !== 'baseline' ? findHurried(readSurroundings(household, one)) : [];
    return about
      .map((other) => ({ one, other, distance: Math.abs(newDebtOf(other) + one.amount) }))
      .filter(({ other, distance }) => distance === 0 || asked.some(({ id }) => id === other.id));
  });
  const typed = new Set(pairUp(pairs).map(({ other }) => other));
  return free.filter((row) => !typed.has(row));
}

/** The day as payments have it. */
const READ_ON = "CAST(strftime('%Y%m%d', last_success_at) AS INTEGER)";

/** What is shown no more was taken back, or had been shown twice. What was booked long before may only be too old for its bank's list. */
const IS_REAL = `
  import_state != 'superseded' AND (gone_at IS NULL OR (status = 'booked' AND booked_on < strftime('%Y%m%d', gone_at, '-10 days')))`;

const ACCOUNTS = 'FROM bank_accounts AS account WHERE user_id = @userId AND configured_card = @card';

const LAST_READ = `SELECT max(ifnull(${READ_ON}, imports_from)) ${ACCOUNTS}`;

/** Somebody's word holds, or else what most days' balances agree on. */
const BALANCE_BEFORE = `
  SELECT pence FROM balances_before WHERE user_id = @userId AND account_id = account.id
  GROUP BY pence ORDER BY max(told_by) DESC, count(*) DESC, min(id) LIMIT 1`;

const COUNTS = `user_id = @userId AND currency = @currency AND ${IS_REAL}`;

/** Of an account without a known balance, such as a disconnected one, no payments count either. */
const OWED = `
  SELECT -sum((${BALANCE_BEFORE}) + (SELECT total(amount) FROM bank_records WHERE account_id = account.id AND ${COUNTS})) ${ACCOUNTS}`;

const LATEST = `WHERE account_id IN (SELECT id ${ACCOUNTS}) AND booked_on > @bookedAfter AND ${COUNTS}`;

/**
 * What an account had before its oldest payment never changes. But some banks' balances have what is pending, and others lack what was
 * booked that day. So it is worked out in all three ways, until a week of days agrees. Above zero some banks tell what may still be spent.
 */
export function noteBalance({ store, userId, currency }: Household, id: string): void {
  store.prepare(NOTE_BALANCE).run({ userId, id, currency });
}

const NOTE_BALANCE = `
  INSERT OR IGNORE INTO balances_before (user_id, account_id, day, pence)
  SELECT user_id, account.id, ${READ_ON}, balance - held.value
  FROM bank_accounts AS account, json_each((
    SELECT json_array(total(amount) FILTER (WHERE status = 'booked'),
                      total(amount),
                      total(amount) FILTER (WHERE status = 'booked' AND booked_on < ${READ_ON}))
    FROM bank_records WHERE user_id = @userId AND account_id = @id AND ${IS_REAL})) AS held
  WHERE user_id = @userId AND account.id = @id AND currency = @currency AND balance <= 0 AND last_success_at IS NOT NULL
    AND NOT EXISTS (SELECT 1 FROM balances_before WHERE user_id = @userId AND account_id = @id GROUP BY pence HAVING count(*) >= 7)`;
