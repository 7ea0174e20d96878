import { formatDay, parseDay } from '#domain/dates';
import { isBaselineIncome, normaliseCreditAction, titleOfMovement, type LedgerKind } from '#domain/ledger/entry';
import { toPence, type Pence } from '#domain/money';
import { recordActivity } from '#server/activity/activityLog';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { changeFundDeposit } from '#server/planning/sinkingFunds';
import type { ReserveMovement } from './engines/reserve';
import { findEntry } from './entries';
import { removeEntries, removeReserveMovement } from './removal';
import type { StoredEntry } from './storedEntry';

type Request = Record<string, unknown>;

const GONE = 'This entry is no longer in your ledger.';

/**
 * Deletes a spending or income row; of a purchase paid off over months, all its
 * rows and nothing else. Money that a sinking fund paid goes back to the fund.
 */
export function deleteTransaction(
  context: ServerContext,
  userId: number,
  ledger: 'Spending' | 'Income',
  request: Request,
  raise: Raise,
): void {
  const { store } = context;
  const row = findRow(store, userId, ledger, request.db_id, {
    name: textOf(request.name),
    category: textOf(request.category),
    region: textOf(request.region),
    card: textOf(request.card),
    day: parseDay(request.date),
    pence: toPence(Number(request.amount)),
  });
  if (row.brokerage) throw new Refusal('Entries of a brokerage account can only be changed by the brokerage.');
  if (isBaselineIncome(row)) throw new Refusal('The opening balance can be changed, but not deleted.');

  const pence = row.spreadId === null ? row.pence : spreadTotal(store, row.spreadId);
  removeEntries(store, row.spreadId === null ? [row.id] : spreadRows(store, row.spreadId), raise);
  if (row.sinkingFund) {
    changeFundDeposit(store, userId, row.sinkingFund, pence);
    raise('sinkingFunds');
  }
  const kind = ledger.toLowerCase();
  recordDeletion(context, userId, { kind, entityType: kind, name: row.name, pence }, [
    row.spreadId === null ? '' : 'Spread cost',
    ledger === 'Income' ? row.category : row.card,
    row.sinkingFund ? `Sinking fund: ${row.sinkingFund}` : '',
    formatDay(row.day),
  ]);
}

export function deleteCreditMovement(context: ServerContext, userId: number, request: Request, raise: Raise): void {
  const { store } = context;
  const row = findRow(store, userId, 'CreditRepay', request.id, {
    card: textOf(request.card),
    action: normaliseCreditAction(request.action),
    day: parseDay(request.date),
    pence: toPence(Number(request.amount)),
  });
  removeEntries(store, [row.id], raise);
  recordDeletion(context, userId, { kind: titleOfMovement(row), entityType: 'credit_repayment', name: row.card, pence: row.pence }, [
    formatDay(row.day),
  ]);
}

export function deleteLoanPayment(context: ServerContext, userId: number, request: Request, raise: Raise): void {
  const { store } = context;
  const row = findRow(store, userId, 'LoanRepay', request.repaymentId, {});
  removeEntries(store, [row.id], raise);
  raise('loans', 'bankSync');
  recordDeletion(context, userId, { kind: 'loan payment', entityType: 'loan_repayment', name: row.name, pence: row.pence }, [
    formatDay(row.day),
  ]);
}

export function deleteReserveMovement(context: ServerContext, userId: number, request: Request, raise: Raise): void {
  const { store } = context;
  const columns = 'SELECT id, day, pence, name FROM reserve_movements WHERE user_id = ?';
  const id = Number(request.id);
  const movement = (
    id > 0
      ? store.prepare(`${columns} AND id = ?`).get(userId, id)
      : store
          .prepare(`${columns} AND day = ? AND pence = ? AND name = ? ORDER BY id LIMIT 1`)
          .get(userId, parseDay(request.date), toPence(Number(request.amount)), textOf(request.name))
  ) as ReserveMovement | undefined;
  if (!movement) throw new Refusal(GONE);
  removeReserveMovement(store, movement.id);
  raise('restEasy');
  const { name, pence, day } = movement;
  recordDeletion(context, userId, { kind: 'Rava Devi', entityType: 'rest_easy', name, pence }, [formatDay(day)]);
}

/** The id decides. Only a row that never learnt its id is looked up by what it shows. */
function findRow(
  store: Store,
  userId: number,
  ledger: LedgerKind,
  id: unknown,
  shown: Record<string, string | number | null>,
): StoredEntry {
  const known = Number(id) > 0 ? Number(id) : findShownRow(store, userId, ledger, shown);
  const row = known ? findEntry(store, userId, known) : undefined;
  if (!row || row.ledger !== ledger) throw new Refusal(GONE);
  return row;
}

function findShownRow(store: Store, userId: number, ledger: LedgerKind, shown: Record<string, string | number | null>): number | undefined {
  const columns = Object.keys(shown);
  if (columns.length === 0) return undefined;
  const conditions = ['user_id', 'ledger', ...columns].map((column) => `${column} = ?`).join(' AND ');
  return store
    .prepare(`SELECT id FROM ledger_entries WHERE ${conditions} ORDER BY id`)
    .pluck()
    .get(userId, ledger, ...Object.values(shown)) as number | undefined;
}

function spreadTotal(store: Store, spreadId: number): Pence {
  return store.prepare('SELECT pence FROM ledger_spreads WHERE id = ?').pluck().get(spreadId) as Pence;
}

function spreadRows(store: Store, spreadId: number): number[] {
  return store.prepare('SELECT id FROM ledger_entries WHERE spread_id = ?').pluck().all(spreadId) as number[];
}

interface Deleted {
  kind: string;
  entityType: string;
  name: string;
  pence: Pence;
}

function recordDeletion(context: ServerContext, userId: number, deleted: Deleted, details: string[]): void {
  recordActivity(context, userId, {
    title: `Deleted ${deleted.kind}: ${deleted.name}`,
    summary: details.filter(Boolean).join(' - '),
    amount: deleted.pence,
    entityType: deleted.entityType,
    operation: 'deleted',
  });
}
