import { isOpeningBalance, normaliseCreditAction, type LedgerEntry } from '#domain/ledger/entry';
import { monthIndexOf } from '#domain/ledger/scope';
import { fromPence, toPence, type Pence } from '#domain/money';
import { getDatePart } from '#core/dates';
import type { Markup } from '#core/markup';
import type { RowSource } from '#core/virtualList';
import { groupKey, type GroupItem } from '../rows/groupRow';
import type { LoanPaymentRow } from '../rows/loanPaymentRowTemplates';
import type { CreditRow, TransactionRow } from '../rows/rowData';
import { TransactionRowTemplates } from '../rows/transactionRowTemplates';
import type { SessionTransactionOrder } from './sessionTransactionOrder';

/** Money in, out and to the reserve. */
interface Totals {
  income: Pence;
  spending: Pence;
  reserve: Pence;
}

type ListItem =
  | { type: 'day'; date: string; totals: Totals }
  | { type: 'month'; month: number; totals: Totals }
  /** Rows of one day and name make one item; `number` is the running number of the first. */
  | { type: 'rows'; entries: LedgerEntry[]; number: number }
  | { type: 'empty'; markup: Markup };

interface LedgerRowsSetup {
  order: SessionTransactionOrder;
  /** Adds what the stores know of a row, just before it is drawn. */
  complete: (entry: LedgerEntry) => LedgerEntry & { sinkingFundColour?: string };
  emptyState: () => Markup;
}

/**
 * The ledger list as it is to be read: newest day first, each day under its
 * sums, each month above its own. Only rows that come into view are written.
 */
export class LedgerRows implements RowSource {
  readonly #complete: LedgerRowsSetup['complete'];
  readonly #items: ListItem[] = [];
  /** Rows without an id are named by their place, counted from the oldest. */
  readonly #places = new Map<LedgerEntry, number>();
  readonly #showsYears: boolean;
  #count = 0;
  #held: { key: string; text: string } | null = null;

  constructor(entries: readonly LedgerEntry[], { order, complete, emptyState }: LedgerRowsSetup) {
    this.#complete = complete;
    const sorted = sortTransactionEntries(entries, order);
    this.#showsYears = sorted.length > 0 && yearOf(sorted[0]) !== yearOf(sorted.at(-1)!);
    this.#build(sorted);
    if (this.#count === 0) this.#items = [{ type: 'empty', markup: emptyState() }];
  }

  get length(): number {
    return this.#items.length;
  }

  /** Without the running number: a row whose neighbours change stays the same row. */
  markup(index: number): string {
    const item = this.#items[index];
    const isHeld = this.#held && item.type === 'rows' && this.#keyOfRows(item.entries) === this.#held.key;
    return isHeld ? this.#held!.text : this.#write(item).text;
  }

  /** Keeps a row's element, and whatever is being typed into it, by leaving its markup as it is. */
  holdRow(key: string, text: string): void {
    this.#held = { key, text };
  }

  /** The running number of the first row at or after a position, while all groups are closed. */
  numberAt(index: number): number {
    for (const item of this.#items.slice(index, index + 3)) if (item.type === 'rows') return item.number;
    return this.#count + 1;
  }

  #build(sorted: readonly LedgerEntry[]): void {
    let month: Totals = emptyTotals();
    let start = 0;
    for (let end = 1; end <= sorted.length; end++) {
      const [first, next] = [sorted[start], sorted[end]];
      if (next?.date === first.date) continue;
      const totals = this.#addDay(sorted.slice(start, end), sorted.length - start);
      month = addTotals(month, totals);
      const index = monthIndexOf(first.date);
      if (!next || monthIndexOf(next.date) !== index) {
        this.#items.push({ type: 'month', month: index, totals: month });
        month = emptyTotals();
      }
      start = end;
    }
  }

  #addDay(entries: LedgerEntry[], lastPlace: number): Totals {
    const totals = emptyTotals();
    const groups = new Map<unknown, LedgerEntry[]>();
    entries.forEach((entry, index) => {
      count(entry, totals);
      if (!entry.id) this.#places.set(entry, lastPlace - index);
      const key = combineKey(entry) ?? entry;
      const group = groups.get(key);
      if (group) group.push(entry);
      else groups.set(key, [entry]);
    });
    this.#items.push({ type: 'day', date: entries[0].date, totals });
    for (const group of groups.values()) this.#items.push({ type: 'rows', entries: group, number: ++this.#count });
    return totals;
  }

  #write(item: ListItem): Markup {
    if (item.type === 'empty') return item.markup;
    if (item.type === 'rows') return this.#writeRows(item.entries);
    const { income, spending, reserve } = item.totals;
    const [i, s, r] = [income, spending, reserve].map(fromPence);
    const totals = { day_i: i, day_s: s, day_r: r, month_i: i, month_s: s, month_r: r };
    if (item.type === 'day') return TransactionRowTemplates.daily(totals, item.date);
    return TransactionRowTemplates.month(item.month % 12, totals, { showYear: this.#showsYears, year: Math.floor(item.month / 12) });
  }

  #writeRows(entries: readonly LedgerEntry[]): Markup {
    const rows = entries.map((entry) => ({ ...this.#complete(entry), index: this.#keyOf(entry), displayIndex: '' }));
    if (rows.length > 1) return TransactionRowTemplates.transactionGroupRow(rows.map(toGroupItem), '');
    const [row] = rows;
    switch (row.ledger) {
      case 'CreditRepay':
        return TransactionRowTemplates.creditRow(row.index, row.amount, row.name, row.date, row.id, '', row.action, row.bankImport, row.optimistic);
      case 'RestEasy':
        return TransactionRowTemplates.restEasyRow(row);
      case 'LoanRepay':
        return TransactionRowTemplates.loanPaymentRow(row as LoanPaymentRow);
      default:
        return TransactionRowTemplates.transactRow({ ...row, isSpending: row.ledger !== 'Income' });
    }
  }

  #keyOfRows(entries: readonly LedgerEntry[]): string {
    const first = this.#keyOf(entries[0]);
    return entries.length > 1 ? groupKey(entries[0].date, first) : first;
  }

  #keyOf(entry: LedgerEntry): string {
    const kinds: Partial<Record<LedgerEntry['ledger'], string>> = { RestEasy: 'rest', LoanRepay: 'loan' };
    const kind = kinds[entry.ledger] ?? (entry.ledger || 'transaction').toLowerCase();
    // A place must never read like some other row's id.
    return `${kind}_${entry.id || `new${this.#places.get(entry)}`}`;
  }
}

/** Newest day first, and within a day as the rows were first seen. Rows without a readable date are left out. */
export function sortTransactionEntries(entries: readonly LedgerEntry[], order: SessionTransactionOrder): LedgerEntry[] {
  order.observe(entries);
  const days = new Map<string, number>();
  const dayOf = ({ date }: LedgerEntry): number => {
    let day = days.get(date);
    if (day === undefined) days.set(date, (day = monthIndexOf(date ?? '') * 32 + getDatePart(date, 0)));
    return day;
  };
  const dated = entries.filter((entry) => !Number.isNaN(dayOf(entry)));
  const compare = (first: LedgerEntry, second: LedgerEntry): number => dayOf(second) - dayOf(first) || order.compare(first, second);
  return dated.sort(compare);
}

const yearOf = ({ date }: LedgerEntry): number => Math.floor(monthIndexOf(date) / 12);
const emptyTotals = (): Totals => ({ income: 0, spending: 0, reserve: 0 });

function addTotals(first: Totals, second: Totals): Totals {
  return {
    income: first.income + second.income,
    spending: first.spending + second.spending,
    reserve: first.reserve + second.reserve,
  };
}

/** Paying a card's bill is no spending of its own. */
function count({ ledger, amount }: LedgerEntry, totals: Totals): void {
  const pence = toPence(Number(amount) || 0);
  if (ledger === 'CreditRepay') return;
  if (ledger === 'RestEasy') totals.reserve += pence;
  else if (ledger === 'Income') totals.income += pence;
  else totals.spending += ledger === 'LoanRepay' ? Math.abs(pence) : pence;
}

/** Rows of one day that say the same in different letters are one group; loan payments and the reserve's movements stay single. */
function combineKey(entry: LedgerEntry): string | null {
  const { ledger } = entry;
  const name = entry.name?.trim().toLowerCase();
  if (!name || ledger === 'LoanRepay' || ledger === 'RestEasy' || isOpeningBalance(entry)) return null;
  if (ledger === 'CreditRepay') return `credit:${normaliseCreditAction(entry.action)}:${name}`;
  return `${ledger === 'Income' ? 'income' : 'spending'}:${name}`;
}

function toGroupItem(row: LedgerEntry & { index: string }): GroupItem {
  if (row.ledger === 'CreditRepay') return { credit: row as CreditRow };
  return { transaction: { ...row, isSpending: row.ledger !== 'Income' } as TransactionRow };
}
