import { bulkObstacle, type BulkObstacle, type BulkRequest, type BulkUpdates, type NewCard } from '#domain/ledger/bulk';
import type { Day } from '#domain/dates';
import { BASELINE } from '#domain/ledger/entry';
import { normaliseName } from '#domain/merchants';
import type { Pence } from '#domain/money';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import { recordOf, textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { rememberMerchant } from '#server/merchants/merchantMap';
import { changeFundDeposit } from '#server/planning/sinkingFunds';
import { readCards } from '../cards';
import { readCard, readCategory, readCreditCard, readName } from '../entryRules';
import { checkInOpening, readOpeningDay } from '../opening';
import { areImported, removeEntries } from '../removal';
import type { StoredEntry } from '../storedEntry';
import { moveSubscriptionChoices } from '../subscriptionChoices';
import { recordBulkDeletion, recordBulkEdit } from './record';
import { readSelection } from './selection';

interface Change {
  updates: BulkUpdates;
  newCard: NewCard | null;
}

const refusals: Record<BulkObstacle, string> = {
  opening: 'The opening balance can only be changed by itself, in your ledger.',
  owed: 'What a card owes on a day can only be changed by itself.',
  brokerage: 'Entries of a brokerage account can only be changed by the brokerage.',
  fund: 'Sinking funds can only be used with debit cards.',
};

/** Changes or deletes many rows, each with all that follows from a single change of it. */
export function changeInBulk(context: ServerContext, userId: number, request: Record<string, unknown>, raise: Raise): void {
  const rows = readSelection(context, userId, request);
  if (request.operation === 'delete') {
    refuseObstacles(rows, null);
    deleteRows(context, userId, rows, raise);
  } else if (request.operation === 'update') {
    const change = readChange(context, userId, request.ledger as BulkRequest['ledger'], recordOf(request.updates));
    refuseObstacles(rows, change.newCard);
    updateRows(context, userId, rows, change.updates, raise);
  } else throw new Refusal('Choose whether to update or to delete.');
}

function refuseObstacles(rows: readonly StoredEntry[], newCard: NewCard | null): void {
  for (const row of rows) {
    const obstacle = bulkObstacle(row, newCard);
    if (obstacle) throw new Refusal(refusals[obstacle]);
  }
}

function readChange({ store }: ServerContext, userId: number, ledger: BulkRequest['ledger'], sent: Record<string, unknown>): Change {
  const given = Object.keys(sent).filter((field) => textOf(sent[field]).trim() !== '');
  const allowed = { Spending: ['name', 'category', 'region', 'card'], Income: ['name', 'category', 'region'], CreditRepay: ['card'] };
  if (given.length === 0) throw new Refusal('Choose at least one field to update.');
  if (!given.every((field) => allowed[ledger].includes(field))) throw new Refusal('This part of the entries can’t be changed here.');

  const updates: BulkUpdates = {};
  if (given.includes('name')) updates.name = readName(sent.name, ledger === 'Income' ? 'source' : 'merchant');
  if (given.includes('category')) updates.category = readCategory(sent.category);
  if (given.includes('region')) updates.region = textOf(sent.region).trim();
  if (!given.includes('card')) return { updates, newCard: null };
  const read = ledger === 'CreditRepay' ? readCreditCard : readCard;
  const { card, isCredit } = read(readCards(store, userId), sent.card);
  const toldOn = store.prepare(TOLD_ON).pluck().get(userId, card) as Day | null;
  return { updates: { ...updates, card }, newCard: { isCredit, toldOn } };
}

const TOLD_ON = `SELECT min(day) FROM ledger_entries WHERE user_id = ? AND card = ? AND ledger = 'CreditRepay' AND category = '${BASELINE}'`;

function updateRows(context: ServerContext, userId: number, rows: readonly StoredEntry[], updates: BulkUpdates, raise: Raise): void {
  const { store } = context;
  const fields = Object.keys(updates) as (keyof BulkUpdates)[];
  const changed = rows.filter((row) => fields.some((field) => row[field] !== updates[field]));
  if (changed.length === 0) return;
  const ids = JSON.stringify(changed.map(({ id }) => id));
  store
    .prepare(
      `UPDATE ledger_entries SET ${fields.map((field) => `${field} = @${field}`).join(', ')}
       WHERE id IN (SELECT value FROM json_each(@ids))`,
    )
    .run({ ...updates, ids });
  if (updates.card !== undefined) {
    store.prepare(NAME_MOVEMENTS).run(ids);
    const opening = readOpeningDay(store, userId) ?? 0;
    const older = changed.filter(({ day, inOpening }) => day < opening && inOpening !== 'holds');
    for (const row of older) checkInOpening(context, userId, row, { ...row, ...updates });
  }
  raise('transactions');
  if (areImported(store, ids)) raise('bankSync');
  if (rows.every(({ ledger }) => ledger !== 'CreditRepay')) {
    const after = changed.map((row) => ({ ...row, ...updates }));
    if (rememberMerchants(context, userId, after)) raise('merchantMap');
  }
  if (rows[0].ledger === 'Spending') moveSubscriptionChoices(store, userId, changed, updates);
  recordBulkEdit(context, userId, changed, updates);
}

/** A credit movement goes by the name of its card. */
const NAME_MOVEMENTS = "UPDATE ledger_entries SET name = card WHERE ledger = 'CreditRepay' AND id IN (SELECT value FROM json_each(?))";

/** Rows come newest first, and the newest of a merchant is what the user last chose for it. */
function rememberMerchants({ store }: ServerContext, userId: number, rows: readonly StoredEntry[]): boolean {
  const newest = new Map<string, StoredEntry>();
  for (const row of rows) {
    const key = `${normaliseName(row.name)}\n${row.region}`;
    if (!newest.has(key)) newest.set(key, row);
  }
  const isNews = [...newest.values()]
    .reverse()
    .map((row) => rememberMerchant(store, userId, { ...row, card: row.ledger === 'Spending' ? row.card : undefined }));
  return isNews.includes(true);
}

function deleteRows(context: ServerContext, userId: number, rows: readonly StoredEntry[], raise: Raise): void {
  const fundMoney = new Map<string, Pence>();
  for (const { sinkingFund: fund, pence } of rows) if (fund) fundMoney.set(fund, (fundMoney.get(fund) ?? 0) + pence);
  removeEntries(
    context.store,
    rows.map(({ id }) => id),
    raise,
  );
  for (const [fund, pence] of fundMoney) changeFundDeposit(context.store, userId, fund, pence);
  if (fundMoney.size > 0) raise('sinkingFunds');
  recordBulkDeletion(context, userId, rows);
}
