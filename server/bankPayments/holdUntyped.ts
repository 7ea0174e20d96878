import { addDays } from '#domain/dates';
import { pairUp } from '#domain/pairing';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { readCountedDay } from '#server/ledger/opening';
import { selectRecords } from './bankRecord';
import { askAboutRow, updateRecord } from './fate';
import { findFormerAccount } from './holdMissed';
import { link } from './ledgerLinks';
import { findEvidentSides } from './matchers';
import { daysApart, mayBeMeant, readSurroundings, type Surroundings, type TypedRow } from './surroundings';
import { startWork, type Work } from './work';

/**
 * The opening balance holds what was paid by the day on which it was counted, and no more: a current account that is linked later has
 * been away since. What stands nowhere in the ledger is missed, as after days without access. Of a credit card the amount owed holds it
 * all. For an account that has just got both its first reading and its card.
 */
export function holdUntyped(context: ServerContext, userId: number, accountId: string, raise: Raise): void {
  const { store } = context;
  const work = startWork(context, userId, raise);
  const account = work.household.accounts.get(accountId);
  const countedOn = readCountedDay(store, userId);
  if (!account?.card || account.isCredit || countedOn === null || wasLinked(store, userId, accountId)) return;
  const since = addDays(countedOn, 1);
  if (store.prepare(COUNT_SINCE).run({ userId, accountId, since }).changes === 0) return;
  store.prepare(ADMIT_DATED_AHEAD).run(userId, accountId);
  const earlier = selectRecords(store, HISTORY, { userId, accountId, since }).map((record) => readSurroundings(work.household, record));
  const typed = findTyped(earlier);
  const isKnown = (around: Surroundings) => typed.has(around) || findEvidentSides(around).some(({ record }) => record.entryId !== null);
  const missed = earlier.filter((around) => !isKnown(around));
  for (const { record } of missed) updateRecord(work, record, { state: 'held', opening: null });
  if (missed.length > 0) raise('banks');
  askAboutTwins(work, typed);
}

/** The days that count for an account which was linked before, or has taken another one's place, are known. */
function wasLinked(store: Store, userId: number, accountId: string): boolean {
  const isRemoved = store.prepare('SELECT 1 FROM removed_bank_accounts WHERE user_id = ? AND account_id = ?').get(userId, accountId);
  return isRemoved !== undefined || findFormerAccount(store, userId, accountId) !== undefined;
}

/** What its bank shows only later may be older than the link, and is new all the same. */
const COUNT_SINCE = `
  UPDATE bank_accounts SET imports_from = @since
  WHERE user_id = @userId AND id = @accountId AND imports_from >= @since AND last_success_at IS NOT NULL`;

/** None of that is in the opening balance. */
const ADMIT_DATED_AHEAD = `
  UPDATE bank_records SET import_state = 'new', opening = NULL, is_manual = 0
  WHERE user_id = ? AND account_id = ? AND import_state = 'needs_review' AND opening = 'unsure' AND entry_id IS NULL`;

/** Another account may have told the same: a bank's entry under another name, or a card's former number. */
const HISTORY = `
  WHERE user_id = @userId AND account_id = @accountId AND import_state = 'baseline' AND valued_on >= @since
    AND (valued_on, amount, payee_key) NOT IN (
      SELECT valued_on, amount, payee_key FROM bank_records WHERE user_id = @userId AND account_id != @accountId AND import_state != 'baseline')
  ORDER BY booked_on, rowid`;

/** More than any days apart: a row goes to a payment of its name first. */
const OF_OTHER_NAME = 100;

/** Each row of the same sum stands for one payment, whatever it is called: so nobody is asked about a year of their own typing. */
function findTyped(payments: readonly Surroundings[]): Map<Surroundings, TypedRow> {
  const pairs = payments.flatMap((one) =>
    [...one.typed, ...one.spentBills].map((row) => {
      const distance = daysApart(row, one.record) + (mayBeMeant(row, one) ? 0 : OF_OTHER_NAME);
      return { one, other: row.id, row, distance };
    }),
  );
  return new Map(pairUp(pairs).map(({ one, row }) => [one, row]));
}

/** Of two equal rows that were typed for a day its bank tells of one payment: the other may be typed twice. */
function askAboutTwins(work: Work, typed: ReadonlyMap<Surroundings, TypedRow>): void {
  const taken = new Set([...typed.values()].map(({ id }) => id));
  for (const [{ record, typed: rows }, { id, name, day }] of typed) {
    const twin = rows.find((row) => !taken.has(row.id) && row.name === name && row.day === day && !row.isInstalment);
    if (!twin) continue;
    taken.add(twin.id);
    link(work, record, id, { source: 'automatic', isTyped: true });
    askAboutRow(work, record, { records: [], entries: [twin.id], reasons: ['possible_duplicate'] });
  }
}
