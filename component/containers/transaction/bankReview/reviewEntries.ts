import type { Markup } from '#core/markup';
import type { RowSource } from '#core/lists/virtualList';
import type { BankReviewRow } from '#domain/bankRecords';
import { dateRow, reviewRow } from './markup/reviewRow';
import type { ReviewChoices } from './records/reviewChoices';
import { recordDay } from './records/recordWords';

const idOf = ({ lumetoBankTransaction }: BankReviewRow) => lumetoBankTransaction.bankImportId;

type Entry = { day: string } | { row: BankReviewRow; number: number } | { note: Markup };

/** The lines of the list: records under their days, and what else the list has to say. */
export class ReviewEntries implements RowSource {
  #rows: readonly BankReviewRow[] = [];
  readonly #entries: Entry[] = [];
  readonly #places = new Map<string, number>();

  constructor(private readonly choices: ReviewChoices) {}

  /** What the list has begun with before stays: years of payments are read page by page. */
  take(rows: readonly BankReviewRow[], notes: readonly (Markup | null)[]): void {
    let same = 0;
    while (same < rows.length && rows[same] === this.#rows[same]) same += 1;
    this.#keep(same);
    let day = same > 0 ? recordDay(rows[same - 1]) : '';
    for (let index = same; index < rows.length; index += 1) {
      const row = rows[index];
      if (recordDay(row) !== day) {
        day = recordDay(row);
        this.#entries.push({ day });
      }
      this.#places.set(idOf(row), this.#entries.length);
      this.#entries.push({ row, number: index + 1 });
    }
    for (const note of notes) if (note) this.#entries.push({ note });
    this.#rows = rows;
  }

  /** Forgets everything after so many records. */
  #keep(count: number): void {
    const end = count > 0 ? this.#places.get(idOf(this.#rows[count - 1]))! + 1 : 0;
    for (const row of this.#rows.slice(count)) this.#places.delete(idOf(row));
    this.#entries.length = end;
  }

  get length(): number {
    return this.#entries.length;
  }

  markup(index: number): Markup {
    const entry = this.#entries[index];
    if ('day' in entry) return dateRow(entry.day);
    return 'row' in entry ? reviewRow(entry.row, this.choices.proposalOf(entry.row)) : entry.note;
  }

  /** Of a record's line; undefined for one that isn't listed. */
  placeOf(id: string): number | undefined {
    return this.#places.get(id);
  }

  find(id: string): { row: BankReviewRow; number: number } | undefined {
    const entry = this.#entries[this.#places.get(id) ?? -1];
    return entry && 'row' in entry ? entry : undefined;
  }

  /** The record after one, or before the last. */
  neighbourOf(id: string): string | undefined {
    const place = this.#places.get(id);
    if (place === undefined) return undefined;
    const idAt = (index: number) => {
      const entry = this.#entries[index];
      return entry && 'row' in entry ? entry.row.lumetoBankTransaction.bankImportId : undefined;
    };
    return idAt(place + 1) ?? idAt(place + 2) ?? idAt(place - 1) ?? idAt(place - 2);
  }
}
