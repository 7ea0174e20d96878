import { addDays, dayOf, type Day } from '#domain/dates';
import { ON_ITS_WAY_DAYS } from '#domain/ledger/cardDebt';
import { sumOf, type Pence } from '#domain/money';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { addAmountOwed } from '#server/ledger/amountOwed';
import { selectRecords, type BankRecord } from './bankRecord';
import { LONGEST_PENDING_DAYS } from './compareRecords';
import { fateOf } from './fate';
import { Household } from './household';

/**
 * What was owed on a credit card before the ledger began only its bank knows. It is asked once: what comes later is told payment by
 * payment.
 */
export function takeAmountOwed(context: ServerContext, userId: number, accountId: string, raise: Raise): void {
  const { store, now } = context;
  const household = new Household(store, userId);
  const { card = null, isCredit = false, institutionName = '' } = household.accounts.get(accountId) ?? {};
  const key = `owed:${accountId}:${card}`;
  if (card === null || !isCredit || wasTold(store, userId, key)) return;
  const accounts = readAccountsOwing(household, card);
  if (!accounts.some(({ id }) => id === accountId)) return;
  const today = dayOf(now());
  const payments = accounts.flatMap(({ id }) => selectRecords(store, SHOWN, userId, id, addDays(today, -LONGEST_PENDING_DAYS)));
  if (isOnItsWay(household, card, payments, today)) return;

  // Balances leave out what is pending. Of today's payments some come into the ledger only now, and count by themselves.
  const pending = payments.filter(({ status }) => status === 'pending');
  const toCome = payments.filter((payment) => payment.valuedOn >= today && ['open', 'held'].includes(fateOf(payment)));
  const balance = sumOf(accounts.map((account) => account.balance)) + total(pending) - total(toCome);
  endFormerCard(store, userId, accountId, today);
  const id = addAmountOwed(context, userId, { card, day: today, pence: -balance, source: accountId }, institutionName);
  store.prepare('UPDATE ledger_entries SET entry_key = ? WHERE id = ?').run(key, id);
  raise('transactions');
}

/**
 * The account may have had another card before. If it has paid with that for long, nothing is owed there from now on. Otherwise the
 * card was chosen by mistake, and so was its amount.
 */
function endFormerCard(store: Store, userId: number, accountId: string, today: Day): void {
  store.prepare(END_FORMER).run({ userId, accountId, today });
  store.prepare('DELETE FROM ledger_entries WHERE user_id = ? AND source = ?').run(userId, accountId);
}

const END_FORMER = `
  UPDATE ledger_entries SET pence = 0, day = @today, source = NULL, entry_key = NULL
  WHERE user_id = @userId AND source = @accountId
    AND card IN (SELECT card FROM bank_records JOIN ledger_entries ON ledger_entries.id = entry_id
                 WHERE bank_records.user_id = @userId AND account_id = @accountId)`;

/** Whoever has deleted such a row isn't told again. */
function wasTold(store: Store, userId: number, key: string): boolean {
  const isKnown = (table: string) =>
    store.prepare(`SELECT 1 FROM ${table} WHERE user_id = ? AND entry_key = ?`).get(userId, key) !== undefined;
  return isKnown('ledger_entries') || isKnown('deleted_entries');
}

/** All accounts of the card. Above zero some banks tell what may still be spent. */
function readAccountsOwing({ store, userId, currency }: Household, card: string): { id: string; balance: Pence }[] {
  return store
    .prepare('SELECT id, balance FROM bank_accounts WHERE user_id = ? AND configured_card = ? AND currency = ? AND balance <= 0')
    .all(userId, card, currency) as { id: string; balance: Pence }[];
}

const SHOWN = 'WHERE user_id = ? AND account_id = ? AND booked_on > ? AND gone_at IS NULL';

/** The current account has paid a bill, or somebody has typed a purchase, of which the card's bank doesn't know yet. */
function isOnItsWay({ store, userId }: Household, card: string, payments: readonly BankRecord[], today: Day): boolean {
  const lately = addDays(today, -ON_ITS_WAY_DAYS);
  const arrived = payments.filter(({ bookedOn }) => bookedOn > lately).map(({ amount }) => Math.abs(amount));
  const rows = store
    .prepare("SELECT pence FROM ledger_entries WHERE user_id = ? AND card = ? AND category != 'baseline' AND day > ? AND day <= ?")
    .pluck()
    .all(userId, card, lately, today) as Pence[];
  return rows.some((pence) => !arrived.includes(pence));
}

/**
 * What an account's payments come to that its card's amount owed holds, as the bank tells of them now: it may show a purchase only
 * later, or book another sum than it had shown.
 */
export function totalInAmountOwed(store: Store, userId: number, accountId: string, since: Day): Pence {
  return store
    .prepare(HELD)
    .pluck()
    .get({ userId, accountId, from: addDays(since, -LONGEST_PENDING_DAYS) }) as Pence;
}

const TOLD_FOR_ACCOUNT = `
  user_id = @userId AND ledger = 'CreditRepay' AND category = 'baseline'
  AND card = (SELECT configured_card FROM bank_accounts WHERE user_id = @userId AND id = @accountId)`;

const HELD = `
  SELECT ifnull(sum(amount), 0) FROM bank_records
  WHERE user_id = @userId AND account_id = @accountId AND booked_on >= @from AND (gone_at IS NULL OR status = 'booked')
    AND (opening = 'holds' OR coalesce(confirmed_on, pending_on, booked_on) < (SELECT max(day) FROM ledger_entries WHERE ${TOLD_FOR_ACCOUNT}))`;

/** Money has reached the account's card, or left it when negative, that its balance was without when it was told. */
export function moveAmountOwed(store: Store, userId: number, accountId: string, received: Pence, raise: Raise): void {
  if (received === 0) return;
  const { changes } = store
    .prepare(`UPDATE ledger_entries SET pence = pence - @received WHERE ${TOLD_FOR_ACCOUNT}`)
    .run({ userId, accountId, received });
  if (changes > 0) raise('transactions');
}

const total = (payments: readonly BankRecord[]): Pence => sumOf(payments.map(({ amount }) => amount));
