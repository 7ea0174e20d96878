import { formatDay, type Day } from '#domain/dates';
import { cameAfter } from '#domain/ledger/cardDebt';
import { newDebtOf } from '#domain/ledger/kinds';
import { sumOf, type Pence } from '#domain/money';
import type { StoredEntry } from '#server/ledger/storedEntry';
import { selectRecords } from './bankRecord';
import type { Household } from './household';
import { findUntold, readOwed } from './owedByBank';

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
 * Somebody's word may be ahead of their bank's balance: what the bank tells next was in there already, up to that sum, if it was paid by that
 * day or typed before. Belongs before the payments that were `added` are joined with rows.
 */
export function keepWord(household: Household, accountId: string, added: readonly string[]): void {
  const { store, userId, accounts } = household;
  const card = accounts.get(accountId)?.card;
  const word = store.prepare(LAST_WORD).get({ userId, card }) as { id: number; day: Day } | undefined;
  if (!card || !word || added.length === 0) return;
  const isLater = cameAfter({ id: word.id, date: formatDay(word.day) });
  const untold = findUntold(household, card, added);
  const [later, earlier] = [true, false].map((is) => untold.filter((row) => isLater(row) === is).map(newDebtOf));
  const told = selectRecords(store, 'WHERE import_id IN (SELECT value FROM json_each(?))', JSON.stringify(added))
    .filter(({ amount }) => !takeOne(later, -amount))
    .filter(({ amount, valuedOn }) => takeOne(earlier, -amount) || valuedOn <= word.day);
  const pence = -sumOf(told.map(({ amount }) => amount));
  const ahead = store.prepare(AHEAD).pluck().get({ id: word.id }) as Pence | null;
  // Without a balance of the bank's own nobody knows better.
  correctWord(household, word.id, -(ahead === null ? pence : middleOf(0, pence, ahead)));
}

/** Takes one such sum out of the list, if there is any. */
function takeOne(sums: Pence[], sum: Pence): boolean {
  const index = sums.indexOf(sum);
  if (index >= 0) sums.splice(index, 1);
  return index >= 0;
}

const middleOf = (...three: Pence[]): Pence => three.sort((one, other) => one - other)[1];

/** By how much somebody's word is still higher than what the bank's balances say. */
const AHEAD = `
  SELECT (SELECT pence FROM balances_before WHERE user_id = word.user_id AND account_id = word.account_id AND told_by IS NULL
          GROUP BY pence ORDER BY count(*) DESC, min(id) LIMIT 1) - word.pence
  FROM balances_before AS word WHERE told_by = @id`;

const LAST_WORD = `
  SELECT told_by AS id, day FROM balances_before
  WHERE user_id = @userId AND account_id IN (SELECT id FROM bank_accounts WHERE user_id = @userId AND configured_card = @card)
    AND told_by IS NOT NULL
  ORDER BY told_by DESC LIMIT 1`;
