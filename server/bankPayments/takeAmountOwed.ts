import { addDays, dayOf, type Day } from '#domain/dates';
import { sumOf, type Pence } from '#domain/money';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { addAmountOwed } from '#server/ledger/amountOwed';
import { selectRecords, type BankRecord } from './bankRecord';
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
  const payments = selectRecords(store, SHOWN, userId, JSON.stringify(accounts.map(({ id }) => id)));
  if (isBillOnItsWay(household, card, payments, today)) return;

  // Balances leave out what is pending. Of today's payments some come into the ledger only now, and count by themselves.
  const pending = payments.filter(({ status }) => status === 'pending');
  const toCome = payments.filter((payment) => payment.valuedOn >= today && ['open', 'held'].includes(fateOf(payment)));
  const balance = sumOf(accounts.map((account) => account.balance)) + total(pending) - total(toCome);
  // It may have told the same of another card, by mistake.
  store.prepare('DELETE FROM ledger_entries WHERE user_id = ? AND source = ?').run(userId, accountId);
  const id = addAmountOwed(context, userId, { card, day: today, pence: -balance, source: accountId }, institutionName);
  store.prepare('UPDATE ledger_entries SET entry_key = ? WHERE id = ?').run(key, id);
  raise('transactions');
}

/** Whoever has deleted such a row isn't told again. */
function wasTold(store: Store, userId: number, key: string): boolean {
  const isKnown = (table: string) =>
    store.prepare(`SELECT 1 FROM ${table} WHERE user_id = ? AND entry_key = ?`).get(userId, key) !== undefined;
  return isKnown('ledger_entries') || isKnown('deleted_entries');
}

/** All accounts of the card. Above zero some banks tell what may still be spent. */
function readAccountsOwing({ store, userId, currency }: Household, card: string): { id: string; balance: Pence }[] {
  return store
    .prepare('SELECT id, balance FROM bank_accounts WHERE user_id = ? AND configured_card = ? AND currency = ? AND balance < 0')
    .all(userId, card, currency) as { id: string; balance: Pence }[];
}

const SHOWN = 'WHERE user_id = ? AND account_id IN (SELECT value FROM json_each(?)) AND gone_at IS NULL';

const ON_ITS_WAY_DAYS = 5;

/** The current account has paid it, and the card's bank doesn't know of it yet. */
function isBillOnItsWay({ store, userId }: Household, card: string, payments: readonly BankRecord[], today: Day): boolean {
  const lately = addDays(today, -ON_ITS_WAY_DAYS);
  const arrived = payments.filter(({ bookedOn }) => bookedOn > lately).map(({ amount }) => amount);
  const bills = store
    .prepare("SELECT pence FROM ledger_entries WHERE user_id = ? AND card = ? AND action = 'repayment' AND day > ?")
    .pluck()
    .all(userId, card, lately) as Pence[];
  return bills.some((pence) => !arrived.includes(pence));
}

/** What was bought before that day, and is shown only now, its balance didn't hold yet. */
export function addToAmountOwed(store: Store, userId: number, accountId: string, added: readonly string[], raise: Raise): void {
  const late = total(selectRecords(store, LATE, { userId, accountId, added: JSON.stringify(added) }));
  if (late === 0) return;
  store.prepare('UPDATE ledger_entries SET pence = pence - ? WHERE user_id = ? AND source = ?').run(late, userId, accountId);
  raise('transactions');
}

const LATE = `
  WHERE import_id IN (SELECT value FROM json_each(@added)) AND status = 'booked'
    AND (import_state = 'baseline' OR booked_on < (SELECT max(day) FROM ledger_entries WHERE user_id = @userId AND source = @accountId))`;

const total = (payments: readonly BankRecord[]): Pence => sumOf(payments.map(({ amount }) => amount));
