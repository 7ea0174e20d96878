import { dayOf, type Day } from '#domain/dates';
import { isAfter } from '#domain/ledger/cardDebt';
import { BASELINE } from '#domain/ledger/entry';
import { sumOf, type Pence } from '#domain/money';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import { addAmountOwed } from '#server/ledger/amountOwed';
import type { StoredEntry } from '#server/ledger/storedEntry';
import type { BankRecord } from './bankRecord';
import { Household, type HouseholdAccount } from './household';

/**
 * What was owed on a linked credit card before its oldest payment only its bank knows. Once that tells a balance, the card gets a row
 * "Owed on this day". From then on payments alone keep the card right: those that come into the ledger later count for themselves, and
 * the row holds all others.
 */
export function takeAmountsOwed(context: ServerContext, userId: number, raise: Raise): void {
  const household = new Household(context.store, userId);
  const accounts = [...household.accounts.values()].filter(({ isCredit }) => isCredit);
  for (const { id } of accounts) context.store.prepare(KEEP_BALANCE).run({ userId, id, currency: household.currency });
  for (const account of accounts) addFirstAmount(context, household, account, raise);
  for (const card of new Set(accounts.map((account) => account.card!))) followPayments(household, card, raise);
}

/**
 * What was booked and is shown no more may only be too old for its bank's list. But if neither the ledger nor its opening balance has it,
 * it was taken back, or had been shown twice.
 */
const IS_REAL = `
  import_state != 'superseded' AND (gone_at IS NULL OR (status = 'booked' AND coalesce(entry_id, opening) IS NOT NULL))`;

/** Nothing is pending, or new since the day before, and no payment may be another one that is shown twice. */
const IS_QUIET = `(
  SELECT max(status = 'pending' OR booked_on >= strftime('%Y%m%d', last_success_at, '-1 day') OR question IS NOT NULL)
  FROM bank_records WHERE user_id = @userId AND account_id = @id AND gone_at IS NULL) IS 0`;

/**
 * Keeps what an account had before its oldest payment. Some balances have what is pending, or are a day older than the payments, so it is
 * worked out once more on the first quiet day. Above zero some banks tell what may still be spent.
 */
const KEEP_BALANCE = `
  UPDATE bank_accounts
  SET balance_before = balance - (SELECT ifnull(sum(amount), 0) FROM bank_records
                                  WHERE user_id = @userId AND account_id = @id AND status = 'booked' AND ${IS_REAL}),
      is_balance_sure = ${IS_QUIET}
  WHERE user_id = @userId AND id = @id AND currency = @currency AND balance <= 0 AND last_success_at IS NOT NULL
    AND NOT is_balance_sure AND (balance_before IS NULL OR ${IS_QUIET})`;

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
  const sumBefore = 'SELECT sum(balance_before) FROM bank_accounts WHERE user_id = ? AND configured_card = ?';
  const before = store.prepare(sumBefore).pluck().get(userId, card) as Pence | null;
  if (before === null) return null;
  const payments = store.prepare(PAYMENTS).all(userId, card) as Payment[];
  return 0 - before - sumOf(payments.filter((payment) => !countsForItself(payment, card, told)).map(({ amount }) => amount));
}

/** Each with its row of the ledger. A purchase is owed whole from its first day, however many months it is spread over. */
const PAYMENTS = `
  SELECT amount, coalesce(confirmed_on, pending_on, booked_on) AS shownOn, opening,
         row.id, row.card, ifnull(first_day, row.day) AS day, in_opening AS inOpening
  FROM bank_accounts JOIN bank_records ON bank_records.user_id = bank_accounts.user_id AND account_id = bank_accounts.id
       LEFT JOIN ledger_entries AS row ON row.id = entry_id LEFT JOIN ledger_spreads ON ledger_spreads.id = row.spread_id
  WHERE bank_accounts.user_id = ? AND configured_card = ? AND balance_before IS NOT NULL AND ${IS_REAL}`;

type Told = Pick<StoredEntry, 'id' | 'day'>;

interface Payment extends Pick<BankRecord, 'amount' | 'opening'>, Pick<StoredEntry, 'card' | 'day' | 'inOpening'> {
  shownOn: Day;
  /** Its row's, as are card and day. */
  id: number | null;
}

/** A new payment without a row will get one. */
function countsForItself(payment: Payment, card: string, told: Told): boolean {
  if (payment.id === null) return payment.opening === null && payment.shownOn >= told.day;
  return payment.card === card && isAfter(payment, told);
}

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
