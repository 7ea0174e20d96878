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
  /** Its part of the sorted entries. */
  start: number;
  end: number;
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
  readonly #entries: readonly LedgerEntry[];
  readonly #days: Day[] = [];
  readonly #names = new GroupNames();
  #held: { key: string; text: string } | null = null;

  constructor(entries: readonly LedgerEntry[], setup: LedgerRowsSetup) {
    this.#setup = setup;
    this.#entries = sortTransactionEntries(entries, setup.order);
    const last = this.#layOut();
    this.length = last ? endOf(last) : 1;
  }

  /** Without the running number: a row whose neighbours change stays the same row. */
  markup(index: number): string {
    const day = this.#dayAt(index);
    if (!day) return this.#setup.emptyState().text;
    const place = index - day.index;
    if (place === 0) return TransactionRowTemplates.daily(toListTotals(day.totals), this.#entries[day.start].date).text;
    if (place > day.size) return this.#writeMonth(day);
    const entries = this.#rowsOf(day)[place - 1];
    return this.#held && this.#keyOfRows(entries) === this.#held.key ? this.#held.text : this.#writeRows(entries).text;
  }

  /** What opens from a row, of the list or of a group in it; undefined for one that has gone. */
  contentsOf(key: string, date: string): RowContents | undefined {
    const day = this.#days.find(({ start }) => this.#entries[start].date === date);
    const rows = day ? this.#rowsOf(day) : [];
    const members = rows.flat().map((entry) => [entry]);
    const found = [...rows, ...members].find((entries) => this.#keyOfRows(entries) === key);
    return found && this.#writeRows(found).contents;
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
  #layOut(): Day | undefined {
    const entries = this.#entries;
    const seen = new Map<string, Day>();
    let month = emptyTotals();
    let day: Day | undefined;
    for (const [position, entry] of entries.entries()) {
      if (!day || entry.date !== entries[day.start].date) {
        day = {
          index: day ? endOf(day) : 0,
          start: position,
          end: position,
          number: day ? day.number + day.size : 1,
          size: 0,
          totals: emptyTotals(),
          month: null,
        };
        this.#days.push(day);
      }
      count(entry, day.totals);
      const name = this.#nameOf(entry);
      if (name === null || seen.get(name) !== day) day.size++;
      if (name !== null) seen.set(name, day);
      day.end = position + 1;

      const next = entries[day.end];
      if (next?.date === entry.date) continue;
      addTotals(month, day.totals);
      if (next && monthIndexOf(next.date) === monthIndexOf(entry.date)) continue;
      day.month = month;
      month = emptyTotals();
    }
    return day;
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
    const groups = new Map<unknown, LedgerEntry[]>();
    for (const entry of this.#entries.slice(day.start, day.end)) {
      const name = this.#nameOf(entry) ?? entry;
      const group = groups.get(name);
      if (group) group.push(entry);
      else groups.set(name, [entry]);
    }
    return (day.rows = [...groups.values()]);
  }

  #writeMonth({ start, month }: Day): string {
    const index = monthIndexOf(this.#entries[start].date);
    const showYear = yearOf(this.#entries[0]) !== yearOf(this.#entries.at(-1)!);
    return TransactionRowTemplates.month(index % 12, toListTotals(month!), { showYear, year: Math.floor(index / 12) }).text;
  }

  #writeRows(entries: readonly LedgerEntry[]): RowMarkup {
    const rows = entries.map((entry) => ({ ...this.#setup.complete(entry), index: this.#keyOf(entry), displayIndex: '' }));
    const { draw, grouping } = listedKinds[rows[0].ledger];
    if (rows.length === 1 || !grouping) return draw(rows[0]);
    return TransactionRowTemplates.transactionGroupRow(rows.map(grouping.toItem), '');
  }

  #keyOfRows(entries: readonly LedgerEntry[]): string {
    const first = this.#keyOf(entries[0]);
    return entries.length > 1 ? groupKey(entries[0].date, first) : first;
  }

  #keyOf(entry: LedgerEntry): string {
    // A place must never read like some other row's id.
    return `${listedKinds[entry.ledger].key}_${entry.id || `new${this.#entries.length - this.#entries.indexOf(entry)}`}`;
  }
}

const days = new Map<string, number>();

/** Every view of the ledger asks for the same few thousand dates. */
function dayOf({ date }: LedgerEntry): number {
  let day = days.get(date);
  if (day === undefined) days.set(date, (day = monthIndexOf(date ?? '') * 32 + getDatePart(date, 0)));
  return day;
}

/** Newest day first, and within a day as the rows were first seen. Rows without a readable date are left out. */
function sortTransactionEntries(entries: readonly LedgerEntry[], order: SessionTransactionOrder): LedgerEntry[] {
  order.observe(entries);
  const compare = (first: LedgerEntry, second: LedgerEntry): number => dayOf(second) - dayOf(first) || order.compare(first, second);
  const dated = entries.filter((entry) => !Number.isNaN(dayOf(entry)));
  return dated.sort(compare);
}

const yearOf = ({ date }: LedgerEntry): number => Math.floor(monthIndexOf(date) / 12);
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
