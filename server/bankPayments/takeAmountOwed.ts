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
 * "Owed on this day". From then on payments alone keep the card right: those that come into the ledger later count for themselves, and
 * the row holds all others.
 */
export function takeAmountsOwed(context: ServerContext, userId: number, raise: Raise): void {
  const household = new Household(context.store, userId);
  const accounts = [...household.accounts.values()].filter(({ isCredit }) => isCredit);
  for (const { id } of accounts) context.store.prepare(NOTE_BALANCE).run({ userId, id, currency: household.currency });
  for (const account of accounts) addFirstAmount(context, household, account, raise);
  for (const card of new Set(accounts.map((account) => account.card!))) followPayments(household, card, raise);
}

/**
 * What was booked and is shown no more may only be too old for its bank's list. But if neither the ledger nor its opening balance has it,
 * it was taken back, or had been shown twice.
 */
const IS_REAL = `
  import_state != 'superseded' AND (gone_at IS NULL OR (status = 'booked' AND coalesce(entry_id, opening) IS NOT NULL))`;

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

/** Until somebody has given the row another amount. */
function followPayments(household: Household, card: string, raise: Raise): void {
  const { store, userId } = household;
  const told = store.prepare(LAST_TOLD).get(userId, card) as Told | undefined;
  const pence = told && readOwed(household, card, told);
  if (!told || pence === null) return;
  const { changes } = store
    .prepare('UPDATE ledger_entries SET pence = @pence WHERE id = @id AND pence != @pence')
    .run({ id: told.id, pence });
  if (changes > 0) raise('transactions');
}

const LAST_TOLD = `
  SELECT id, day FROM ledger_entries
  WHERE user_id = ? AND card = ? AND ledger = 'CreditRepay' AND category = '${BASELINE}' AND source IS NOT NULL
  ORDER BY day DESC, id DESC LIMIT 1`;

/** What the row of that day holds; null if no bank has told a balance. */
function readOwed({ store, userId }: Household, card: string, told: Told): Pence | null {
  return store
    .prepare(OWED)
    .pluck()
    .get({ userId, card, ...told }) as Pence | null;
}

type Told = Pick<StoredEntry, 'id' | 'day'>;

/** What most days agree on. */
const BALANCE_BEFORE = `
  SELECT pence FROM balances_before WHERE user_id = @userId AND account_id = account.id
  GROUP BY pence ORDER BY count(*) DESC, min(id) LIMIT 1`;

/**
 * Whether a payment comes on top: its row does, as `owedOnCard` counts, or it will get one. A purchase is owed whole from its first day,
 * however many months it is spread over.
 */
const COUNTS_FOR_ITSELF = `
  iif(row.id IS NULL,
      opening IS NULL AND coalesce(confirmed_on, pending_on, booked_on) >= @day,
      row.card = @card AND (ifnull(first_day, row.day) > @day
                            OR (ifnull(first_day, row.day) = @day AND row.id > @id AND ifnull(in_opening, 'twice') = 'twice')))`;

const OWED = `
  SELECT -sum((${BALANCE_BEFORE}) + (
    SELECT ifnull(sum(amount), 0)
    FROM bank_records LEFT JOIN ledger_entries AS row ON row.id = entry_id LEFT JOIN ledger_spreads ON ledger_spreads.id = row.spread_id
    WHERE bank_records.user_id = @userId AND account_id = account.id AND ${IS_REAL} AND NOT ${COUNTS_FOR_ITSELF}))
  FROM bank_accounts AS account WHERE user_id = @userId AND configured_card = @card`;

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
