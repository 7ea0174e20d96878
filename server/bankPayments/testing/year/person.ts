import type { BankReviewRow } from '#domain/bankRecords';
import { addDays, formatDay } from '#domain/dates';
import { fromPence } from '#domain/money';
import type { TestReply, TestUser } from '#server/testing/testApp';
import type { BankRecord, BankTransaction } from '../../bankRecord';
import type { Happening, Random } from './life';

/** What a second device still offers for a record that has just been decided on the first one. */
const late: Record<string, string> = { import: 'ignore', keep: 'remove', remove: 'keep', ignore: 'import' };

/**
 * Somebody who looks at the review now and then, and knows what truly happened; but not what to make of a payment that
 * the bank has taken back, though it was made.
 */
export class Person {
  /** What each row of the ledger that they know of stands for. */
  private readonly typed = new Map<number, Happening>();
  /** What else a row from a file may stand for: the file has them in the same words. */
  private readonly equals = new Map<number, readonly Happening[]>();
  answers = 0;

  constructor(
    private readonly user: TestUser,
    private readonly random: Random,
    private readonly truth: {
      recordOf(importId: string): BankRecord;
      meaningOf(importId: string): Happening;
      /** What the bank's record behind a row is about. */
      behind(entryId: number): Happening | undefined;
      /** Another row of the ledger is about the same payment. */
      standsTwice(importId: string): boolean;
      /** How many payments there were like this one, how many the bank shows, and how many more stand in the ledger. */
      alike(happening: Happening): { payments: number; shown: number; kept: number };
      newestRow(): number;
      brokerageAccountId: string;
      loanId: number;
    },
  ) {}

  /** Types a payment into the ledger before any bank tells of it. */
  async type(happening: Happening): Promise<void> {
    const { row, day } = happening;
    if (row?.ledger !== 'Spending') return;
    const { name, card, category, pence } = row;
    const entry = { name, card, category, region: 'United Kingdom', date: formatDay(day), amount: fromPence(pence) };
    const { rowId } = await this.user.post('/insert/spending', { ...entry, isDpa: '0', description: '', sinkingFund: null });
    this.typed.set(rowId, happening);
  }

  /** Uploads a bank's file as the import offers it, but for money that is no spending and no income. */
  async upload(file: readonly { happening: Happening; said: BankTransaction }[], account: string): Promise<void> {
    const equals = new Map<string, Happening[]>();
    const payments = file.flatMap(({ happening, said }) => {
      const row = rowInFile(happening);
      if (!row) return [];
      const { ledger, name: merchant, category, card } = row;
      const [date, amount] = [formatDay(said.bookedOn), fromPence(Math.abs(said.amount)).toFixed(2)];
      const inFile = { originalMerchant: said.counterparty, date, amount, card: account, ledger: said.amount < 0 ? 'Spending' : 'Income' };
      const text = JSON.stringify(inFile);
      const alike = [...(equals.get(text) ?? []), happening];
      equals.set(text, alike);
      const number = alike.length - 1;
      const payment = { ...inFile, inFile, number, account, ledger, merchant, category, card, region: 'United Kingdom' };
      return { happening, text, payment };
    });
    const { found }: TestReply = await this.user.post('/api/bulk-import/known', { payments: payments.map(({ payment }) => payment) });
    const coming = payments.filter((_, index) => found[index] === null);
    if (coming.length === 0) return;
    const transactions = coming.map(({ payment }) => payment);
    const reply = await this.user.post('/api/bulk-import/transactions', { transactions });
    if (reply.insertedCount !== transactions.length) throw new Error(`The file: ${JSON.stringify(reply)}`);
    const last = this.truth.newestRow();
    coming.forEach(({ happening, text }, index) => {
      const id = last - coming.length + 1 + index;
      this.typed.set(id, happening);
      this.equals.set(id, equals.get(text)!);
    });
  }

  async review(): Promise<void> {
    for (let round = 0; round < 8; round += 1) {
      const { transactions } = await this.user.get('/api/bank-sync/review?importState=pending,new,needs_review&limit=200');
      let hasAnswered = false;
      // The ids of records are never the same; the same year has to be.
      const ids = (transactions as BankReviewRow[]).map(({ lumetoBankTransaction }) => lumetoBankTransaction.bankImportId);
      for (const bankImportId of ids.sort((one, other) => this.truth.meaningOf(one).id - this.truth.meaningOf(other).id)) {
        const fresh = await this.look(bankImportId);
        if (fresh && (await this.decide(fresh))) hasAnswered = true;
      }
      if (!hasAnswered) return;
    }
    throw new Error('The review asks and asks.');
  }

  /** Adds pending payments by hand, as impatient people do. */
  async hurry(): Promise<void> {
    const { transactions } = await this.user.get('/api/bank-sync/review?bookingStatus=pending&history=true&importState=new');
    const meaning = (row: BankReviewRow) => this.truth.meaningOf(row.lumetoBankTransaction.bankImportId).id;
    for (const row of (transactions as BankReviewRow[]).sort((one, other) => meaning(one) - meaning(other))) {
      const happening = this.truth.meaningOf(row.lumetoBankTransaction.bankImportId);
      const isTyped = [...this.typed.values()].includes(happening);
      if (this.random() < 0.3 && !isTyped) await this.add(row, happening);
    }
  }

  /** What earlier answers have changed is read again, as the page does. */
  private async look(importId: string): Promise<BankReviewRow | undefined> {
    const { bookedOn } = this.truth.recordOf(importId);
    const cursor = `${addDays(bookedOn, 1)}.00000000-0000-0000-0000-000000000000`;
    const { transactions } = await this.user.get(`/api/bank-sync/review?importState=new,needs_review&limit=40&cursor=${cursor}`);
    return (transactions as BankReviewRow[]).find(({ lumetoBankTransaction }) => lumetoBankTransaction.bankImportId === importId);
  }

  private async decide(row: BankReviewRow): Promise<boolean> {
    const { bankImportId, reconciliation, ledgerLink, mapping, brokerageCandidates, bookingStatus } = row.lumetoBankTransaction;
    const happening = this.truth.meaningOf(bankImportId);
    const decision = { expectedMatcherToken: mapping.expectedMatcherToken };
    if (reconciliation?.requiresAction) return this.reconcile(row, happening);
    if (ledgerLink) {
      const { payments } = this.truth.alike(happening);
      const { amount } = this.truth.recordOf(bankImportId);
      const standsTwice = payments > 1 ? this.countAlike(happening) > payments : this.truth.standsTwice(bankImportId);
      // Of equal fares one that cost more is none of them.
      const isWrong = happening.isCancelled || standsTwice || (payments > 1 && amount !== happening.seenBy[0].amount);
      const isRemoved = isWrong || (payments === 1 && this.truth.recordOf(bankImportId).goneAt !== null && this.random() < 0.5);
      return this.send(bankImportId, isRemoved ? 'remove' : 'keep', decision);
    }
    if (bookingStatus === 'pending') return false;
    if (happening.brokerage) {
      expectCandidates(brokerageCandidates.length);
      const { brokerageAccountId } = this.truth;
      return this.send(bankImportId, 'brokerage-transfer', { ...decision, brokerageAccountId, rememberMapping: this.random() < 0.5 });
    }
    // The other account will tell of it as well, or the purchase is yet to be booked.
    if (happening.row === null && (happening.seenBy.length === 2 || happening.refundOf)) return false;
    if (happening.row === null) return this.send(bankImportId, 'ignore', decision);
    return this.add(row, happening);
  }

  private async reconcile(row: BankReviewRow, happening: Happening): Promise<boolean> {
    const { bankImportId, reconciliation, ledgerLink, mapping } = row.lumetoBankTransaction;
    const { candidates, reviewToken, needsDateConfirmation } = reconciliation!;
    const said = { expectedReviewToken: reviewToken };
    if (needsDateConfirmation) return this.send(bankImportId, 'reconcile', { ...said, action: 'date', confirmedDate: happening.day });
    const { payments } = this.truth.alike(happening);
    const same = candidates.find(({ bankImportId: other, ledgerId }) => {
      // Of equal payments nobody can say which is which, only how many there were.
      if (other && payments > 1 && looksLike(this.truth.meaningOf(other), happening)) {
        const isKept = this.truth.recordOf(other).goneAt !== null;
        return (isKept ? this.countAlike(happening) : this.truth.alike(happening).shown) > payments;
      }
      if (other) return this.truth.meaningOf(other) === happening;
      const behind = this.equals.get(ledgerId!) ?? [this.typed.get(ledgerId!) ?? this.truth.behind(ledgerId!)];
      return behind.some((each) => each !== undefined && (looksLike(each, happening) || looksLike(each, happening.refundOf)));
    });
    // Its bank has a bad day.
    if (same?.bankImportId && !same.canSettle) return false;
    if (same && !same.bankImportId && ledgerLink)
      return this.send(bankImportId, 'remove', { expectedMatcherToken: mapping.expectedMatcherToken });
    if (same) {
      const { bankImportId: candidateBankImportId, ledgerType, ledgerId } = same;
      const action = candidateBankImportId ? 'settle' : 'link';
      return this.send(bankImportId, 'reconcile', { ...said, action, candidateBankImportId, ledgerType, ledgerId });
    }
    if (ledgerLink) return this.send(bankImportId, 'reconcile', { ...said, action: 'settle' });
    return this.send(bankImportId, 'reconcile', { ...said, action: 'separate' });
  }

  /** A row that was typed for one of them may have been taken for another payment. */
  private countAlike(happening: Happening): number {
    const typed = [...this.typed].filter(([id, other]) => looksLike(other, happening) && !this.truth.behind(id));
    const { shown, kept } = this.truth.alike(happening);
    return typed.length + shown + kept;
  }

  private async add(row: BankReviewRow, { row: wanted }: Happening): Promise<boolean> {
    if (!wanted) return false;
    const { mapping, bankImportId, classification } = row.lumetoBankTransaction;
    const { ledger, name, category, card } = wanted;
    const decision = { expectedMatcherToken: mapping.expectedMatcherToken, rememberMapping: this.random() < 0.5, ledger };
    if (ledger === 'LoanRepay') {
      const { loanId } = this.truth;
      return this.send(bankImportId, 'import', {
        ...decision,
        loanId,
        overpaymentAmount: classification.loanRepayment?.overpaymentAmount ?? 0,
      });
    }
    const amount = row.transactionAmount.amount.replace('-', '');
    return this.send(bankImportId, 'import', { ...decision, amount, name, category, card, region: 'United Kingdom', action: 'repayment' });
  }

  private async send(id: string, action: string, body: object): Promise<boolean> {
    this.answers += 1;
    const reply: TestReply = await this.user.post(`/api/bank-sync/review/${id}/${action}`, body);
    if (!reply.success && !reply.reviewRequired) throw new Error(`${action}: ${reply.message} ${JSON.stringify(body)}`);
    if (reply.success && late[action] && this.random() < 0.1) {
      const second: TestReply = await this.user.post(`/api/bank-sync/review/${id}/${late[action]}`, body);
      if (second.success) throw new Error(`${late[action]} on a second device has undone ${action}.`);
    }
    return true;
  }
}

/** Nobody knows which of two equal coffees was given back. */
export function looksLike(one: Happening, other: Happening | undefined): boolean {
  return one.day === other?.day && JSON.stringify(one.seenBy) === JSON.stringify(other.seenBy);
}

/** Money back onto a card is income there; a loan's payments are nothing that a file brings. */
function rowInFile({ isCancelled, refundOf, seenBy, row }: Happening): Happening['row'] {
  if (refundOf) return { ledger: 'Income', card: 'Amex', name: seenBy[0].payee, category: 'Refund', pence: seenBy[0].amount };
  return isCancelled || row?.ledger === 'LoanRepay' ? null : row;
}

function expectCandidates(count: number): void {
  if (count === 0) throw new Error('A payment to a linked brokerage is offered as spending.');
}
