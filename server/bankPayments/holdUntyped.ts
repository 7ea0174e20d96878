import { addDays, type Day } from '#domain/dates';
import { pairUp } from '#domain/pairing';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { readCountedDay } from '#server/ledger/opening';
import { selectRecords } from './bankRecord';
import { findFormerAccount } from './holdMissed';
import { link } from './ledgerLinks';
import { daysApart, isWhole, mayBeMeant, readSurroundings } from './surroundings';
import { attempt, startWork, type Work } from './work';

/**
 * The opening balance holds what was paid by the day on which it was counted, and no more: an account that is linked later has been
 * away since. What nobody has typed is missed, as after days without access. What a credit card owes stays as its bank says.
 * For an account that has been read and got a card, or another one.
 */
export function holdUntyped(context: ServerContext, userId: number, accountId: string, raise: Raise): void {
  const { store } = context;
  const work = startWork(context, userId, raise);
  const account = work.household.accounts.get(accountId);
  const countedOn = readCountedDay(store, userId);
  if (!(account?.card || account?.isSavings) || countedOn === null || findFormerAccount(store, userId, accountId)) return;
  if (account.isSavings) return countSaved(store, userId, accountId, countedOn);
  const since = addDays(countedOn, 1);
  if (store.prepare(COUNT_SINCE).run({ userId, accountId, since }).changes === 0) return;
  const held = store.prepare(HOLD).pluck().all(userId, accountId, since) as string[];
  if (held.length === 0) return;
  joinTyped(work, held, new Set(store.prepare(ROWS_OF_OLDER).pluck().all({ userId, accountId, since })));
  raise('banks');
}

/**
 * The reserve follows savings by itself, and finds each deposit that was typed. Whoever has typed several as one sum has kept the savings
 * until then, and nothing of that is missing.
 */
function countSaved(store: Store, userId: number, accountId: string, countedOn: Day): void {
  const keptUntil = store.prepare(TYPED_TOGETHER).pluck().get({ userId, accountId, countedOn }) as Day | null;
  const since = addDays(keptUntil ?? countedOn, 1);
  store.prepare(KNOW_OLDER).run({ userId, accountId, keptUntil });
  if (store.prepare(COUNT_SINCE).run({ userId, accountId, since }).changes > 0)
    store.prepare(COUNT_SAVED).run({ userId, accountId, since });
}

const TYPED_TOGETHER = `
  SELECT max(day) FROM reserve_movements AS typed
  WHERE user_id = @userId AND day > @countedOn AND entry_key NOT LIKE 'bank:%' AND NOT EXISTS (
    SELECT 1 FROM bank_records
    WHERE user_id = @userId AND (reserve_id = typed.id OR (account_id = @accountId AND amount = typed.pence AND valued_on > @countedOn)))`;

const KNOW_OLDER = `
  UPDATE bank_records SET reserve_id = 0 WHERE user_id = @userId AND account_id = @accountId AND valued_on <= @keptUntil AND reserve_id IS NULL`;

const COUNT_SAVED = `
  UPDATE bank_records SET import_state = iif(import_state = 'baseline', 'new', import_state), opening = NULL, reserve_id = NULL
  WHERE user_id = @userId AND account_id = @accountId AND valued_on >= @since AND opening IS NOT NULL`;

/** What its bank shows only later may be older than the link, and is new all the same. */
const COUNT_SINCE = `
  UPDATE bank_accounts SET imports_from = @since
  WHERE user_id = @userId AND id = @accountId AND imports_from >= @since AND last_success_at IS NOT NULL`;

const HOLD = `
  UPDATE bank_records SET import_state = 'held', opening = NULL
  WHERE user_id = ? AND account_id = ? AND valued_on >= ? AND entry_id IS NULL
    AND (import_state IN ('baseline', 'held') OR (import_state = 'needs_review' AND opening = 'unsure'))
  RETURNING import_id`;

/** Rows of payments that the opening balance holds: a file may have brought them. */
const ROWS_OF_OLDER = `
  SELECT ledger_entries.id FROM bank_records JOIN ledger_entries USING (user_id)
  WHERE user_id = @userId AND account_id = @accountId AND import_state = 'baseline'
    AND pence = abs(amount) AND day IN (valued_on, booked_on) AND day < @since`;

/** More than any days apart: a row goes to a payment of its name first. */
const OF_OTHER_NAME = 100;

/** Each row of the same sum stands for one payment, whatever it is called: so nobody is asked about a year of their own typing. */
function joinTyped(work: Work, held: readonly string[], rowsOfOlder: ReadonlySet<unknown>): void {
  const records = selectRecords(work.context.store, 'WHERE import_id IN (SELECT value FROM json_each(?))', JSON.stringify(held));
  const looks = records.map((one) => ({ one, around: readSurroundings(work.household, one) }));
  // "Tesco 60" was typed for 59.66 there, and not for what cost 60.00 elsewhere.
  const rounded = new Set(
    looks.flatMap(({ around }) => around.rounded.flatMap((row) => (isWhole(row) && mayBeMeant(row, around) ? row.id : []))),
  );
  const pairs = looks.flatMap(({ one, around }) =>
    around.typed
      .map((row) => ({ row, isMeant: mayBeMeant(row, around) }))
      .filter(({ row, isMeant }) => !rowsOfOlder.has(row.id) && (isMeant || !rounded.has(row.id)))
      .map(({ row, isMeant }) => ({ one, other: row.id, distance: daysApart(row, one) + (isMeant ? 0 : OF_OTHER_NAME) })),
  );
  for (const { one, other } of pairUp(pairs)) attempt(work, () => link(work, one, other, { source: 'automatic', isTyped: true }));
}
