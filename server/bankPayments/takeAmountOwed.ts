import { dayOf, formatDay } from '#domain/dates';
import { cameAfter } from '#domain/ledger/cardDebt';
import { BASELINE } from '#domain/ledger/entry';
import { newDebtOf } from '#domain/ledger/kinds';
import { sumOf } from '#domain/money';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import { addAmountOwed } from '#server/ledger/amountOwed';
import { ledgerBook } from '#server/ledger/book';
import { owedOn } from '#server/ledger/engines/cards';
import type { StoredEntry } from '#server/ledger/storedEntry';
import { Household, type HouseholdAccount } from './household';
import { findUntold, noteBalance, readOwed } from './owedByBank';
import { takeWord } from './usersWord';

/**
 * Once the bank of a credit card has told a balance, the card gets a row "Owed on this day". That holds whatever the ledger's other rows
 * lack, so that together they owe what the bank says.
 */
export function takeAmountsOwed(context: ServerContext, userId: number): void {
  const household = new Household(context.store, userId);
  const accounts = [...household.accounts.values()].filter(({ isCredit }) => isCredit);
  if (accounts.length === 0) return;
  // Read inside of the transaction it wouldn't be kept for the page's next question.
  ledgerBook(context.store, userId);
  context.changes.commitAlone(userId, (raise) => {
    for (const { id } of accounts) noteBalance(household, id);
    for (const account of accounts) addFirstAmount(context, household, account, raise);
    for (const card of new Set(accounts.map((account) => account.card!))) followBank(household, card, raise);
  });
}

function addFirstAmount(context: ServerContext, household: Household, account: HouseholdAccount, raise: Raise): void {
  const { store, userId } = household;
  const [source, card] = [account.id, account.card!];
  const key = `owed:${source}:${card}`;
  if (store.prepare(WAS_TOLD).get({ userId, key })) return;
  const pence = readOwed(household, card);
  if (pence === null) return;
  endFormerCard(context, household, account);
  const day = dayOf(context.now());
  const typed = store.prepare(TYPED).pluck().get({ userId, card, day, pence }) as number | undefined;
  const id = typed ?? addAmountOwed(context, userId, { card, day, pence, source }, account.institutionName);
  store.prepare('UPDATE ledger_entries SET source = ?, entry_key = ? WHERE id = ?').run(source, key, id);
  raise('transactions');
}

/** Whoever has deleted such a row isn't told again. */
const WAS_TOLD = `
  SELECT 1 FROM ledger_entries WHERE user_id = @userId AND entry_key = @key
  UNION SELECT 1 FROM deleted_entries WHERE user_id = @userId AND entry_key = @key`;

/** Somebody has said just that today: their row becomes the bank's. */
const TYPED = `
  SELECT id FROM ledger_entries
  WHERE user_id = @userId AND card = @card AND ledger = 'CreditRepay' AND category = '${BASELINE}'
    AND day = @day AND pence = @pence AND source IS NULL`;

/**
 * The card's last such row takes on what the bank says, unless somebody has just said otherwise there: then the bank is corrected. What it
 * has yet to tell comes on top.
 */
function followBank(household: Household, card: string, raise: Raise): void {
  const { store, userId } = household;
  const told = store.prepare(LAST_TOLD).get(userId, card) as Pick<StoredEntry, 'id' | 'day' | 'source'> | undefined;
  if (!told) return;
  const later = findUntold(household, card).filter(cameAfter({ id: told.id, date: formatDay(told.day) }));
  const owed = owedOn(ledgerBook(store, userId), card) - sumOf(later.map(newDebtOf));
  if (told.source === null) return takeWord(household, card, told, owed);
  const missing = (readOwed(household, card) ?? owed) - owed;
  if (missing === 0) return;
  store.prepare('UPDATE ledger_entries SET pence = pence + ? WHERE id = ?').run(missing, told.id);
  raise('transactions');
}

const LAST_TOLD = `
  SELECT id, day, source FROM ledger_entries INDEXED BY ledger_entries_amounts_owed
  WHERE user_id = ? AND card = ? AND ledger = 'CreditRepay' AND category = '${BASELINE}' ORDER BY day DESC, id DESC LIMIT 1`;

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
