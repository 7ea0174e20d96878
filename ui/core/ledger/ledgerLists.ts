import type { LedgerEntry, RestEasyMovement } from '#domain/ledger/entry';
import { Calendar } from '../constants';
import { dateInsertionIndex } from '../markup';
import { FinancialState } from '../state/financialState';

/** What the lists of money hold; named after the resources that they show. */
export interface LedgerRows {
  transactions: LedgerEntry;
  restEasy: RestEasyMovement;
}

export type LedgerListName = keyof LedgerRows;

interface LedgerList<Row> {
  get: () => readonly Row[];
  set: (rows: Row[]) => void;
  toEntries: (rows: readonly Row[]) => readonly LedgerEntry[];
  /** The order of the rows of one day, as the server has it. */
  isNewestFirst: boolean;
}

const lists: { [Name in LedgerListName]: LedgerList<LedgerRows[Name]> } = {
  transactions: {
    get: () => FinancialState.TRANSACTION.LIST,
    set: (rows) => (FinancialState.TRANSACTION.LIST = rows),
    toEntries: (rows) => rows,
    isNewestFirst: false,
  },
  restEasy: {
    get: () => FinancialState.REST_EASY.ENTRY,
    set: (rows) => (FinancialState.REST_EASY.ENTRY = rows),
    toEntries: (rows) => rows.map(({ name = '', ...movement }) => ({ ...movement, name, category: name, ledger: 'RestEasy' })),
    isNewestFirst: true,
  },
};

/** As the server names them: a payment may be the first of its year, or have been the last. */
function yearsOf(rows: readonly LedgerEntry[]): string[] {
  const years = new Set([String(Calendar.THIS_YEAR)]);
  let last = '';
  for (const { date } of rows) if (date !== last) years.add((last = date).slice(-4));
  return [...years].sort().toReversed();
}

export function listOf<Name extends LedgerListName>(name: Name): readonly LedgerRows[Name][] {
  return lists[name].get();
}

export function toEntries<Name extends LedgerListName>(name: Name, rows: readonly LedgerRows[Name][]): readonly LedgerEntry[] {
  return lists[name].toEntries(rows);
}

/**
 * Puts rows in the place of others, each where the server would list it. The list is a new one, so that whoever keeps
 * something of the old one can tell. Gives the rows that were really there to be taken.
 */
export function replaceRows<Name extends LedgerListName>(
  name: Name,
  taken: readonly LedgerRows[Name][],
  put: readonly LedgerRows[Name][],
): LedgerRows[Name][] {
  const { get, set, isNewestFirst } = lists[name];
  if (areReworded(taken, put)) return rewordRows(name, taken, put);
  const leaving = new Set(taken);
  const [found, rows]: LedgerRows[Name][][] = [[], []];
  for (const row of get()) (leaving.has(row) ? found : rows).push(row);
  for (const row of put) {
    let place = dateInsertionIndex(row, rows);
    while (rows[place - 1]?.date === row.date && isNewer(rows[place - 1], row) !== isNewestFirst) place -= 1;
    rows.splice(place, 0, row);
  }
  set(rows);
  if (name === 'transactions') FinancialState.YEARS = yearsOf(FinancialState.TRANSACTION.LIST);
  return found;
}

/** Whether the same rows come as they go, each on its day: they keep their places. */
function areReworded(taken: readonly (LedgerEntry | RestEasyMovement)[], put: readonly (LedgerEntry | RestEasyMovement)[]): boolean {
  const isKept = ({ id, date, optimistic }: LedgerEntry | RestEasyMovement, index: number): boolean => {
    const next = put[index];
    return Boolean(id) && id === next.id && date === next.date && !optimistic && !next.optimistic;
  };
  return taken.length > 0 && taken.length === put.length && taken.every(isKept);
}

/** There may be thousands, so no place is looked for. */
function rewordRows<Name extends LedgerListName>(
  name: Name,
  taken: readonly LedgerRows[Name][],
  put: readonly LedgerRows[Name][],
): LedgerRows[Name][] {
  const successors = new Map(taken.map((row, index) => [row, put[index]]));
  const found: LedgerRows[Name][] = [];
  const rows = lists[name].get().map((row) => {
    const next = successors.get(row);
    if (next) found.push(row);
    return next ?? row;
  });
  lists[name].set(rows);
  return found;
}

/** A row that the server hasn't numbered yet is the newest. */
function isNewer(first: { id?: number }, second: { id?: number }): boolean {
  return (first.id ?? Infinity) > (second.id ?? Infinity);
}
