import { formatDay, type Day } from '#domain/dates';
import { cameAfter } from '#domain/ledger/cardDebt';
import { newDebtOf } from '#domain/ledger/kinds';
import { sumOf, type Pence } from '#domain/money';
import type { StoredEntry } from '#server/ledger/storedEntry';
import { selectRecords } from './bankRecord';
import type { Household } from './household';
import { findUntold, readOwed, takeOne } from './owedByBank';

/**
 * What somebody says they owe on a linked card is a balance like the bank's, only surer: from then on their row follows the bank's payments,
 * too. `owed` is what that would have to say now.
 */
export function takeWord(household: Household, card: string, { id, day }: Pick<StoredEntry, 'id' | 'day'>, owed: Pence): void {
  const { store, userId, currency } = household;
  store.prepare('DELETE FROM balances_before WHERE told_by = ?').run(id);
  const { changes } = store.prepare(ADD_WORD).run({ userId, card, currency, id, day });
  if (changes === 0) return;
  correctWord(household, id, owed - readOwed(household, card)!);
  store.prepare("UPDATE ledger_entries SET source = 'manual' WHERE id = ?").run(id);
}

const ADD_WORD = `
  INSERT OR REPLACE INTO balances_before (user_id, account_id, day, pence, told_by)
  SELECT user_id, id, @day, 0, @id FROM bank_accounts
  WHERE user_id = @userId AND configured_card = @card AND currency = @currency AND last_success_at IS NOT NULL LIMIT 1`;

function correctWord({ store }: Household, id: number, missing: Pence): void {
  store.prepare('UPDATE OR REPLACE balances_before SET pence = pence - ? WHERE told_by = ?').run(missing, id);
}

/**
 * Some purchases were in somebody's word already, though their bank tells of them only now: what they had typed by then, and what is booked
 * for that day or before without having been pending. Belongs before the payments that were `added` are joined with rows.
 */
export function keepWord(household: Household, accountId: string, added: readonly string[]): void {
  const { store, userId, accounts } = household;
  const card = accounts.get(accountId)?.card;
  const word = store.prepare(LAST_WORD).get({ userId, card }) as { id: number; day: Day } | undefined;
  if (!card || !word || added.length === 0) return;
  const isLater = cameAfter({ id: word.id, date: formatDay(word.day) });
  const untold = findUntold(household, card, added);
  const [later, earlier] = [true, false].map((is) => untold.filter((row) => isLater(row) === is).map(newDebtOf));
  const known = selectRecords(store, 'WHERE import_id IN (SELECT value FROM json_each(?))', JSON.stringify(added)).filter(
    ({ amount, status, valuedOn }) =>
      !takeOne(later, -amount) && (takeOne(earlier, -amount) || (status === 'booked' && valuedOn <= word.day)),
  );
  correctWord(household, word.id, sumOf(known.map(({ amount }) => amount)));
}

const LAST_WORD = `
  SELECT told_by AS id, day FROM balances_before
  WHERE user_id = @userId AND account_id IN (SELECT id FROM bank_accounts WHERE user_id = @userId AND configured_card = @card)
    AND told_by IS NOT NULL
  ORDER BY told_by DESC LIMIT 1`;
