import type { Day } from '#domain/dates';
import type { BankImportStamp, BrokerageRecord, LedgerEntry } from '#domain/ledger/entry';
import type { Store } from '#server/core/database';
import { instalmentsOf, spreadOf, toLedgerEntry, toStoredEntry, type NewEntry, type Spread, type StoredEntry } from './storedEntry';

const COLUMNS = `ledger, day, pence, name, category, card, region, description, sinking_fund, action,
                 loan_id, overpaid_pence, source, payment_rail, spread_id, spread_part, in_opening, brokerage`;
/** "sinkingFund" for "sinking_fund". */
const fieldOf = (column: string) => column.replace(/_(\w)/g, (_all, letter: string) => letter.toUpperCase());
const SELECT = `SELECT id, ${COLUMNS.replace(/\w+/g, (column) => `${column} AS ${fieldOf(column)}`)} FROM ledger_entries`;
const VALUES = COLUMNS.replace(/\w+/g, (column) => `@${fieldOf(column)}`);

/** `clauses` are what follows the columns and the table of a SELECT. */
export function selectEntries(store: Store, clauses: string, ...values: unknown[]): StoredEntry[] {
  return store.prepare(`${SELECT} ${clauses}`).all(...values) as StoredEntry[];
}

export function findEntry(store: Store, userId: number, id: number): StoredEntry | undefined {
  return selectEntries(store, 'WHERE id = ? AND user_id = ?', id, userId)[0];
}

/** All rows of the days, newest day first and by id within a day. */
export function readEntries(store: Store, userId: number, from: Day, to: Day): LedgerEntry[] {
  const rows = selectEntries(store, 'WHERE user_id = ? AND day BETWEEN ? AND ? ORDER BY day DESC, id', userId, from, to);
  const spreads = rows.some((row) => row.spreadId !== null) ? readSpreads(store, userId) : new Map<number, Spread>();
  const imports = readImports(store, userId, from, to);
  return rows.map((row) => toLedgerEntry(row, spreads.get(row.spreadId ?? 0), imports.get(row.id)));
}

/** A row as the page lists it; of a purchase paid off over months, all its rows from the first on. */
export function readRows(store: Store, userId: number, id: number): LedgerEntry[] {
  const row = findEntry(store, userId, id);
  if (!row) return [];
  if (row.spreadId === null) return [toLedgerEntry(row, undefined, readImports(store, userId, row.day, row.day).get(id))];
  const spread = readSpreads(store, userId).get(row.spreadId);
  const rows = selectEntries(store, 'WHERE spread_id = ? AND user_id = ? ORDER BY spread_part', row.spreadId, userId);
  return rows.map((part) => toLedgerEntry(part, spread));
}

/** What a brokerage reported of the trade behind one of the user's rows. */
export function findTrade(store: Store, userId: number, id: string): BrokerageRecord | undefined {
  const record = store
    .prepare("SELECT brokerage FROM ledger_entries WHERE user_id = ? AND brokerage IS NOT NULL AND brokerage ->> 'id' = ?")
    .pluck()
    .get(userId, id) as string | undefined;
  return record === undefined ? undefined : (JSON.parse(record) as BrokerageRecord);
}

/** Stores a row as it stands now, in its place. */
export function updateEntry(store: Store, row: StoredEntry): void {
  store.prepare(`UPDATE ledger_entries SET (${COLUMNS}) = (${VALUES}) WHERE id = @id`).run(row);
}

/** Whether a bank reported the row. */
export function isImported(store: Store, id: number): boolean {
  return store.prepare('SELECT 1 FROM ledger_imports WHERE entry_id = ?').get(id) !== undefined;
}

/** Answers the row's id. */
export function addEntry(store: Store, userId: number, entry: NewEntry): number {
  return addEntries(store, userId, [entry])[0];
}

/** Answers the rows' ids in their order. */
export function addEntries(store: Store, userId: number, entries: readonly NewEntry[]): number[] {
  const add = store.prepare(`INSERT INTO ledger_entries (user_id, ${COLUMNS}) VALUES (@userId, ${VALUES})`);
  return entries.map((entry) => {
    const id = Number(add.run({ userId, ...toStoredEntry(entry) }).lastInsertRowid);
    if (entry.bankImport) stampImport(store, userId, id, entry.bankImport);
    return id;
  });
}

/** A purchase paid off over months, one row a month. Answers the first row's id, which names the whole purchase. */
export function addSpreadEntry(store: Store, userId: number, entry: NewEntry, parts: number): number {
  const ids = addEntries(store, userId, instalmentsOf(entry, parts));
  const spread = spreadOf(entry, parts, ids[0]);
  store
    .prepare(
      `INSERT INTO ledger_spreads (id, user_id, parts, first_day, last_day, pence)
       VALUES (@id, @userId, @parts, @firstDay, @lastDay, @pence)`,
    )
    .run({ userId, ...spread });
  const link = store.prepare('UPDATE ledger_entries SET spread_id = ?, spread_part = ? WHERE id = ?');
  ids.forEach((id, index) => link.run(spread.id, index + 1, id));
  return spread.id;
}

export function stampImport(store: Store, userId: number, entryId: number, stamp: BankImportStamp): void {
  store
    .prepare(
      `INSERT INTO ledger_imports (entry_id, user_id, bank_import_id, account_label, import_source, imported_at, seen_at)
       VALUES (@entryId, @userId, @bankImportId, @accountLabel, @importSource, @importedAt, @userSeenAt)`,
    )
    .run({ entryId, userId, ...stamp });
}

function readSpreads(store: Store, userId: number): Map<number, Spread> {
  const spreads = store
    .prepare('SELECT id, parts, first_day AS firstDay, last_day AS lastDay, pence FROM ledger_spreads WHERE user_id = ?')
    .all(userId) as Spread[];
  return new Map(spreads.map((spread) => [spread.id, spread]));
}

function readImports(store: Store, userId: number, from: Day, to: Day): Map<number, BankImportStamp> {
  const stamps = store
    .prepare(
      `SELECT entry_id AS entryId, bank_import_id AS bankImportId, account_label AS accountLabel, import_source AS importSource,
              imported_at AS importedAt, seen_at AS userSeenAt
       FROM ledger_imports JOIN ledger_entries ON entry_id = id WHERE ledger_imports.user_id = ? AND day BETWEEN ? AND ?`,
    )
    .all(userId, from, to) as (BankImportStamp & { entryId: number })[];
  return new Map(stamps.map(({ entryId, ...stamp }) => [entryId, stamp]));
}
