import { dayOf } from '#domain/dates';
import { BASELINE } from '#domain/ledger/entry';
import type { Pence } from '#domain/money';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { addAmountOwed } from '#server/ledger/amountOwed';
import type { StoredEntry } from '#server/ledger/storedEntry';
import { Household, type HouseholdAccount } from './household';

/**
 * What is owed on a linked credit card only its bank knows. On the first day on which that tells a balance, the card gets a row "Owed
 * on this day". The row holds all that the bank tells of, but for what later rows count. It is worked out anew each time, so that the
 * card owes what its bank says, whatever becomes of the others.
 */
export function takeAmountsOwed(context: ServerContext, userId: number, raise: Raise): void {
  const household = new Household(context.store, userId);
  const accounts = [...household.accounts.values()].filter(({ isCredit }) => isCredit);
  const cards = new Set(accounts.map(({ card }) => card!));
  for (const card of cards) context.store.prepare(KEEP_BALANCES).run({ userId, card, currency: household.currency });
  for (const account of accounts) addFirstAmount(context, household, account, raise);
  for (const card of cards) followBank(household, card, raise);
}

/** What a bank shows no more came to nothing, or comes again under another name. */
const IS_SHOWN = "gone_at IS NULL AND import_state != 'superseded'";

/**
 * Keeps of a balance what there was before all payments that the bank tells of: some banks renew it a day later than these. Where there
 * is none yet, or `syncAccount` has forgotten it for a surer one. Above zero some banks tell what may still be spent.
 */
const KEEP_BALANCES = `
  UPDATE bank_accounts AS account
  SET balance_before = balance - (SELECT ifnull(sum(amount), 0) FROM bank_records
                                  WHERE user_id = @userId AND account_id = account.id AND status = 'booked' AND ${IS_SHOWN})
  WHERE user_id = @userId AND configured_card = @card AND currency = @currency AND balance <= 0
    AND balance_before IS NULL AND last_success_at IS NOT NULL`;

function addFirstAmount(context: ServerContext, household: Household, account: HouseholdAccount, raise: Raise): void {
  const { store, userId } = household;
  const [source, card, day] = [account.id, account.card!, dayOf(context.now())];
  const key = `owed:${source}:${card}`;
  if (wasTold(store, userId, key)) return;
  const pence = readOwed(household, card, { id: Number.MAX_SAFE_INTEGER, day });
  if (pence === null) return;
  endFormerCard(context, household, account);
  const id = addAmountOwed(context, userId, { card, day, pence, source }, account.institutionName);
  store.prepare('UPDATE ledger_entries SET entry_key = ? WHERE id = ?').run(key, id);
  raise('transactions');
}

/** Until somebody has given the row another amount. */
function followBank(household: Household, card: string, raise: Raise): void {
  const { store, userId } = household;
  const last = store.prepare(LAST_OF_BANK).get(userId, card) as RowOwed | undefined;
  const pence = last && readOwed(household, card, last);
  if (!last || pence === null) return;
  const { changes } = store.prepare('UPDATE ledger_entries SET pence = @pence WHERE id = @id AND pence != @pence').run({ ...last, pence });
  if (changes > 0) raise('transactions');
}

type RowOwed = Pick<StoredEntry, 'id' | 'day'>;

const LAST_OF_BANK = `
  SELECT id, day FROM ledger_entries
  WHERE user_id = ? AND card = ? AND ledger = 'CreditRepay' AND category = '${BASELINE}' AND source IS NOT NULL
  ORDER BY day DESC, id DESC LIMIT 1`;

/** What the row of that day holds; null if no bank has told a balance. */
function readOwed({ store, userId }: Household, card: string, { id, day }: RowOwed): Pence | null {
  return store.prepare(OWED).pluck().get({ userId, card, id, day }) as Pence | null;
}

/** A purchase is owed whole from its first day, however many months it is spread over. */
const PAID_ON = 'ifnull((SELECT first_day FROM ledger_spreads WHERE id = row.spread_id), row.day)';
/** `isAfter` in `cardDebt.ts` says the same: of that day it is what came into the ledger later, unless its bank had shown it before. */
const IS_LATER = `row.card = @card AND (${PAID_ON}, iif(in_opening IN ('holds', 'would'), 0, row.id)) > (@day, @id)`;
/** A payment that has no row yet. */
const WILL_BE_LATER = 'opening IS NULL AND coalesce(confirmed_on, pending_on, booked_on) >= @day';

const OWED = `
  SELECT -sum(balance_before + (
    SELECT ifnull(sum(amount), 0) FROM bank_records LEFT JOIN ledger_entries AS row ON row.id = entry_id
    WHERE bank_records.user_id = @userId AND account_id = account.id AND ${IS_SHOWN}
      AND NOT iif(row.id IS NULL, ${WILL_BE_LATER}, ${IS_LATER})))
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
    addAmountOwed(context, userId, { card, day: dayOf(context.now()), pence: 0, source: other?.id }, institutionName);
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
