import { dayOf } from '#domain/dates';
import { BASELINE } from '#domain/ledger/entry';
import type { Pence } from '#domain/money';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import { addAmountOwed } from '#server/ledger/amountOwed';
import type { StoredEntry } from '#server/ledger/storedEntry';
import { Household, type HouseholdAccount } from './household';

/**
 * What was owed on a linked credit card before its oldest payment only its bank knows. Once that tells a balance, the card gets a row
 * "Owed on this day". From then on payments alone keep the card right: the row holds all that its bank shows, pending or ignored ones too,
 * but for what later rows of the ledger say themselves.
 */
export function takeAmountsOwed(context: ServerContext, userId: number, raise: Raise): void {
  const household = new Household(context.store, userId);
  const accounts = [...household.accounts.values()].filter(({ isCredit }) => isCredit);
  for (const { id } of accounts) context.store.prepare(NOTE_BALANCE).run({ userId, id, currency: household.currency });
  for (const account of accounts) addFirstAmount(context, household, account, raise);
  for (const card of new Set(accounts.map((account) => account.card!))) followPayments(household, card, raise);
}

/**
 * What was booked and is shown no more may only be too old for its bank's list. But what is missing there while something older was still
 * shown was taken back, or had been shown twice.
 */
const IS_REAL = `(
  import_state != 'superseded' AND (gone_at IS NULL OR (status = 'booked' AND NOT EXISTS (
    SELECT 1 FROM bank_records AS older
    WHERE older.user_id = bank_records.user_id AND older.account_id = bank_records.account_id AND older.booked_on < bank_records.booked_on
      AND (older.gone_at IS NULL OR older.gone_at > bank_records.gone_at)))))`;

/** The day as payments have it. */
const READ_ON = "strftime('%Y%m%d', last_success_at)";

/**
 * What an account had before its oldest payment never changes. But some banks' balances have what is pending, and others lack what was
 * booked that day. So it is worked out in all three ways, until a week of days agrees. Above zero some banks tell what may still be spent.
 */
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

function addFirstAmount(context: ServerContext, household: Household, account: HouseholdAccount, raise: Raise): void {
  const { store, userId } = household;
  const [source, card, day] = [account.id, account.card!, dayOf(context.now())];
  const key = `owed:${source}:${card}`;
  if (store.prepare(WAS_TOLD).get({ userId, key })) return;
  const pence = readOwed(household, card, { id: Infinity, day });
  if (pence === null) return;
  endFormerCard(context, household, account);
  const id = addAmountOwed(context, userId, { card, day, pence, source }, account.institutionName);
  store.prepare('UPDATE ledger_entries SET entry_key = ? WHERE id = ?').run(key, id);
  raise('transactions');
}

/** Whoever has deleted such a row isn't told again. */
const WAS_TOLD = `
  SELECT 1 FROM ledger_entries WHERE user_id = @userId AND entry_key = @key
  UNION SELECT 1 FROM deleted_entries WHERE user_id = @userId AND entry_key = @key`;

function followPayments(household: Household, card: string, raise: Raise): void {
  const { store, userId } = household;
  const told = store.prepare(LAST_TOLD).get(userId, card) as (Told & Pick<StoredEntry, 'pence' | 'source'>) | undefined;
  if (!told) return;
  if (told.source === null) return believe(household, card, told);
  const pence = readOwed(household, card, told);
  if (pence === null) return;
  const { changes } = store
    .prepare('UPDATE ledger_entries SET pence = @pence WHERE id = @id AND pence != @pence')
    .run({ id: told.id, pence });
  if (changes > 0) raise('transactions');
}

const LAST_TOLD = `
  SELECT id, day, pence, source FROM ledger_entries
  WHERE user_id = ? AND card = ? AND ledger = 'CreditRepay' AND category = '${BASELINE}' ORDER BY day DESC, id DESC LIMIT 1`;

/** What somebody says is a balance like the bank's, only surer: from then on their row follows payments, too. */
function believe(household: Household, card: string, told: Told & Pick<StoredEntry, 'pence'>): void {
  const { store, userId, currency } = household;
  store.prepare('DELETE FROM balances_before WHERE told_by = ?').run(told.id);
  const read = store.prepare(READ_ACCOUNTS).all({ userId, card, currency }) as { id: string; before: Pence }[];
  if (read.length === 0) return;
  const insert = store.prepare('INSERT OR REPLACE INTO balances_before (user_id, account_id, day, pence, told_by) VALUES (?, ?, ?, ?, ?)');
  for (const { id, before } of read) insert.run(userId, id, told.day, before, told.id);
  const missing = told.pence - readOwed(household, card, told)!;
  store
    .prepare('UPDATE OR REPLACE balances_before SET pence = pence - ? WHERE told_by = ? AND account_id = ?')
    .run(missing, told.id, read[0].id);
  store.prepare("UPDATE ledger_entries SET source = 'manual' WHERE id = ?").run(told.id);
}

/** What the row of that day holds; null if nobody has told a balance. */
function readOwed({ store, userId }: Household, card: string, { id, day }: Told): Pence | null {
  return store.prepare(OWED).pluck().get({ userId, card, id, day }) as Pence | null;
}

type Told = Pick<StoredEntry, 'id' | 'day'>;

/** What somebody has said last, or else what most days agree on. */
const BALANCE_BEFORE = `
  SELECT pence FROM balances_before WHERE user_id = @userId AND account_id = account.id
  GROUP BY pence ORDER BY max(told_by) DESC, count(*) DESC, min(id) LIMIT 1`;

const READ_ACCOUNTS = `
  SELECT id, ifnull((${BALANCE_BEFORE}), 0) AS before FROM bank_accounts AS account
  WHERE user_id = @userId AND configured_card = @card AND currency = @currency AND last_success_at IS NOT NULL`;

/** Whether a row comes on top, as `owedOnCard` counts. A purchase is owed whole from its first day, however many months it is spread over. */
const comesOnTop = (row: string, spread: string) => `
  ifnull(${row}.card = @card AND (ifnull(${spread}.first_day, ${row}.day) > @day
    OR (ifnull(${spread}.first_day, ${row}.day) = @day AND ${row}.id > @id AND ifnull(${row}.in_opening, 'twice') = 'twice')), 0)`;

/** Somebody has typed it, or another account has told of it, and it waits to be joined with that row; or it may be one that is shown twice. */
const STANDS_ALREADY = `(
  bank_records.entry_id IS NULL AND (question IS NOT NULL AND EXISTS (
    SELECT 1 FROM bank_records AS twin
    WHERE twin.user_id = @userId AND twin.amount = bank_records.amount AND twin.account_id = bank_records.account_id
      AND twin.valued_on = bank_records.valued_on AND twin.payee_key = bank_records.payee_key AND twin.gone_at IS NULL
      AND twin.rowid < bank_records.rowid) OR EXISTS (
    SELECT 1 FROM ledger_entries AS typed LEFT JOIN ledger_spreads AS whole ON whole.id = typed.spread_id
    WHERE typed.user_id = @userId AND typed.day BETWEEN max(@day, bank_records.valued_on - 75) AND bank_records.valued_on + 75
      AND ifnull(whole.pence, typed.pence) = abs(amount) AND ${comesOnTop('typed', 'whole')}
      AND NOT EXISTS (SELECT 1 FROM bank_records AS its WHERE its.entry_id = typed.id AND its.account_id = bank_records.account_id))))`;

/** What the bank says of a payment, less what its row says: somebody may have changed that, and money back has lowered it. */
const HELD = `
  amount * (${IS_REAL} AND NOT ${STANDS_ALREADY})
  - iif(${comesOnTop('row', 'spread')}, iif(spread.id IS NOT NULL, agreed_amount, iif(role = 'refund', 0, sign(amount) * row.pence)), 0)`;
const WITH_ROWS = `
  bank_records LEFT JOIN ledger_entries AS row ON row.id = entry_id LEFT JOIN ledger_spreads AS spread ON spread.id = row.spread_id`;

const OWED = `
  SELECT -sum((${BALANCE_BEFORE}) + (
    SELECT ifnull(sum(${HELD}), 0) FROM ${WITH_ROWS} WHERE bank_records.user_id = @userId AND account_id = account.id))
  FROM bank_accounts AS account WHERE user_id = @userId AND configured_card = @card`;

/**
 * What somebody said they owe has what was in their ledger by then, and what they had bought, also if the bank tells of it only later. But
 * what takes a hold's place was no part of it: the hold was.
 */
export function takeForTold({ store, userId, accounts }: Household, accountId: string, added: readonly string[]): void {
  const { card = null, isCredit = false } = accounts.get(accountId) ?? {};
  const told = isCredit && added.length > 0 && (store.prepare(LAST_TOLD).get(userId, card) as Told | undefined);
  if (told) store.prepare(TAKE_FOR_TOLD).run({ userId, accountId, card, id: told.id, day: told.day, added: JSON.stringify(added) });
}

const TAKE_FOR_TOLD = `
  UPDATE OR REPLACE balances_before SET pence = pence - (
    SELECT total(amount) FROM ${WITH_ROWS}
    WHERE import_id IN (SELECT value FROM json_each(@added)) AND (row.id < @id OR (
      valued_on <= balances_before.day AND NOT ${STANDS_ALREADY} AND NOT (row.entry_key IS NOT NULL AND ${comesOnTop('row', 'spread')})
      AND NOT EXISTS (
        SELECT 1 FROM bank_records AS hold
        WHERE hold.user_id = @userId AND hold.account_id = @accountId AND hold.payee_key = bank_records.payee_key
          AND hold.valued_on = bank_records.valued_on AND hold.status = 'pending' AND hold.gone_at IS NOT NULL))))
  WHERE told_by = @id AND account_id = @accountId`;

/**
 * The account may have had another card before. If it has paid with that for long, only what the card's other accounts tell is owed there
 * from now on. Otherwise the card was chosen by mistake, and so was its amount.
 */
function endFormerCard(context: ServerContext, { store, userId, accounts }: Household, { id, institutionName }: HouseholdAccount): void {
  const ended = store.prepare(END_FORMER).pluck().all({ userId, accountId: id }) as string[];
  store.prepare('DELETE FROM ledger_entries WHERE user_id = ? AND source = ?').run(userId, id);
  for (const card of ended) {
    const other = [...accounts.values()].find((account) => account.card === card);
    addAmountOwed(context, userId, { card, day: dayOf(context.now()), pence: 0, source: other?.id }, institutionName);
  }
}

const END_FORMER = `
  UPDATE ledger_entries SET source = NULL, entry_key = NULL
  WHERE user_id = @userId AND source = @accountId
    AND card IN (SELECT card FROM bank_records JOIN ledger_entries ON ledger_entries.id = entry_id
                 WHERE bank_records.user_id = @userId AND account_id = @accountId)
  RETURNING card`;
