import { changeLedger } from '#core/ledger/changeLedger';
import type { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import { getAppliedVersion } from '#core/state/storeVersions';
import { LEDGER_MOVED_ON } from '#domain/ledger/bulk';
import type { LedgerEntry } from '#domain/ledger/entry';
import { ledgerRead } from './ledgerRead';
import type { BulkChange, BulkRule } from './rule';
import type { BulkPreview } from './selection';

export type Outcome =
  /** The ledger on show may still be the old one. */
  { isDone: true; isShown: boolean } | { isDone: false; hasMovedOn: boolean; message: string };

/** Sends a change of exactly these rows, and waits until the ledger shows it. */
export async function sendBulkChange(service: LumetoService, rule: BulkRule, change: BulkChange, preview: BulkPreview): Promise<Outcome> {
  const { ledger } = rule;
  const { operation, updates } = change;
  const isUpdate = operation === 'update';
  const ids = preview.entries.map(({ id }) => id!);
  const body = { ledger, operation, ids, chosenFrom: getAppliedVersion('transactions'), ...(isUpdate && { updates }) };
  let isAnswered = false;
  const reply = await changeLedger({
    reads: isUpdate ? ['transactions'] : ['transactions', 'sinkingFunds'],
    source: 'bulk_edit',
    send: async () => {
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
  const hasMovedOn = reply.code === LEDGER_MOVED_ON;
  const message = reply.message || 'Bulk edit failed.';
  if (isAnswered && !reply.success && !hasMovedOn) return { isDone: false, hasMovedOn, message };

  const isShown = await ledgerRead();
  if (reply.success) return { isDone: true, isShown };
  if (isAnswered) return { isDone: false, hasMovedOn, message };
  // The server may have made it all the same.
  if (isShown && isMade(change, new Set(ids))) return { isDone: true, isShown };
  const silence = isShown
    ? 'No answer came, and your ledger is unchanged. Try again.'
    : 'No answer came. Your ledger will show whether the change was made.';
  return { isDone: false, hasMovedOn, message: silence };
}

/** Whether the ledger on show has the change. */
function isMade({ operation, updates }: BulkChange, ids: ReadonlySet<number>): boolean {
  const rows = FinancialState.TRANSACTION.LIST.filter(({ id }) => ids.has(id!));
  if (operation === 'delete') return rows.length === 0;
  const fields = Object.entries(updates) as [keyof LedgerEntry, string][];
  return rows.length > 0 && rows.every((row) => fields.every(([field, value]) => row[field] === value));
}
