import { readFresh } from '#core/state/fresh';
import type { LumetoService } from '#core/service/lumetoService';
import type { BankImportState, BankReviewRow } from '#domain/bankRecords';
import { requestError } from './requestError';
import { groupSettlements, representativeId } from './settlements';

export type ReviewFilter = 'needs_review' | 'history';

const listedStates: Record<ReviewFilter, readonly BankImportState[]> = {
  needs_review: ['pending', 'new', 'needs_review'],
  history: ['baseline', 'ignored', 'imported', 'new', 'needs_review', 'pending'],
};
const pageSize = 100;
const dayOf = ({ bookingDate, valueDate }: BankReviewRow) => bookingDate || valueDate || '';
const idOf = ({ lumetoBankTransaction }: BankReviewRow) => lumetoBankTransaction.bankImportId;

/** In the server's order. */
function isBefore(one: BankReviewRow, other: BankReviewRow): boolean {
  return dayOf(one) === dayOf(other) ? idOf(one) > idOf(other) : dayOf(one) > dayOf(other);
}

/** The records that one tab lists of one account, or of all: newest first, and read as far as somebody has looked. */
export class RecordPages {
  /** By id, in the list's order. */
  #rows: Map<string, BankReviewRow> = new Map();
  #shown: readonly BankReviewRow[] | null = null;
  #cursor = '';
  #isBegun = false;
  /** A walk that a newer one has overtaken says nothing any more. */
  #walk = 0;
  #more: Promise<boolean> | null = null;
  /** Something has changed since it was read. */
  isStale = true;

  constructor(
    private readonly lumetoService: LumetoService,
    private readonly filter: ReviewFilter,
    private readonly accountId: string,
  ) {}

  /** Two records of one payment are one here. */
  get shown(): readonly BankReviewRow[] {
    return (this.#shown ??= groupSettlements(this.#rows));
  }

  find(id: string): BankReviewRow | undefined {
    return this.#rows.get(id);
  }

  representativeOf(id: string): string {
    return representativeId(this.#rows, id);
  }

  /** False until the first answer. */
  get isRead(): boolean {
    return this.#isBegun;
  }

  get hasMore(): boolean {
    return this.#isBegun && this.#cursor !== '';
  }

  /** From the top, as far as it had been read before. */
  async read(): Promise<void> {
    const walk = (this.#walk += 1);
    this.#more = null;
    this.isStale = false;
    const rows = new Map<string, BankReviewRow>();
    const wanted = this.#rows.size;
    let cursor = '';
    try {
      do cursor = await this.#readPage(cursor, rows);
      while (cursor && rows.size < wanted && walk === this.#walk);
    } catch (failure) {
      if (walk === this.#walk) this.isStale = true;
      throw failure;
    }
    if (walk === this.#walk) this.#take(rows, cursor);
  }

  /** True when there was another page. */
  readMore(): Promise<boolean> {
    if (!this.hasMore) return Promise.resolve(false);
    return (this.#more ??= this.#readNext().finally(() => (this.#more = null)));
  }

  /** Puts records in the place of their older versions; what no longer belongs here goes. */
  replace(records: readonly BankReviewRow[]): void {
    const news = new Map(records.filter((record) => this.#holds(record)).map((record) => [idOf(record), record]));
    for (const record of records) {
      const id = idOf(record);
      if (!this.#rows.has(id)) continue;
      if (news.delete(id)) this.#rows.set(id, record);
      else this.#rows.delete(id);
    }
    if (news.size > 0) this.#insert([...news.values()]);
    this.#take(this.#rows, this.#cursor);
  }

  #insert(records: readonly BankReviewRow[]): void {
    const rows = [...this.#rows.values()];
    for (const record of records) {
      const place = rows.findIndex((row) => isBefore(record, row));
      // Further down than anybody has read yet.
      if (place < 0 && this.hasMore) continue;
      rows.splice(place < 0 ? rows.length : place, 0, record);
    }
    this.#rows = new Map(rows.map((row) => [idOf(row), row]));
  }

  #holds(record: BankReviewRow): boolean {
    const { importState, waitsForBooking } = record.lumetoBankTransaction;
    if (waitsForBooking && this.filter === 'needs_review') return false;
    return listedStates[this.filter].includes(importState) && (!this.accountId || record.accountId === this.accountId);
  }

  async #readNext(): Promise<boolean> {
    const walk = this.#walk;
    const page = new Map<string, BankReviewRow>();
    const cursor = await this.#readPage(this.#cursor, page);
    if (walk !== this.#walk) return true;
    // What is known already may have been decided meanwhile: the page tells of it as it was.
    for (const [id, row] of page) if (!this.#rows.has(id)) this.#rows.set(id, row);
    this.#take(this.#rows, cursor);
    return true;
  }

  async #readPage(cursor: string, rows: Map<string, BankReviewRow>): Promise<string> {
    const reply = await readFresh(['bankSync'], () =>
      this.lumetoService.getBankSyncReview({
        accountId: this.accountId,
        cursor,
        history: this.filter === 'history',
        groupSettlements: true,
        importState: listedStates[this.filter].join(','),
        limit: pageSize,
      }),
    );
    if (!reply?.success || !Array.isArray(reply.transactions)) throw requestError(reply);
    const next = reply.nextCursor ?? '';
    if (next && next === cursor) throw new Error('Bank Activity pagination did not advance.');
    for (const row of reply.transactions) rows.set(idOf(row), row);
    return next;
  }

  #take(rows: Map<string, BankReviewRow>, cursor: string): void {
    this.#rows = rows;
    this.#shown = null;
    this.#cursor = cursor;
    this.#isBegun = true;
  }
}
