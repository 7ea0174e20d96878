import { formatMoney } from '#core/amounts';
import { isRecord } from '#domain/json';
import { formatWords, readMoney } from './changeEntry';

interface FieldChange {
  field: string;
  label: string;
  before: string;
  after: string;
}

/** What a bulk change did to all rows of one merchant. */
export interface BulkChangeGroup {
  merchant: string;
  /** How many rows it stands for. */
  count: number;
  changes: FieldChange[];
}

const fieldOrder = ['category', 'amount', 'card', 'region', 'name', 'date', 'sinking_fund', 'sinkingFund'];
const moneyFields = ['amount', 'overpayment'];
const fieldLabels: Record<string, string> = { name: 'Merchant', sinking_fund: 'Sinking fund', sinkingFund: 'Sinking fund' };

const records = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : []);
const weigh = (field: string) => (fieldOrder.includes(field) ? fieldOrder.indexOf(field) : 100);
const inOrder = (one: FieldChange, other: FieldChange) => weigh(one.field) - weigh(other.field) || one.label.localeCompare(other.label);
const merchantOf = (name: unknown) => String(name ?? '').trim() || 'Transaction';

function showValue(field: string, value: unknown): string {
  if (value === null || value === undefined || value === '') return 'None';
  const amount = moneyFields.includes(field) ? readMoney(value) : Number.NaN;
  return Number.isFinite(amount) ? formatMoney(amount) : String(value);
}

function describe(field: string, before: unknown, after: unknown): FieldChange {
  return { field, label: fieldLabels[field] ?? formatWords(field), before: showValue(field, before), after: showValue(field, after) };
}

/** The field changes of a bulk edit by merchant; none for any other entry. */
export function getBulkChangeGroups(metadata: Record<string, unknown>): BulkChangeGroup[] {
  const groups = storedGroups(records(metadata.changeRows));
  const found = groups.length > 0 ? groups : derivedGroups(metadata);
  for (const group of found) group.changes.sort(inOrder);
  return found;
}

/** The server has put them together already. */
function storedGroups(rows: readonly Record<string, unknown>[]): BulkChangeGroup[] {
  const groups = new Map<string, BulkChangeGroup>();
  rows.forEach((row, position) => {
    const field = String(row.field ?? '').trim();
    if (!field) return;
    const merchant = merchantOf(row.merchant);
    const key = String(row.groupKey || `${merchant}-${position}`);
    const group = groups.get(key) ?? { merchant, count: Number(row.count) || 1, changes: [] };
    group.changes.push(describe(field, row.before, row.after));
    groups.set(key, group);
  });
  return [...groups.values()];
}

/** From what was set, and the rows as they were. */
function derivedGroups({ updates, rows, affectedCount }: Record<string, unknown>): BulkChangeGroup[] {
  if (!isRecord(updates)) return [];
  const groups = new Map<string, BulkChangeGroup>();
  for (const row of records(rows)) {
    const valueOf = (field: string) => row[field] ?? (field.startsWith('sinking') ? (row.sinkingFund ?? row.sinking_fund) : undefined);
    const changes = Object.keys(updates)
      .map((field) => describe(field, valueOf(field), updates[field]))
      .filter(({ before, after }) => before !== after);
    if (changes.length === 0) continue;
    const merchant = merchantOf(row.name || row.card);
    const key = JSON.stringify([merchant, changes]);
    const group = groups.get(key);
    if (group) group.count += 1;
    else groups.set(key, { merchant, count: 1, changes });
  }
  const found = [...groups.values()];
  // The rows may be a part of those that were changed.
  if (found.length === 1 && Number(affectedCount) > records(rows).length) found[0].count = Number(affectedCount);
  return found;
}
