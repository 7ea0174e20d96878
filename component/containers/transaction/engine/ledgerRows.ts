import { getDatePart } from '#core/dates';
import type { RowSource } from '#core/lists/virtualList';
import type { Markup } from '#core/markup';
import type { LedgerEntry } from '#domain/ledger/entry';
import { kindRules } from '#domain/ledger/kinds';
import { monthIndexOf } from '#domain/ledger/scope';
import { fromPence, toPence, type Pence } from '#domain/money';
import { groupKey } from '../rows/groupRow';
import { listedKinds } from '../rows/rowKinds';
import type { RowContents, RowMarkup } from '../rows/rowParts';
import type { ListRunningTotals } from '../rows/totalRows';
import { TransactionRowTemplates } from '../rows/transactionRowTemplates';
import type { SessionTransactionOrder } from './sessionTransactionOrder';

/** Money in, out and to the reserve. */
interface Totals {
  income: Pence;
  spending: Pence;
  reserve: Pence;
}

/** A day of the list: its own row, its entries, and after the month's last day the month's row. */
interface Day {
  /** Where it begins in the list. */
  index: number;
  entries: LedgerEntry[];
  /** The running number of its first row, and how many rows it has: those of one name make one. */
  number: number;
  size: number;
  totals: Totals;
  month: Totals | null;
  rows?: LedgerEntry[][];
}

interface LedgerRowsSetup {
  order: SessionTransactionOrder;
  /** Adds what the stores know of a row, just before it is drawn. */
  complete: (entry: LedgerEntry) => LedgerEntry & { sinkingFundColour?: string };
  emptyState: () => Markup;
  /** Whether a row has to stand alone, whatever others of its name there are. */
  standsAlone?: (entry: LedgerEntry) => boolean;
}

/**
 * The ledger list as it is to be read: newest day first, each day under its
 * sums, each month above its own. Only rows that come into view are written.
 */
export class LedgerRows implements RowSource {
  readonly length: number;
  readonly #setup: LedgerRowsSetup;
  readonly #days: Day[] = [];
  readonly #names = new GroupNames();
  #held: { key: string; text: string } | null = null;

  constructor(entries: readonly LedgerEntry[], setup: LedgerRowsSetup) {
    this.#setup = setup;
    const last = this.#layOut(splitIntoDays(entries));
    this.length = last ? endOf(last) : 1;
  }

  /** Without the running number: a row whose neighbours change stays the same row. */
  markup(index: number): string {
    const day = this.#dayAt(index);
    if (!day) return this.#setup.emptyState().text;
    const place = index - day.index;
    if (place === 0) return TransactionRowTemplates.daily(toListTotals(day.totals), day.entries[0].date).text;
    if (place > day.size) return this.#writeMonth(day);
    const entries = this.#rowsOf(day)[place - 1];
    return this.#held && this.#keyOfRows(entries, day) === this.#held.key ? this.#held.text : this.#writeRows(entries, day).text;
  }

  /** What opens from a row, of the list or of a group in it; undefined for one that has gone. */
  contentsOf(key: string, date: string): RowContents | undefined {
    const day = this.#days.find(({ entries }) => dayOf(entries[0].date) === dayOf(date));
    if (!day) return undefined;
    const rows = this.#rowsOf(day);
    const members = rows.flat().map((entry) => [entry]);
    const found = [...rows, ...members].find((entries) => this.#keyOfRows(entries, day) === key);
    return found && this.#writeRows(found, day).contents;
  }

  /** Keeps a row's element, and whatever is being typed into it, by leaving its markup as it is. */
  holdRow(key: string, text: string): void {
    this.#held = { key, text };
  }

  /** The running number of the first row at or after a position, while all groups are closed. */
  numberAt(index: number): number {
    const day = this.#dayAt(index);
    return day ? day.number + Math.max(0, index - day.index - 1) : 1;
  }

  /** Gives the last day. */
  #layOut(days: readonly LedgerEntry[][]): Day | undefined {
    let month = emptyTotals();
    let last: Day | undefined;
    for (const [position, entries] of days.entries()) {
      const number = last ? last.number + last.size : 1;
      const day: Day = { index: last ? endOf(last) : 0, entries, number, size: 0, totals: emptyTotals(), month: null };
      const names = new Set<string>();
      for (const entry of entries) {
        count(entry, day.totals);
        const name = this.#nameOf(entry);
        if (name === null) day.size++;
        else names.add(name);
      }
      day.size += names.size;
      this.#days.push(day);
      last = day;

      addTotals(month, day.totals);
      const next = days[position + 1];
      if (next && monthOf(next) === monthOf(entries)) continue;
      day.month = month;
      month = emptyTotals();
    }
    return last;
  }

  /** Null for a row that is no part of a group. */
  #nameOf(entry: LedgerEntry): string | null {
    return this.#setup.standsAlone?.(entry) ? null : this.#names.of(entry);
  }

  #dayAt(index: number): Day | undefined {
    let low = 0;
    let high = this.#days.length - 1;
    while (low < high) {
      const middle = (low + high + 1) >>> 1;
      if (this.#days[middle].index <= index) low = middle;
      else high = middle - 1;
    }
    return this.#days[low];
  }

  #rowsOf(day: Day): LedgerEntry[][] {
    if (day.rows) return day.rows;
    const { order } = this.#setup;
    order.observe(day.entries);
    const groups = new Map<unknown, LedgerEntry[]>();
    for (const entry of day.entries.sort((first, second) => order.compare(first, second))) {
      const name = this.#nameOf(entry) ?? entry;
      const group = groups.get(name);
      if (group) group.push(entry);
      else groups.set(name, [entry]);
    }
    return (day.rows = [...groups.values()]);
  }

  #writeMonth({ entries, month }: Day): string {
    const index = monthOf(entries);
    const showYear = yearOf(this.#days[0].entries) !== yearOf(this.#days.at(-1)!.entries);
    return TransactionRowTemplates.month(index % 12, toListTotals(month!), { showYear, year: Math.floor(index / 12) }).text;
  }

  #writeRows(entries: readonly LedgerEntry[], day: Day): RowMarkup {
    const rows = entries.map((entry) => ({ ...this.#setup.complete(entry), index: this.#keyOf(entry, day), displayIndex: '' }));
    const { draw, grouping } = listedKinds[rows[0].ledger];
    if (rows.length === 1 || !grouping) return draw(rows[0]);
    return TransactionRowTemplates.transactionGroupRow(rows.map(grouping.toItem), '');
  }

  #keyOfRows(entries: readonly LedgerEntry[], day: Day): string {
    const first = this.#keyOf(entries[0], day);
    return entries.length > 1 ? groupKey(entries[0].date, first) : first;
  }

  #keyOf(entry: LedgerEntry, { entries }: Day): string {
    // A place must never read like some other row's id.
    return `${listedKinds[entry.ledger].key}_${entry.id || `new${dayOf(entry.date)}${entries.indexOf(entry)}`}`;
  }
}

const days = new Map<string, number>();

/** Every view of the ledger asks for the same few thousand dates. */
function dayOf(date: string): number {
  let day = days.get(date);
  if (day === undefined) days.set(date, (day = monthIndexOf(date ?? '') * 32 + getDatePart(date, 0)));
  return day;
}

/** Newest day first. Rows without a readable date are left out. */
function splitIntoDays(entries: readonly LedgerEntry[]): LedgerEntry[][] {
  const found = new Map<number, LedgerEntry[]>();
  let date: string | undefined;
  let rows: LedgerEntry[] = [];
  for (const entry of entries) {
    if (entry.date !== date) {
      date = entry.date;
      const day = dayOf(date);
      rows = found.get(day) ?? [];
      if (!Number.isNaN(day)) found.set(day, rows);
    }
    rows.push(entry);
  }
  return [...found].sort(([first], [second]) => second - first).map(([, day]) => day);
}

const monthOf = ([{ date }]: readonly LedgerEntry[]): number => monthIndexOf(date);
const yearOf = (day: readonly LedgerEntry[]): number => Math.floor(monthOf(day) / 12);
const emptyTotals = (): Totals => ({ income: 0, spending: 0, reserve: 0 });

const endOf = ({ index, size, month }: Day): number => index + 1 + size + (month ? 1 : 0);

function addTotals(sum: Totals, { income, spending, reserve }: Totals): void {
  sum.income += income;
  sum.spending += spending;
  sum.reserve += reserve;
}

/** The templates of days and months each read their own half. */
function toListTotals({ income, spending, reserve }: Totals): ListRunningTotals {
  const [i, s, r] = [income, spending, reserve].map(fromPence);
  return { day_i: i, day_s: s, day_r: r, month_i: i, month_s: s, month_r: r };
}

function count({ ledger, amount }: LedgerEntry, totals: Totals): void {
  const pence = toPence(Number(amount) || 0);
  const { side, account } = kindRules[ledger];
  if (account === 'reserve') totals.reserve += pence;
  else if (side !== 'none') totals[side] += pence;
}

/**
 * Rows of one day that say the same in different letters are one group. A ledger
 * has few names, so each is worked out once.
 */
class GroupNames {
  readonly #known = new Map<string, Map<string, string | null>>();

  of(entry: LedgerEntry): string | null {
    const { ledger, name } = entry;
    const kind = name ? listedKinds[ledger].grouping?.by(entry) : null;
    if (!kind) return null;
    let names = this.#known.get(kind);
    if (!names) this.#known.set(kind, (names = new Map()));
    let key = names.get(name);
    if (key === undefined) names.set(name, (key = name.trim() ? `${kind}:${name.trim().toLowerCase()}` : null));
    return key;
  }
}
