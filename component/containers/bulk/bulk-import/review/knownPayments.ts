import type { LumetoService } from '#core/service/lumetoService';
import type { AskedPayment, KnownPayment, PaymentsInLedger, RecognisedPayment, ReviewedRow } from '#domain/bulkImport';
import { fromPence } from '#domain/money';
import type { ImportSession } from '../session/importSession';
import { ledgers, type EqualPayments } from './filePayments';
import type { ReviewTransaction } from './reviewRows';

/** Why a payment stays out of the ledger. */
export type Reason = 'file' | 'ledger' | 'brokerage' | 'otherAccount';

/** Which payments of a file are counted already, as far as the server says so. */
export class KnownPayments {
  /** By the text of equal payments: those that are counted already, and the numbers of others that look like one in the ledger. */
  #known: ReadonlyMap<string, KnownPayment> = new Map();
  #inLedger: ReadonlyMap<string, PaymentsInLedger> = new Map();
  /** Bills of which another row of the file tells as well. */
  #toldTwice: ReadonlySet<number> = new Set();
  #asked = '';
  #answer: Promise<boolean> | null = null;

  constructor(private readonly session: ImportSession) {}

  /** Why it stays out, unless the person says that it is another one; null when it comes in. */
  findReason(transaction: ReviewTransaction): Reason | null {
    const { rowIndex, mode, inFile } = transaction;
    if (this.session.otherPayments.has(rowIndex)) return null;
    const known = this.#known.get(inFile.equals.text);
    if (known?.numbers.includes(inFile.number)) return known.isCapital ? 'brokerage' : 'file';
    // A card's bill is told by both accounts, and by the card's own bank: once the ledger or the file has it, it stays out.
    if (mode === 'creditRepayment' && this.#isInLedger(transaction)) return 'ledger';
    return this.#toldTwice.has(rowIndex) ? 'otherAccount' : null;
  }

  /** It comes in, though it looks like one that the ledger has. */
  looksKnown(transaction: ReviewTransaction): boolean {
    const isOther = this.session.otherPayments.has(transaction.rowIndex);
    return !isOther && this.#isInLedger(transaction) && this.findReason(transaction) === null;
  }

  #isInLedger({ inFile: { equals, number } }: ReviewTransaction): boolean {
    return this.#inLedger.get(equals.text)?.numbers.includes(number) === true;
  }

  /** Those that the ledger has, with the row of each, for the next file that tells of them. */
  recognise(transactions: readonly ReviewTransaction[]): RecognisedPayment[] {
    return transactions.flatMap(({ rowIndex, inFile: { equals, number } }) => {
      const found = this.#inLedger.get(equals.text);
      const entryId = found?.entries[found.numbers.indexOf(number)];
      return entryId && !this.session.otherPayments.has(rowIndex) ? [{ ...equals.payment, number, entryId }] : [];
    });
  }

  keepToldTwice(bills: readonly ReviewTransaction[]): void {
    this.#toldTwice = new Set(bills.map(({ rowIndex }) => rowIndex));
  }

  /** From now on it counts behind all its equals, those of the ledger and those of the file. */
  takeAsAnother({ rowIndex, inFile: { equals, number } }: ReviewTransaction): void {
    const known = this.#known.get(equals.text);
    this.session.otherPayments.set(rowIndex, known?.numbers.includes(number) ? known.next + number : number);
  }

  async answered(): Promise<void> {
    while (this.#answer) await this.#answer;
  }

  /**
   * Asks about all of them, as the review has them by now. False when it has learnt nothing: the upload finds what came in
   * before, too.
   */
  async ask(service: LumetoService, transactions: readonly ReviewTransaction[], hasLedgerChanged = false): Promise<boolean> {
    const equals = [...new Set(transactions.map(({ inFile }) => inFile.equals))];
    const payments = describePayments(equals, transactions);
    const question = JSON.stringify(payments);
    if (!payments.length || (question === this.#asked && !hasLedgerChanged)) return false;
    this.#asked = question;
    const answer = this.#learn(service, equals, payments, question);
    this.#answer = answer;
    const hasLearnt = await answer;
    if (this.#answer === answer) this.#answer = null;
    return hasLearnt;
  }

  async #learn(service: LumetoService, equals: readonly EqualPayments[], payments: AskedPayment[], question: string): Promise<boolean> {
    const reply = await service.ask('POST /api/bulk-import/known', { body: { payments } }).catch(() => null);
    // Something was edited meanwhile, and asked about.
    if (question !== this.#asked) return false;
    if (!reply?.success) {
      this.#asked = '';
      return false;
    }
    this.#known = new Map((reply.known ?? []).map((known) => [equals[known.index].text, known]));
    this.#inLedger = new Map((reply.inLedger ?? []).map((found) => [equals[found.index].text, found]));
    return true;
  }
}

/** Nearly all are as the file has them, and a request holds only so much. */
function describePayments(equals: readonly EqualPayments[], transactions: readonly ReviewTransaction[]): AskedPayment[] {
  const reviewed = new Map<EqualPayments, ReviewedRow[]>();
  for (const transaction of transactions) {
    const row = describeRow(transaction);
    const rows = reviewed.get(transaction.inFile.equals);
    if (rows) rows.push(row);
    else reviewed.set(transaction.inFile.equals, [row]);
  }
  return equals.map((each) => {
    const rows = reviewed.get(each)!;
    const isAsInFile = rows.length === each.count && rows.every((row) => Object.keys(row).length === 1);
    return { ...each.payment, count: each.count, ...(!isAsInFile && { rows }) };
  });
}

function describeRow({ pence, date, card, mode, accountCard, inFile: { equals, number } }: ReviewTransaction): ReviewedRow {
  // A bill names the card that it pays, and any other payment the one that it was made with.
  const account = mode === 'creditRepayment' ? accountCard : card;
  const now = { amount: fromPence(pence ?? 0).toFixed(2), date, card, ledger: ledgers[mode] };
  const { payment } = equals;
  const changed = (['amount', 'date', 'card', 'ledger'] as const).filter((field) => now[field] !== payment[field]);
  return {
    number,
    ...Object.fromEntries(changed.map((field) => [field, now[field]])),
    ...(account !== payment.card && { account }),
  };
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
