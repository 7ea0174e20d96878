import { addDays, dayOf } from '#domain/dates';
import type { Pence } from '#domain/money';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { addAmountOwed } from '#server/ledger/amountOwed';
import { Household } from './household';

/**
 * What was owed on a credit card before the ledger began only its bank knows. It is asked once: what comes later is told payment by
 * payment.
 */
export function takeAmountOwed(context: ServerContext, userId: number, accountId: string, raise: Raise): void {
  const { store, now } = context;
  const { accounts, currency } = new Household(store, userId);
  const { card = null, isCredit = false, institutionName = '' } = accounts.get(accountId) ?? {};
  if (card === null || !isCredit) return;
  const key = `owed:${accountId}:${card}`;
  const day = dayOf(now());
  const pence = store
    .prepare(TOLD)
    .pluck()
    .get({ userId, accountId, card, key, currency, day, lately: addDays(day, -ON_ITS_WAY_DAYS) });
  if (typeof pence !== 'number') return;
  // It may have told the same of another card, by mistake.
  store.prepare('DELETE FROM ledger_entries WHERE user_id = ? AND source = ?').run(userId, accountId);
  const id = addAmountOwed(context, userId, { card, day, pence, source: accountId }, institutionName);
  store.prepare('UPDATE ledger_entries SET entry_key = ? WHERE id = ?').run(key, id);
  raise('transactions');
}

/**
 * All accounts of the card together, if this one hasn't been asked, nor its answer deleted. Balances leave out what is pending; what
 * is open and of today comes into the ledger later. Above zero some banks tell what may still be spent. While a bill is on its way
 * from the current account, the card's bank doesn't know of it yet.
 */
const TOLD = `
  WITH accounts AS (SELECT id, balance FROM bank_accounts
                    WHERE user_id = @userId AND configured_card = @card AND currency = @currency AND balance < 0),
       told AS (SELECT * FROM bank_records WHERE user_id = @userId AND account_id IN (SELECT id FROM accounts) AND gone_at IS NULL)
  SELECT -sum(balance)
         - (SELECT ifnull(sum(amount * ((status = 'pending') - (import_state IN ('new', 'needs_review', 'held') AND valued_on >= @day))), 0)
            FROM told)
  FROM accounts
  WHERE @accountId IN (SELECT id FROM accounts)
    AND @key NOT IN (SELECT entry_key FROM ledger_entries WHERE user_id = @userId AND entry_key IS NOT NULL
                     UNION ALL SELECT entry_key FROM deleted_entries WHERE user_id = @userId)
    AND NOT EXISTS (SELECT 1 FROM ledger_entries WHERE user_id = @userId AND day > @lately AND card = @card
                    AND action = 'repayment' AND pence NOT IN (SELECT amount FROM told WHERE booked_on > @lately))`;

const ON_ITS_WAY_DAYS = 5;

/** What was bought before the account was linked, and is shown only now, its balance didn't hold yet. */
export function addToAmountOwed(store: Store, userId: number, accountId: string, added: readonly string[], raise: Raise): void {
  const late = store.prepare(LATE).pluck().get(JSON.stringify(added)) as Pence;
  if (late === 0) return;
  store.prepare('UPDATE ledger_entries SET pence = pence - ? WHERE user_id = ? AND source = ?').run(late, userId, accountId);
  raise('transactions');
}

const LATE = `
  SELECT ifnull(sum(amount), 0) FROM bank_records
  WHERE import_id IN (SELECT value FROM json_each(?)) AND import_state = 'baseline' AND status = 'booked'`;
