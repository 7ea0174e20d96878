import { formatMoney } from '#core/amounts';
import type { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import { nameOfPayment, type FoundPayment, type ReviewedPayment } from '#domain/bulkImport';
import { fromPence } from '#domain/money';
import type { ImportSession } from '../session/importSession';
import type { Upload } from '../upload/upload';
import { toReviewedPayment } from './filePayments';
import type { ReviewTransaction } from './reviewRows';

/** Why a payment stays out of the ledger. */
export type Reason = FoundPayment['why'] | 'otherAccount';

/** Which payments of a file are counted already, as far as the server says so. */
export class KnownPayments {
  /** By the names of the payments. */
  #found: ReadonlyMap<string, FoundPayment | null> = new Map();
  /** Bills of which another row of the file tells as well. */
  #toldTwice: ReadonlySet<number> = new Set();
  #asked = '';
  #answer: Promise<boolean> | null = null;

  constructor(private readonly session: ImportSession) {}

  /** What the ledger has of it, unless the person says that it is another one. */
  #find({ rowIndex, inFile }: ReviewTransaction): FoundPayment | null {
    return this.session.otherPayments.has(rowIndex) ? null : (this.#found.get(nameOfPayment(inFile)) ?? null);
  }

  /** Why it stays out, unless the person says that it is another one; null when it comes in. */
  findReason(transaction: ReviewTransaction): Reason | null {
    if (this.session.otherPayments.has(transaction.rowIndex)) return null;
    const found = this.#find(transaction);
    if (found?.isSure) return found.why;
    return this.#toldTwice.has(transaction.rowIndex) ? 'otherAccount' : null;
  }

  /** It comes in, though it looks like one that the ledger has. */
  looksKnown(transaction: ReviewTransaction): boolean {
    return this.#find(transaction) !== null && this.findReason(transaction) === null && !this.paysLoan(transaction);
  }

  /** What it looks like: the user may have typed that under another name, or with about its sum. */
  describe(transaction: ReviewTransaction): string {
    const { entryId } = this.#find(transaction) ?? {};
    const row = entryId ? FinancialState.TRANSACTION.LIST.find(({ id }) => id === entryId) : null;
    // The year would cut off the day in a narrow window.
    return row ? `Like ${row.name}, ${formatMoney(row.amount)}, ${row.date.slice(0, 5)}` : 'Your ledger has a payment like this';
  }

  /** So it seems, by its sum. */
  paysLoan(transaction: ReviewTransaction): boolean {
    return this.#find(transaction)?.why === 'loan';
  }

  /** Not the ledger but a linked brokerage may have it. */
  mayBeCapital(transaction: ReviewTransaction): boolean {
    return this.#find(transaction)?.why === 'brokerage';
  }

  /**
   * Those that don't come in as the ledger has them, with the row of each, for the next file that tells of them. What isn't paid yet may
   * be booked for another sum or day, and says nothing of a row.
   */
  recognise(transactions: readonly ReviewTransaction[], coming: readonly ReviewTransaction[]): Upload['recognised'] {
    const isComing = new Set(coming);
    return transactions.flatMap((transaction) => {
      const { entryId, isSure } = this.#find(transaction) ?? {};
      if (!entryId || transaction.isUnpaid || isComing.has(transaction)) return [];
      // Nobody was asked about the others, and their rows stay as they are.
      return [{ ...transaction.inFile, entryId, ...(!isSure && { paid: fromPence(transaction.pence ?? 0) }) }];
    });
  }

  /** Of those that somebody has taken out, the ones that nothing in the ledger stands for: the next file is to leave them out, too. */
  findLeftOut(transactions: readonly ReviewTransaction[]): Upload['leftOut'] {
    return transactions.filter((transaction) => !transaction.isUnpaid && !this.#find(transaction)?.entryId).map(({ inFile }) => inFile);
  }

  keepToldTwice(bills: readonly ReviewTransaction[]): void {
    this.#toldTwice = new Set(bills.map(({ rowIndex }) => rowIndex));
  }

  /** From now on it counts behind all its equals, those of the ledger and those of the file. */
  takeAsAnother(transaction: ReviewTransaction): void {
    const { rowIndex, inFile } = transaction;
    this.session.otherPayments.set(rowIndex, this.#find(transaction)?.numberAsAnother ?? inFile.number ?? 0);
  }

  async answered(): Promise<void> {
    while (this.#answer) await this.#answer;
  }

  /**
   * Asks about all of them, as the review has them by now. False when it has learnt nothing: the upload finds what came in
   * before, too.
   */
  async ask(service: LumetoService, transactions: readonly ReviewTransaction[], hasLedgerChanged = false): Promise<boolean> {
    const payments = transactions.map(toReviewedPayment);
    const question = JSON.stringify(payments);
    if (!payments.length || (question === this.#asked && !hasLedgerChanged)) return false;
    this.#asked = question;
    const answer = this.#learn(service, transactions, payments, question);
    this.#answer = answer;
    const hasLearnt = await answer;
    if (this.#answer === answer) this.#answer = null;
    return hasLearnt;
  }

  async #learn(
    service: LumetoService,
    transactions: readonly ReviewTransaction[],
    payments: ReviewedPayment[],
    question: string,
  ): Promise<boolean> {
    const reply = await service.ask('POST /api/bulk-import/known', { body: { payments } }).catch(() => null);
    // Something was edited meanwhile, and asked about.
    if (question !== this.#asked) return false;
    if (!reply?.success) {
      this.#asked = '';
      return false;
    }
    this.#found = new Map(transactions.map(({ inFile }, index) => [nameOfPayment(inFile), reply.found?.[index] ?? null]));
    return true;
  }
}

const reasons: Record<Exclude<Reason, 'leftOut' | 'loan'>, [one: string, many: string]> = {
  file: ['came in with an earlier file and stays out', 'came in with an earlier file and stay out'],
  ledger: ['stands in your ledger already and stays out', 'stand in your ledger already and stay out'],
  otherAccount: [
    'pays the same bill as another row of this file and stays out',
    'pay the same bills as other rows of this file and stay out',
  ],
  brokerage: ['is counted by your linked brokerage and stays out', 'are counted by your linked brokerage and stay out'],
};

export function getKnownNote(reason: keyof typeof reasons, [first, ...others]: readonly ReviewTransaction[]): string {
  if (!first) return '';
  const [one, many] = reasons[reason];
  return others.length
    ? `${others.length + 1} transactions, the first from ${first.merchant}, ${many}. Press + beside any that only looks the same.`
    : `Transaction ${first.index} (${first.merchant}) ${one}. If it only looks the same, press + beside it.`;
}

/** Whoever has deleted a whole file to read it anew gets all of it back at once. */
export function getLeftOutNote([first, ...others]: readonly ReviewTransaction[]): string {
  if (!first) return '';
  return others.length
    ? `${others.length + 1} transactions, the first from ${first.merchant}, stay out: you left them out before, or deleted them.`
    : `Transaction ${first.index} (${first.merchant}) stays out: you left it out before, or deleted it.`;
}
