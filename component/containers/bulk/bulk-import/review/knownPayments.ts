import type { LumetoService } from '#core/service/lumetoService';
import type { KnownPayment, RefundOfPurchase } from '#domain/bulkImport';
import type { ImportSession } from '../session/importSession';
import type { EqualPayments } from './filePayments';
import type { ReviewTransaction } from './reviewRows';

type Answer = Omit<KnownPayment, 'index'>;

/** Why a payment stays out of the ledger. */
export type Reason = 'file' | 'ledger' | 'brokerage' | 'otherAccount';

/** Which payments of a file are counted already, as far as the server and the ledger say so. */
export class KnownPayments {
  /** Null for those that are new, and while the answer is on its way. */
  readonly #answers = new Map<string, Answer | null>();
  #bills: ReadonlyMap<number, Reason> = new Map();
  /** Rows of the ledger that came from files. */
  entries: ReadonlySet<number> = new Set();
  refunds: readonly RefundOfPurchase[] = [];

  constructor(private readonly session: ImportSession) {}

  /** Why it stays out, unless the person says that it is another one; null when it comes in. */
  findReason({ rowIndex, inFile: { equals, before } }: ReviewTransaction): Reason | null {
    if (this.session.otherPayments.has(rowIndex)) return null;
    const answer = this.#answers.get(equals.text);
    if (answer?.numbers.includes(before)) return answer.isPaidIn ? 'brokerage' : 'file';
    return this.#bills.get(rowIndex) ?? null;
  }

  /** A card's bill is told by both accounts, and by the card's own bank: once the ledger or the file has it, it stays out. */
  keepBills(found: readonly ReviewTransaction[], toldTwice: readonly ReviewTransaction[]): void {
    const inLedger = found.filter(({ mode }) => mode === 'creditRepayment');
    this.#bills = new Map([
      ...toldTwice.map(({ rowIndex }) => [rowIndex, 'otherAccount'] as const),
      ...inLedger.map(({ rowIndex }) => [rowIndex, 'ledger'] as const),
    ]);
  }

  /** From now on it counts behind all its equals, those of the ledger and those of the file. */
  takeAsAnother({ rowIndex, inFile: { equals, before } }: ReviewTransaction): void {
    const answer = this.#answers.get(equals.text);
    this.session.otherPayments.set(rowIndex, answer?.numbers.includes(before) ? answer.next + before : before);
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
    for (const { index, ...answer } of reply.known ?? []) this.#answers.set(asked[index].text, answer);
    this.entries = new Set(reply.entries);
    this.refunds = reply.refunds ?? [];
    return true;
  }
}

const reasons: Record<Reason, [one: string, many: string]> = {
  file: ['came in with an earlier file and stays out', 'came in with an earlier file and stay out'],
  ledger: ['stands in your ledger already and stays out', 'stand in your ledger already and stay out'],
  otherAccount: [
    'pays the same bill as another row of this file and stays out',
    'pay the same bills as other rows of this file and stay out',
  ],
  brokerage: ['is counted by your linked brokerage and stays out', 'are counted by your linked brokerage and stay out'],
};

export function getKnownNote(reason: Reason, [first, ...others]: readonly ReviewTransaction[]): string {
  if (!first) return '';
  const [one, many] = reasons[reason];
  return others.length
    ? `${others.length + 1} transactions, the first from ${first.merchant}, ${many}. Press + beside any that only looks the same.`
    : `Transaction ${first.index} (${first.merchant}) ${one}. If it only looks the same, press + beside it.`;
}
