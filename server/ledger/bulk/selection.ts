import { BULK_LEDGERS, isOfKind, LEDGER_MOVED_ON, type BulkLedger, type BulkRequest } from '#domain/ledger/bulk';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { Refusal } from '#server/core/refusal';
import { selectEntries } from '../entries';
import type { StoredEntry } from '../storedEntry';

const MOVED_ON = 'Your ledger has changed since these transactions were selected. Check the selection and try again.';

/** The rows that a request names, each purchase with all its instalments; as the page saw them or not at all. */
export function readSelection(context: ServerContext, userId: number, request: Record<string, unknown>): StoredEntry[] {
  const ledger = readLedger(request.ledger);
  const ids = new Set(Array.isArray(request.ids) ? request.ids.filter(Number.isSafeInteger) : []);
  if (ids.size === 0) throw new Refusal('No transactions match the current selection.');
  const resourceVersions = context.changes.versions(userId);
  const isCurrent = Number(request.chosenFrom) === resourceVersions.transactions;
  const rows = readNamed(context.store, userId, JSON.stringify([...ids]));
  for (const row of rows) ids.delete(row.id);
  // With the versions, the page knows that its own rows are old.
  if (
    !isCurrent ||
    ids.size > 0 ||
    rows.some((row) => !isOfKind(row, { ledger, operation: request.operation as BulkRequest['operation'] }))
  )
    throw new Refusal(MOVED_ON, { code: LEDGER_MOVED_ON, resourceVersions });
  return rows;
}

function readLedger(value: unknown): BulkLedger {
  const ledger = BULK_LEDGERS.find((each) => each === value);
  if (!ledger) throw new Refusal('Choose spending, income or credit repayments.');
  return ledger;
}

/** Newest first. */
function readNamed(store: Store, userId: number, ids: string): StoredEntry[] {
  return selectEntries(store, OF_IDS, { userId, ids });
}

const OF_IDS = `
  WHERE user_id = @userId AND (id IN (SELECT value FROM json_each(@ids))
    OR spread_id IN (SELECT spread_id FROM ledger_entries WHERE user_id = @userId AND id IN (SELECT value FROM json_each(@ids))))
  ORDER BY day DESC, id`;
