import { dayOf, type Day } from '#domain/dates';
import type { Pence } from '#domain/money';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { addAmountOwed } from '#server/ledger/amountOwed';
import { Household, type HouseholdAccount } from './household';

/**
 * What was owed on a credit card before the ledger began only its bank knows. A row of the day on which that
 * first tells a balance holds all that the bank tells of and no later row counts, whatever becomes of it.
 */
export function takeAmountsOwed(context: ServerContext, userId: number, raise: Raise): void {
  const household = new Household(context.store, userId);
  const accounts = [...household.accounts.values()].filter(({ isCredit }) => isCredit);
  for (const account of accounts) takeFirstAmount(context, household, account, raise);
  for (const card of new Set(accounts.map((account) => account.card!))) followPayments(household, card, raise);
}

function takeFirstAmount(context: ServerContext, household: Household, account: HouseholdAccount, raise: Raise): void {
  const { store, now } = context;
  const { userId, currency } = household;
  const [accountId, card, today] = [account.id, account.card!, dayOf(now())];
  store.prepare(TAKE_BALANCES).run({ userId, card, currency });
  const key = `owed:${accountId}:${card}`;
  if (wasTold(store, userId, key)) return;
  const pence = readOwed(household, card, { id: Number.MAX_SAFE_INTEGER, day: today });
  if (pence === null) return;
  endFormerCard(context, household, account);
  const id = addAmountOwed(context, userId, { card, day: today, pence, source: accountId }, account.institutionName);
  store.prepare('UPDATE ledger_entries SET entry_key = ? WHERE id = ?').run(key, id);
  raise('transactions');
}

/** Of each account of the card that has none, or has forgotten it with a new balance. Above zero some banks tell what may still be spent. */
const TAKE_BALANCES = `
  UPDATE bank_accounts AS account
  SET balance_before = balance - (SELECT ifnull(sum(amount), 0) FROM bank_records
                                  WHERE user_id = @userId AND account_id = account.id AND status = 'booked' AND import_state != 'superseded')
  WHERE user_id = @userId AND configured_card = @card AND currency = @currency AND balance <= 0
    AND balance_before IS NULL AND last_success_at IS NOT NULL`;

/** Until somebody has given the row another amount. */
function followPayments(household: Household, card: string, raise: Raise): void {
  const { store, userId } = household;
  const told = store.prepare(TOLD).get(userId, card) as { id: number; day: Day } | undefined;
  const pence = told && readOwed(household, card, told);
  if (!told || pence === null) return;
  const { changes } = store.prepare('UPDATE ledger_entries SET pence = @pence WHERE id = @id AND pence != @pence').run({ ...told, pence });
  if (changes > 0) raise('transactions');
}

const TOLD = `
  SELECT id, day FROM ledger_entries
  WHERE user_id = ? AND card = ? AND entry_key BETWEEN 'owed:' AND 'owed;' AND source IS NOT NULL ORDER BY day DESC, id DESC LIMIT 1`;

/** What the row of that day holds; null if no bank has told a balance. */
function readOwed({ store, userId }: Household, card: string, told: { id: number; day: Day }): Pence | null {
  return store
    .prepare(OWED)
    .pluck()
    .get({ userId, card, ...told }) as Pence | null;
}

/** A purchase is owed whole from its first day, however many months it is spread over. */
const PAID_ON = 'ifnull((SELECT first_day FROM ledger_spreads WHERE id = row.spread_id), row.day)';
/** The row of a payment comes on top of it. */
const IS_LATER = `row.card = @card AND (${PAID_ON} > @day OR (${PAID_ON} = @day AND row.id > @id AND ifnull(in_opening, 'twice') = 'twice'))`;

/**
 * A payment has no row yet, and that would come on top. What the user has ignored may stand in the ledger as something else; but a bill
 * that was under way is ignored because it is paid already.
 */
const WOULD_BE_LATER = `
  coalesce(confirmed_on, pending_on, booked_on) >= @day AND (opening IS NULL OR (opening = 'unsure' AND import_state != 'ignored'))`;

const OWED = `
  SELECT -sum(balance_before + (
    SELECT ifnull(sum(amount), 0) FROM bank_records LEFT JOIN ledger_entries AS row ON row.id = entry_id
    WHERE bank_records.user_id = @userId AND account_id = account.id AND (gone_at IS NULL OR status = 'booked') AND import_state != 'superseded'
      AND NOT iif(row.id IS NULL, ${WOULD_BE_LATER}, ${IS_LATER})))
  FROM bank_accounts AS account WHERE user_id = @userId AND configured_card = @card AND balance_before IS NOT NULL`;

/**
 * The account may have had another card before. If it has paid with that for long, only what the card's other accounts tell is owed there
 * from now on. Otherwise the card was chosen by mistake, and so was its amount.
 */
function endFormerCard(context: ServerContext, { store, userId, accounts }: Household, { id, institutionName }: HouseholdAccount): void {
  const ended = store.prepare(END_FORMER).pluck().all({ userId, accountId: id }) as string[];
  store.prepare('DELETE FROM ledger_entries WHERE user_id = ? AND source = ?').run(userId, id);
  for (const card of ended) {
    const other = [...accounts.values()].find((account) => account.card === card);
    const rowId = addAmountOwed(context, userId, { card, day: dayOf(context.now()), pence: 0, source: other?.id }, institutionName);
    if (other) store.prepare("UPDATE ledger_entries SET entry_key = 'owed:' || id WHERE id = ?").run(rowId);
  }
}

const END_FORMER = `
  UPDATE ledger_entries SET source = NULL, entry_key = NULL
  WHERE user_id = @userId AND source = @accountId
    AND card IN (SELECT card FROM bank_records JOIN ledger_entries ON ledger_entries.id = entry_id
                 WHERE bank_records.user_id = @userId AND account_id = @accountId)
  RETURNING card`;

/** Whoever has deleted such a row isn't told again. */
function wasTold(store: Store, userId: number, key: string): boolean {
  const isKnown = (table: string) =>
    store.prepare(`SELECT 1 FROM ${table} WHERE user_id = ? AND entry_key = ?`).get(userId, key) !== undefined;
  return isKnown('ledger_entries') || isKnown('deleted_entries');
}
