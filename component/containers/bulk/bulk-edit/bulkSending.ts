import { changeLedger } from '#core/ledger/changeLedger';
import { framePainted } from '#core/motion/drawingTurns';
import { breathe } from '#core/motion/motion';
import type { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import { getAppliedVersion } from '#core/state/storeVersions';
import { LEDGER_MOVED_ON } from '#domain/ledger/bulk';
import type { LedgerEntry } from '#domain/ledger/entry';
import { filterOptionsOf } from '#domain/ledger/filterOptions';
import { ledgerRead } from './ledgerRead';
import type { BulkChange, BulkRule } from './rule';
import type { BulkPreview } from './selection';

export type Outcome = { isDone: true } | { isDone: false; hasMovedOn: boolean; message: string };

/** Changes exactly these rows. Where that comes to nothing, the ledger has been read again before the answer. */
export async function sendBulkChange(service: LumetoService, rule: BulkRule, change: BulkChange, preview: BulkPreview): Promise<Outcome> {
  const { ledger } = rule;
  const { operation, updates } = change;
  const isUpdate = operation === 'update';
  const ids = preview.entries.map(({ id }) => id!);
  const body = { ledger, operation, ids, chosenFrom: getAppliedVersion('transactions'), ...(isUpdate && { updates }) };
  const take = rowsOf(preview);
  const put = isUpdate ? take.map((row) => changeRow(row, updates)) : [];
  // The dialog shows first that it is busy: together with the ledger that would make a long frame.
  await framePainted();
  let isAnswered = false;
  const reply = await changeLedger({
    take,
    put,
    alsoChanges: ['merchantMap'],
    source: 'bulk_edit',
    send: async () => {
      // The ledger is drawn first.
      await breathe();
      const answer = await service.bulkTransaction(body);
      isAnswered = true;
      return answer;
    },
    // The dialog says it itself, once it knows what the ledger holds.
    warn: () => {},
    record: {
      title: `Bulk ${isUpdate ? 'edited' : 'deleted'} ${ledger}`,
      amount: preview.total,
      details: [`${ids.length} matched`],
    },
  });
  if (reply.success) {
    await breathe();
    FinancialState.TRANSACTION.FILTER_OPTIONS = filterOptionsOf(FinancialState.TRANSACTION.LIST);
    return { isDone: true };
  }
  const hasMovedOn = reply.code === LEDGER_MOVED_ON;
  const message = reply.message || 'Bulk edit failed.';
  if (isAnswered && !hasMovedOn) return { isDone: false, hasMovedOn, message };

  const isRead = await ledgerRead();
  if (isAnswered) return { isDone: false, hasMovedOn, message };
  // The server may have made it all the same.
  if (isRead && isMade(change, new Set(ids))) return { isDone: true };
  const silence = isRead
    ? 'No answer came, and your ledger is unchanged. Try again.'
    : 'No answer came. Your ledger will show whether the change was made.';
  return { isDone: false, hasMovedOn, message: silence };
}

/** The selection as the ledger lists it: of a purchase paid in instalments every one. */
function rowsOf({ entries }: BulkPreview): LedgerEntry[] {
  const ids = new Set(entries.map(({ id }) => id));
  return FinancialState.TRANSACTION.LIST.filter(({ id, dpa }) => ids.has(dpa?.parentId ?? id));
}

/** A credit movement goes by the name of its card. */
function changeRow(row: LedgerEntry, updates: BulkChange['updates']): LedgerEntry {
  return { ...row, ...updates, ...(row.ledger === 'CreditRepay' && { name: updates.card }) };
}

/** Whether the ledger on show has the change. */
function isMade({ operation, updates }: BulkChange, ids: ReadonlySet<number>): boolean {
  const rows = FinancialState.TRANSACTION.LIST.filter(({ id }) => ids.has(id!));
  if (operation === 'delete') return rows.length === 0;
  const fields = Object.entries(updates) as [keyof LedgerEntry, string][];
  return rows.length > 0 && rows.every((row) => fields.every(([field, value]) => row[field] === value));
}
