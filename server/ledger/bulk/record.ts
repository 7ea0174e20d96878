import type { BulkLedger, BulkUpdates } from '#domain/ledger/bulk';
import { fromPence, type Pence } from '#domain/money';
import { recordActivity } from '#server/activity/activityLog';
import type { ServerContext } from '#server/core/context';
import type { StoredEntry } from '../storedEntry';

/** A bulk change may touch thousands of merchants: the record names those with the most payments. */
const MOST_GROUPS = 50;

interface ChangeRow {
  groupKey: string;
  merchant: string;
  count: number;
  field: string;
  before: string | number;
  after: string;
}

interface Group {
  merchant: string;
  count: number;
  pence: Pence;
  first: StoredEntry;
}

const kinds: Record<BulkLedger, { entityType: string; title: string; names: string }> = {
  Spending: { entityType: 'spending', title: 'spending', names: 'merchants' },
  Income: { entityType: 'income', title: 'income', names: 'merchants' },
  CreditRepay: { entityType: 'credit_repayment', title: 'credit movements', names: 'cards' },
};

export function recordBulkEdit(context: ServerContext, userId: number, rows: readonly StoredEntry[], updates: BulkUpdates): void {
  // The name of a credit movement is its card, which is told of once.
  const told = Object.entries(updates).filter(([field]) => rows[0].ledger !== 'CreditRepay' || field === 'card') as [
    keyof BulkUpdates,
    string,
  ][];
  const groups = groupRows(rows, (row) => told.map(([field]) => row[field]).join('\n'));
  const changesOf = ({ first }: Group) =>
    told.filter(([field, after]) => first[field] !== after).map(([field, after]) => ({ field, before: first[field], after: after }));
  record(context, userId, rows, groups, changesOf, 'updated', (others) =>
    told.map(([field, after]) => ({ field, before: others.length > 1 ? 'Various' : others[0].first[field], after })),
  );
}

export function recordBulkDeletion(context: ServerContext, userId: number, rows: readonly StoredEntry[]): void {
  const removed = (pence: Pence) => [{ field: 'amount', before: fromPence(pence), after: '' }];
  record(
    context,
    userId,
    rows,
    groupRows(rows, () => ''),
    ({ pence }) => removed(pence),
    'deleted',
    (others) => removed(others.reduce((sum, { pence }) => sum + pence, 0)),
  );
}

type Changes = Pick<ChangeRow, 'field' | 'before' | 'after'>[];

function record(
  context: ServerContext,
  userId: number,
  rows: readonly StoredEntry[],
  groups: readonly Group[],
  changesOf: (group: Group) => Changes,
  done: 'updated' | 'deleted',
  changesOfOthers: (groups: readonly Group[]) => Changes,
): void {
  const { entityType, title, names } = kinds[rows[0].ledger as BulkLedger];
  const [named, others] = [groups.slice(0, MOST_GROUPS), groups.slice(MOST_GROUPS)];
  const toRows = (changes: Changes, groupKey: string, merchant: string, count: number): ChangeRow[] =>
    changes.map((change) => ({ groupKey, merchant, count, ...change }));
  const changeRows = named.flatMap((group, index) => toRows(changesOf(group), `${index}`, group.merchant, group.count));
  if (others.length > 0) changeRows.push(...toRows(changesOfOthers(others), 'others', `Other ${names}`, countOf(others)));
  const count = countOf(groups);
  const merchants = new Set(groups.map(({ merchant }) => merchant));
  recordActivity(context, userId, {
    title: `${done === 'deleted' ? 'Deleted' : 'Edited'} ${title}: ${merchants.size === 1 ? groups[0].merchant : `${merchants.size} ${names}`}`,
    summary: count === 1 ? '1 transaction' : `${count} transactions`,
    amount: groups.reduce((sum, { pence }) => sum + pence, 0),
    entityType,
    operation: `bulk_${done}`,
    metadata: { affectedCount: count, changeRows },
  });
}

/** By merchant, and by what was different within one; those with the most payments first. */
function groupRows(rows: readonly StoredEntry[], valuesOf: (row: StoredEntry) => string): Group[] {
  const groups = new Map<string, Group>();
  for (const row of rows) {
    const key = `${row.name}\n${valuesOf(row)}`;
    const group = groups.get(key) ?? { merchant: row.name, count: 0, pence: 0, first: row };
    // A purchase paid in instalments is one.
    if (row.spreadPart === null || row.spreadPart === 1) group.count += 1;
    group.pence += row.pence;
    groups.set(key, group);
  }
  return [...groups.values()].sort((one, other) => other.count - one.count);
}

function countOf(groups: readonly Group[]): number {
  return groups.reduce((sum, { count }) => sum + count, 0);
}
