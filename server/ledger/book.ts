import { dateOf, dayInMonth, makeDay, monthIndexOfDay, parseDay, yearOfMonth, type Day } from '#domain/dates';
import type { LedgerEntry } from '#domain/ledger/entry';
import { findOpeningDay } from '#domain/ledger/openingBalance';
import { ALL_MONTHS, ALL_YEARS } from '#domain/ledger/query';
import { monthIndexOf } from '#domain/ledger/scope';
import { remembered } from '#domain/remembered';
import type { Store } from '#server/core/database';
import { readEntries } from './entries';

/**
 * A whole ledger in memory: its rows by month (year × 12 + month − 1), newest
 * day first and within a day as they came in. Neither a book nor a month is ever
 * changed, only replaced, so what is worked out from one may be kept with it.
 */
export type LedgerBook = ReadonlyMap<number, LedgerMonth>;
export type LedgerMonth = readonly LedgerEntry[];

/** Above this many changed months it is quicker to read everything again. */
const MOST_MONTHS_TO_MEND = 24;
/** Books of the users who asked last. */
const BOOKS_KEPT = 8;

/** Puts rows that are already in a ledger's order into their months. */
export function bindBook(entries: readonly LedgerEntry[]): LedgerBook {
  const months = new Map<number, LedgerEntry[]>();
  for (const entry of entries) {
    const month = monthIndexOf(entry.date);
    const rows = months.get(month);
    if (rows) rows.push(entry);
    else months.set(month, [entry]);
  }
  return months;
}

/** The months that have rows and were chosen, newest first. */
export function monthsOf(book: LedgerBook, months: readonly number[] = [ALL_MONTHS], years: readonly number[] = [ALL_YEARS]): number[] {
  return [...book.keys()]
    .filter(
      (month) =>
        (months.includes(ALL_MONTHS) || months.includes((month % 12) + 1)) &&
        (years.includes(ALL_YEARS) || years.includes(yearOfMonth(month))),
    )
    .sort((first, second) => second - first);
}

/** The first month that has rows; Infinity in an empty ledger. */
export const firstMonth = (book: LedgerBook): number => Math.min(...book.keys());

/** A book has no list of cards, but only credit cards have bills and amounts owed. */
const creditCardsOf = remembered((rows: LedgerMonth) => rows.filter(({ ledger }) => ledger === 'CreditRepay').map(({ name }) => name));

/**
 * The first day of which the ledger tells; Infinity in an empty one. Neither instalments nor a credit card's rows count: the purchase, or
 * the card's file, may be much older than the ledger, and they say nothing of what else was paid in their months.
 */
export const firstDay = remembered((book: LedgerBook): Day => {
  const creditCards = new Set([...book.values()].flatMap(creditCardsOf));
  const tells = ({ dpa, card = '' }: LedgerEntry): boolean => !dpa && !creditCards.has(card);
  const month = Math.min(...[...book.keys()].filter((each) => book.get(each)!.some(tells)));
  const days = (book.get(month) ?? []).filter(tells).map(({ date }) => parseDay(date)!);
  return days.reduce((first, day) => Math.min(first, day), Infinity);
});

/**
 * The first month that the ledger knows from its first day on; Infinity in an empty ledger. Its first month of all
 * may hold no more than the last few days, and is no match for the others. What is older than the opening balance came
 * from a file, which may hold a whole month without a payment on the 1st.
 */
export const firstWholeMonth = remembered((book: LedgerBook): number => {
  const day = firstDay(book);
  if (!Number.isFinite(day)) return Infinity;
  const month = monthIndexOfDay(day);
  return month + Number(dateOf(day) > (findOpeningDay(book.get(month)!) === day ? 1 : 3));
});

/** Whether anything was entered for a month: later instalments come by themselves. */
export function wasKept(book: LedgerBook, month: number): boolean {
  return (book.get(month) ?? []).some(({ dpa }) => !dpa || dpa.specific === 1);
}

/** The rows of the chosen months and years, in the ledger's order. */
export function rowsOf(book: LedgerBook, months?: readonly number[], years?: readonly number[]): LedgerEntry[] {
  return monthsOf(book, months, years).flatMap((month) => book.get(month)!);
}

/** The user's ledger as it stands; only months that changed since the last time are read again. */
export function ledgerBook(store: Store, userId: number): LedgerBook {
  let shelf = shelves.get(store);
  if (!shelf) shelves.set(store, (shelf = new Shelf(store)));
  return shelf.read(userId);
}

const shelves = new WeakMap<Store, Shelf>();

class Shelf {
  private readonly books = new Map<number, { book: LedgerBook; changed: Set<number> }>();

  constructor(private readonly store: Store) {
    store.function('note_ledger_change', (userId: unknown, day: unknown) => this.note(Number(userId), Number(day)));
    store.exec(CHANGE_TRIGGERS);
  }

  read(userId: number): LedgerBook {
    const kept = this.books.get(userId);
    if (kept && kept.changed.size === 0) return kept.book;
    const book = kept && kept.changed.size <= MOST_MONTHS_TO_MEND ? this.mend(userId, kept.book, kept.changed) : this.readWhole(userId);
    // A transaction may still be undone: what it wrote is shown to it alone.
    if (!this.store.inTransaction) this.keep(userId, book);
    return book;
  }

  private readWhole(userId: number): LedgerBook {
    return bindBook(readEntries(this.store, userId, 0, makeDay(9999, 12, 31)));
  }

  private mend(userId: number, book: LedgerBook, changed: ReadonlySet<number>): LedgerBook {
    const months = new Map(book);
    for (const month of changed) {
      const firstDay = makeDay(yearOfMonth(month), (month % 12) + 1, 1);
      const rows = readEntries(this.store, userId, firstDay, dayInMonth(firstDay, 31));
      if (rows.length > 0) months.set(month, rows);
      else months.delete(month);
    }
    return months;
  }

  private keep(userId: number, book: LedgerBook): void {
    this.books.delete(userId);
    this.books.set(userId, { book, changed: new Set() });
    if (this.books.size > BOOKS_KEPT) this.books.delete(this.books.keys().next().value!);
  }

  private note(userId: number, day: Day): null {
    this.books.get(userId)?.changed.add(monthIndexOfDay(day));
    return null;
  }
}

/** Triggers of this connection only: whoever writes to the ledger, and however, is noticed. */
const CHANGE_TRIGGERS = `
  CREATE TEMP TRIGGER ledger_entry_added AFTER INSERT ON main.ledger_entries
    BEGIN SELECT note_ledger_change(NEW.user_id, NEW.day); END;
  CREATE TEMP TRIGGER ledger_entry_deleted AFTER DELETE ON main.ledger_entries
    BEGIN SELECT note_ledger_change(OLD.user_id, OLD.day); END;
  CREATE TEMP TRIGGER ledger_entry_changed AFTER UPDATE ON main.ledger_entries
    BEGIN SELECT note_ledger_change(OLD.user_id, OLD.day), note_ledger_change(NEW.user_id, NEW.day); END;
  CREATE TEMP TRIGGER ledger_import_added AFTER INSERT ON main.ledger_imports
    BEGIN SELECT note_ledger_change(user_id, day) FROM main.ledger_entries WHERE id = NEW.entry_id; END;
  CREATE TEMP TRIGGER ledger_import_changed AFTER UPDATE ON main.ledger_imports
    BEGIN SELECT note_ledger_change(user_id, day) FROM main.ledger_entries WHERE id = NEW.entry_id; END;`;
