import { RESERVE } from '#domain/banks';
import { addDays, formatDay } from '#domain/dates';
import { fromPence, sumOf, type Pence } from '#domain/money';
import type { Raise } from '#server/core/changes';
import type { Store } from '#server/core/database';
import { insertReserveMovement, typed } from '#server/ledger/insertion';
import { readOpeningDay } from '#server/ledger/opening';
import { addReserveMovement } from '#server/ledger/reserve';
import { ledgerDay, selectRecords, type BankRecord } from './bankRecord';
import { isOpen, setFate } from './fate';
import { attempt, type Work } from './work';

/** As banks from Britain to Poland call what they pay for savings. */
const INTEREST =
  /(?<!\p{L})(?:interests?|\p{L}*zins(?:en|gutschrift)?|int[eé]r[eê]ts?|intereses|interessi|juros|rente|odsetki|r[äa]nta|renter)(?!\p{L})/iu;
/** What somebody has typed for it is of that day or one close to it, or was typed late. */
const TYPED_WITHIN_DAYS = 7;

/**
 * Another choice for an account holds for what comes and what still waits for a decision, and savings take back what they have brought
 * along. All else stays as it is.
 */
export function releaseUndecided(store: Store, userId: number, accountId: string, raise: Raise): void {
  const undecided = `user_id = @userId AND account_id = @accountId AND entry_id IS NULL AND import_state IN ('new', 'needs_review', 'held')`;
  for (const change of [
    `DELETE FROM reserve_movements WHERE entry_key LIKE 'bank:%' AND id IN (SELECT reserve_id FROM bank_records WHERE ${undecided})`,
    'DELETE FROM reserve_movements WHERE id = (SELECT reserve_id FROM bank_accounts WHERE user_id = @userId AND id = @accountId)',
    `UPDATE bank_records SET reserve_id = iif(${undecided}, NULL, ifnull(reserve_id, 0)) WHERE user_id = @userId AND account_id = @accountId`,
  ])
    store.prepare(change).run({ userId, accountId });
  raise('restEasy');
}

/**
 * The reserve holds at least what linked savings do, by their bank's word. What it lacks was there from the beginning, and comes out of the
 * main account: only the user knows whether the opening balance had it. For an account that has been read and become a part of the reserve.
 */
export function bringSavings({ context, userId, household, raise }: Work, accountId: string): void {
  const { store } = context;
  const day = readOpeningDay(store, userId);
  const savings = store.prepare(SAVINGS).all({ userId, currency: household.currency }) as { id: string; has: Pence; moved: Pence }[];
  const mine = savings.find(({ id }) => id === accountId);
  if (day === null || !mine) return;
  const lacking = sumOf(savings.map(({ has }) => has)) - (store.prepare(PUT_ASIDE).pluck().get({ userId }) as Pence);
  // What the account has moved since isn't a part of what it had at first.
  const pence = Math.min(lacking, mine.has - mine.moved);
  // Many count their savings in whole pounds.
  if (pence < 100) return;
  const id = addReserveMovement(store, userId, { day, pence, name: 'Emergency Fund' });
  store.prepare('UPDATE bank_accounts SET reserve_id = ? WHERE user_id = ? AND id = ?').run(id, userId, accountId);
  raise('restEasy', 'banks');
}

/** What was missed without access comes by itself. */
const SAVINGS = `
  SELECT bank_accounts.id, balance - total(amount) FILTER (WHERE import_state = 'held') AS has,
         total(amount) FILTER (WHERE bank_records.reserve_id > 0) AS moved
  FROM bank_accounts LEFT JOIN bank_records ON bank_records.user_id = @userId AND account_id = bank_accounts.id AND status = 'booked'
  WHERE bank_accounts.user_id = @userId AND configured_card = '${RESERVE}' AND bank_accounts.currency = @currency AND balance IS NOT NULL
  GROUP BY bank_accounts.id`;

/** What somebody has taken out by hand, for a fund, is still in the savings by their bank's word. */
const PUT_ASIDE = `
  SELECT total(pence) FROM reserve_movements
  WHERE user_id = @userId AND (pence > 0 OR id IN (SELECT reserve_id FROM bank_records WHERE user_id = @userId))`;

/**
 * A linked savings account is a part of the reserve: all that it books moves that. Whether it is a transfer, spending or income besides
 * is decided as for any other account, and the main account is right either way.
 */
export function followSavings(work: Work): void {
  const { context, userId, household } = work;
  for (const record of selectRecords(context.store, UNTOLD, { userId, currency: household.currency }))
    attempt(work, () => moveReserve(work, record));
}

function moveReserve(work: Work, record: BankRecord): void {
  const { context, userId, household, raise } = work;
  const { importId, accountId, amount, counterparty, reference } = record;
  const day = ledgerDay(record);
  const from = addDays(day, -TYPED_WITHIN_DAYS);
  const known = context.store.prepare(TYPED).pluck().get({ userId, amount, day, from }) as number | undefined;
  const isInterest = isOpen(record) && amount > 0 && INTEREST.test(`${counterparty} ${reference}`);
  const movement = { amount: fromPence(amount), date: formatDay(day), name: isInterest ? 'Interest' : 'Emergency Fund' };
  const origin = { ...typed, label: household.accounts.get(accountId)!.label };
  const id = known ?? insertReserveMovement(context, userId, { ...movement, entryKey: `bank:${importId}` }, raise, origin).rowId;
  context.store.prepare('UPDATE bank_records SET reserve_id = ? WHERE import_id = ?').run(id, importId);
  // Nothing else is to be said of it.
  if (isOpen(record) && (isInterest || known)) setFate(work, record, { is: 'leftOut' });
}

const UNTOLD = `INDEXED BY bank_records_by_booking
  WHERE user_id = @userId AND account_id IN (SELECT id FROM bank_accounts WHERE user_id = @userId AND configured_card = '${RESERVE}')
    AND status = 'booked' AND currency = @currency AND reserve_id IS NULL AND opening IS NULL AND gone_at IS NULL
    AND import_state NOT IN ('held', 'superseded')
  ORDER BY booked_on`;

/** What there was at first has no key. */
const TYPED = `
  SELECT id FROM reserve_movements
  WHERE user_id = @userId AND pence = @amount AND day >= @from AND entry_key IS NOT NULL
    AND NOT EXISTS (SELECT 1 FROM bank_records WHERE bank_records.user_id = @userId AND reserve_id = reserve_movements.id)
  ORDER BY abs(day - @day) LIMIT 1`;
