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
 * Some purchases were in somebody's word already, though their bank tells of them only now: what they had typed by then, and what explains
 * why their word was higher than the bank's. Belongs before the payments that were `added` are joined with rows.
 */
export function keepWord(household: Household, accountId: string, added: readonly string[]): void {
  const { store, userId, accounts } = household;
  const card = accounts.get(accountId)?.card;
  const word = store.prepare(LAST_WORD).get({ userId, card }) as { id: number; day: Day } | undefined;
  if (!card || !word || added.length === 0) return;
  const isLater = cameAfter({ id: word.id, date: formatDay(word.day) });
  const untold = findUntold(household, card, added);
  const [later, earlier] = [true, false].map((is) => untold.filter((row) => isLater(row) === is).map(newDebtOf));
  const news = selectRecords(store, 'WHERE import_id IN (SELECT value FROM json_each(?))', JSON.stringify(added))
    .map(({ amount, valuedOn }) => ({ pence: -amount, valuedOn }))
    .filter(({ pence }) => !takeOne(later, pence));
  const typed = news.filter(({ pence }) => takeOne(earlier, pence));
  const others = news.filter((each) => each.valuedOn <= word.day && !typed.includes(each)).map(({ pence }) => pence);
  const gap = store.prepare(GAP).pluck().get({ id: word.id }) as Pence | null;
  const typedPence = sumOf(typed.map(({ pence }) => pence));
  // Without a balance of the bank's own nobody knows better.
  const known = gap === null ? others : explain(others, gap - typedPence);
  correctWord(household, word.id, -typedPence - sumOf(known));
}

/** Purchases that add up to a sum, or else as many as go into it: the bank may tell of the rest tomorrow. */
function explain(purchases: readonly Pence[], sum: Pence): readonly Pence[] {
  const exact = findSum(purchases.slice(0, 12), sum);
  if (exact) return exact;
  let rest = sum;
  return purchases.filter((pence) => pence > 0 && pence <= rest && (rest -= pence) >= 0);
}

function findSum([first, ...others]: readonly Pence[], sum: Pence): readonly Pence[] | null {
  if (sum === 0 || first === undefined) return sum === 0 ? [] : null;
  const rest = findSum(others, sum - first);
  return rest ? [first, ...rest] : findSum(others, sum);
}

/** By how much somebody's word is still higher than what the bank's balances say. */
const GAP = `
  SELECT (SELECT pence FROM balances_before WHERE user_id = word.user_id AND account_id = word.account_id AND told_by IS NULL
          GROUP BY pence ORDER BY count(*) DESC, min(id) LIMIT 1) - word.pence
  FROM balances_before AS word WHERE told_by = @id`;

const LAST_WORD = `
  SELECT told_by AS id, day FROM balances_before
  WHERE user_id = @userId AND account_id IN (SELECT id FROM bank_accounts WHERE user_id = @userId AND configured_card = @card)
    AND told_by IS NOT NULL
  ORDER BY told_by DESC LIMIT 1`;
