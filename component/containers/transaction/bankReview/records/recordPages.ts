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

/** The records that one tab lists of one account, or of all: newest first, and read as far as somebody has looked. */
export class RecordPages {
  #rows: readonly BankReviewRow[] = [];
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

  get rows(): readonly BankReviewRow[] {
    return this.#rows;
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
    const wanted = this.#rows.length;
    let cursor = '';
    try {
      do cursor = await this.#readPage(cursor, rows);
      while (cursor && rows.size < wanted && walk === this.#walk);
    } catch (failure) {
      if (walk === this.#walk) this.isStale = true;
      throw failure;
    }
    if (walk === this.#walk) this.#take([...rows.values()], cursor);
  }

  /** True when there was another page. */
  readMore(): Promise<boolean> {
    if (!this.hasMore) return Promise.resolve(false);
    return (this.#more ??= this.#readNext().finally(() => (this.#more = null)));
  }

  /** Puts records in the place of their older versions; what no longer belongs here goes. */
  replace(records: readonly BankReviewRow[]): void {
    const news = new Map(records.filter((record) => this.#holds(record)).map((record) => [idOf(record), record]));
    const changed = new Set(records.map(idOf));
    const rows = this.#rows.flatMap((row) => {
      if (!changed.has(idOf(row))) return [row];
      const record = news.get(idOf(row));
      news.delete(idOf(row));
      return record ? [record] : [];
    });
    for (const record of news.values()) {
      const place = rows.findIndex((row) => dayOf(row) < dayOf(record));
      // Further down than anybody has read yet.
      if (place < 0 && this.hasMore) continue;
      rows.splice(place < 0 ? rows.length : place, 0, record);
    }
    this.#take(rows, this.#cursor);
  }

  #holds(record: BankReviewRow): boolean {
    const { importState, waitsForBooking } = record.lumetoBankTransaction;
    if (waitsForBooking && this.filter === 'needs_review') return false;
    return listedStates[this.filter].includes(importState) && (!this.accountId || record.accountId === this.accountId);
  }

  async #readNext(): Promise<boolean> {
    const walk = this.#walk;
    const rows = new Map(this.#rows.map((row) => [idOf(row), row]));
    const cursor = await this.#readPage(this.#cursor, rows);
    if (walk !== this.#walk) return true;
    // Decided meanwhile: the page tells of a record as it was.
    const known = new Map(this.#rows.map((row) => [idOf(row), row]));
    this.#take(
      [...rows.values()].map((row) => known.get(idOf(row)) ?? row),
      cursor,
    );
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

  #take(rows: readonly BankReviewRow[], cursor: string): void {
    this.#rows = rows;
    this.#shown = null;
    this.#cursor = cursor;
    this.#isBegun = true;
  }
}
