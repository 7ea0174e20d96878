import type { LumetoService } from '#core/service/lumetoService';
import type { KnownPayment } from '#domain/bulkImport';
import type { ImportSession } from '../session/importSession';
import type { EqualPayments } from './filePayments';
import type { ReviewTransaction } from './reviewRows';

type Answer = Pick<KnownPayment, 'numbers' | 'next'>;

/** Which payments of a file earlier ones have brought, as far as the server has said so. */
export class KnownPayments {
  /** Null for those that are new, and while the answer is on its way. */
  readonly #answers = new Map<string, Answer | null>();
  /** Rows of the ledger that came from files. */
  entries: ReadonlySet<number> = new Set();

  constructor(private readonly session: ImportSession) {}

  /** It stays out, unless the person says that it is another one. */
  staysOut({ rowIndex, inFile: { equals, before } }: ReviewTransaction): boolean {
    return Boolean(this.#answers.get(equals.text)?.numbers.includes(before)) && !this.session.otherPayments.has(rowIndex);
  }

  /** From now on it counts behind all its equals, those of the ledger and those of the file. */
  takeAsAnother({ rowIndex, inFile: { equals, before } }: ReviewTransaction): void {
    this.session.otherPayments.set(rowIndex, (this.#answers.get(equals.text)?.next ?? equals.count) + before);
  }

  /** Asks about those that it doesn't know yet. False when it has learnt nothing: the upload finds what came in before, too. */
  async ask(service: LumetoService, transactions: readonly ReviewTransaction[]): Promise<boolean> {
    const asked = [...new Set(transactions.map(({ inFile }) => inFile.equals))].filter(({ text }) => !this.#answers.has(text));
    if (!asked.length) return false;
    for (const { text } of asked) this.#answers.set(text, null);
    const payments = asked.map(({ payment, count }: EqualPayments) => ({ ...payment, count }));
    const reply = await service.ask('POST /api/bulk-import/known', { body: { payments } }).catch(() => null);
    if (!reply?.success) {
      for (const { text } of asked) this.#answers.delete(text);
      return false;
    }
    // The server may count those that have just been uploaded.
    if (this.session.upload !== 'open') return false;
    for (const { index, numbers, next } of reply.known ?? []) this.#answers.set(asked[index].text, { numbers, next });
    this.entries = new Set(reply.entries);
    return true;
  }
}

export function getKnownNote([first, ...others]: readonly ReviewTransaction[]): string {
  if (!first) return '';
  return others.length
    ? `${others.length + 1} transactions, the first from ${first.merchant}, came in with an earlier file and stay out. Press + beside any that only looks the same.`
    : `Transaction ${first.index} (${first.merchant}) came in with an earlier file and stays out. If it only looks the same, press + beside it.`;
}
