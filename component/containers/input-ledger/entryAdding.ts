import { readFields as readTexts } from '#containers/shared-ui/unfinished/formFields';
import { UiElement } from '#core/elements/element';
import { markInvalid } from '#core/elements/invalidFields';
import { whileBusy } from '#core/elements/whileBusy';
import { EventBus } from '#core/eventBus';
import { learnMerchantIcon } from '#core/ledger/merchantIconMap';
import { showTransactionWarning } from '#core/ledger/transactionWarning';
import { UserState } from '#core/state/userState';
import { spreadProblem } from '#domain/instalments';
import type { CreditAction } from '#domain/ledger/entry';
import { toPence } from '#domain/money';
import type { LedgerInserts } from './entries/ledgerInserts';
import { findRefundedCard } from './entries/refundedCard';
import type { Sent } from './entries/newEntries';
import { EntryForm, typedFields } from './entryForm';
import type { ManualEntryMode } from './entryModes';
import { FundChoice, isCreditCard } from './fundChoice';
import type { ManualLoanRepayment } from './manualLoanRepayment';
import { readAmount } from './readAmount';
import { MerchantIconPreview } from './merchantIconPreview';
import { PaymentSpread } from './paymentSpread';
import { SpentDateInput } from './spentDateInput';

/** Entries that follow each other more quickly are typed in one go. */
const restMs = 5 * 60_000;

const valueOf = (id: string) => UiElement.getValue(id)?.trim() ?? '';

/** The fields' texts by their ids, or null once those that are empty have been marked. */
function readFields<Id extends string>(...ids: Id[]): (Record<Id, string> & { amount: number; date: string }) | null {
  const { amount, isRefused } = readAmount('inputAmount');
  if (isRefused) return null;
  const date = SpentDateInput.getValue();
  const texts = Object.fromEntries(ids.map((id) => [id, valueOf(id)])) as Record<Id, string>;
  const missing = ids.filter((id) => texts[id] === '');
  if (markInvalid([...missing, ...(amount === null ? ['inputAmount'] : []), ...(date ? [] : [SpentDateInput.id])])) return null;
  return { ...texts, amount: amount!, date };
}

/** Sends what the form holds; null when something is missing there, which the person has been told. */
type Adding = () => Promise<Sent> | null;

/** As long as the two clicks of a double click may be apart. */
const doublePressMs = 500;

/** What the form's buttons do: read it, say what is missing, and add the entry. The form keeps its values. */
export class EntryAdding {
  /** What was in the form when it was last sent, unless that was refused. */
  #sent = '';
  /** Of these, those that nobody has typed in since. */
  #sentTexts = new Map<string, string>();
  /** Where the focus was then, until somebody clicks. */
  #marked: Element | null = null;
  #sentAt = 0;
  #isAnswered = true;
  /** Of the form as it stands. */
  #pressedAt = -Infinity;
  /** Whether the form as it stands was added, and nobody has been asked yet whether they mean it a second time. */
  #isAdded = false;
  /** What a fund has paid last. */
  #paidByFund: { fund: string; merchant: string } | null = null;
  readonly #modes: Record<ManualEntryMode, Adding> = {
    spending: () => this.#addSpending(),
    income: () => this.#addIncome(),
    creditRepay: () => this.#addCreditMovement('repayment'),
    restEasy: () => this.#addReserveMovement(),
    loanRepay: () => this.#addLoanPayment(),
  };

  constructor(
    private readonly inserts: LedgerInserts,
    private readonly loans: ManualLoanRepayment,
    private readonly onSent: () => void,
  ) {}

  /** Whether the form holds nothing that isn't in the ledger, or on its way there. */
  get isSent(): boolean {
    return EntryForm.isEmpty || EntryForm.typed === this.#sent;
  }

  /** Whether a click there means the next entry. What isn't in the ledger yet, somebody may want to correct. */
  isFirstPress(field: HTMLInputElement): boolean {
    const isFirst = field !== document.activeElement || field === this.#marked;
    this.#marked = null;
    return isFirst && this.#isAsSent(field.id);
  }

  /** Whether what is typed next is a new beginning. */
  get isAtRest(): boolean {
    return this.isSent && Date.now() - this.#sentAt > restMs;
  }

  add(): Promise<void> {
    return this.#send(this.#modes[EntryForm.mode]);
  }

  addCashAdvance(): Promise<void> {
    return this.#send(() => this.#addCreditMovement('cash_advance'));
  }

  /** Whatever is pressed next is meant for another entry, and nobody waits for an answer before typing that one. */
  beginNext(changed = ''): void {
    this.#pressedAt = -Infinity;
    this.#isAdded = false;
    this.#sentTexts.delete(changed);
    // Another merchant was paid another amount.
    if (changed === 'merchantInput') for (const id of typedFields) if (this.#isAsSent(id)) UiElement.getId(id).value('');
    if (!this.#isAnswered && EntryForm.typed !== this.#sent) {
      this.#isAnswered = true;
      PaymentSpread.reset();
    }
    const paid = this.#paidByFund;
    if (!paid || paid.merchant === valueOf('merchantInput')) return;
    if (paid.fund === FundChoice.chosen) FundChoice.reset();
    this.#paidByFund = null;
  }

  #isAsSent(id: string): boolean {
    return this.#sent !== '' && this.#sentTexts.get(id) === readTexts([id])[0][1];
  }

  async #send(add: Adding): Promise<void> {
    if (this.#isPressedTwice()) return;
    // Another device may have taken the chosen category or card away while nothing was touched here.
    EntryForm.offerChoices();
    // What the last try was refused for.
    EventBus.emit('Notification:DismissToast');
    if (this.#isAdded && !EntryForm.isEmpty) {
      this.#isAdded = false;
      return showTransactionWarning('Added Already', 'You have just added this entry. To add it a second time, press once more.');
    }
    const { typed } = EntryForm;
    const sending = add();
    if (!sending) return;
    this.#isAdded = true;
    [this.#sent, this.#sentAt, this.#isAnswered] = [typed, Date.now(), false];
    this.#sentTexts = new Map(readTexts(typedFields));
    this.onSent();
    // Whoever types on there means the next entry.
    this.#marked = document.activeElement;
    if (this.#marked instanceof HTMLInputElement) this.#marked.select();
    const reply = await sending;
    // Until then, what is added once more must be the very same.
    const { success } = (await reply.late) ?? reply;
    if (typed !== this.#sent) return;
    this.#isAnswered = true;
    if (!success) [this.#sent, this.#isAdded] = ['', false];
    if (!success || typed !== EntryForm.typed) return;
    // Nobody pays a loan twice in a row, and whoever has heard that no answer came might press again by now.
    if (reply.late || EntryForm.mode === 'loanRepay') {
      EntryForm.empty();
      this.loans.renderBreakdown();
    } else if (PaymentSpread.months > 1) PaymentSpread.reset();
    this.#sent = EntryForm.typed;
  }

  /** A double click or a hasty second Enter was never meant to pay again. */
  #isPressedTwice(): boolean {
    const before = this.#pressedAt;
    this.#pressedAt = performance.now();
    return this.#pressedAt - before < doublePressMs;
  }

  #addSpending(): ReturnType<Adding> {
    const fields = readFields('merchantInput', 'category', 'cardType', 'sinkingFundSelect');
    if (!fields) return null;
    const { amount, date, merchantInput: name, category, cardType: card } = fields;
    const { months } = PaymentSpread;
    const sinkingFund = FundChoice.chosen;
    if (sinkingFund && isCreditCard(card)) {
      markInvalid(['cardType', 'sinkingFundSelect']);
      showTransactionWarning('Debit Card Required', 'Sinking funds can only be used with debit cards.');
      return null;
    }
    if (sinkingFund && !FundChoice.covers(sinkingFund, amount)) {
      markInvalid(['inputAmount']);
      showTransactionWarning(
        'Sinking Fund Balance',
        'This transaction is higher than the selected sinking fund balance. Lower the amount or choose another fund.',
      );
      return null;
    }
    const problem = months > 1 ? spreadProblem(toPence(amount), months) : null;
    if (problem) {
      markInvalid(['inputAmount']);
      showTransactionWarning('DPA Duration Required', problem);
      return null;
    }
    const region = valueOf('merchantRegion');
    learnMerchantIcon(name, region, MerchantIconPreview.hashFor(name, region));
    const description = valueOf('transactionDescriptionInput');
    this.#paidByFund = sinkingFund === null ? null : { fund: sinkingFund, merchant: name };
    return this.inserts.addSpending({ amount, name, category, date, card, region, description, sinkingFund, months });
  }

  #addIncome(): ReturnType<Adding> {
    const fields = readFields('merchantInput', 'category', 'merchantRegion');
    if (!fields) return null;
    const { amount, date, merchantInput: name, category, merchantRegion: region } = fields;
    learnMerchantIcon(name, region, MerchantIconPreview.hashFor(name, region));
    const card = findRefundedCard({ amount, name, category, date });
    return this.inserts.addIncome({ amount, name, category, date, region, ...(card && { card }) });
  }

  #addCreditMovement(action: CreditAction): ReturnType<Adding> {
    if (UserState.CARDS.CREDIT.length === 0) {
      showTransactionWarning('Credit Card Required', 'Add a credit card in Settings first.');
      return null;
    }
    // These stand in the place of the field.
    if (!valueOf('cardType') && markInvalid(['creditOutstandingCards'])) return null;
    const fields = readFields('cardType');
    if (!fields) return null;
    const { amount, date, cardType: card } = fields;
    return this.inserts.addCreditMovement({ amount, card, date, action });
  }

  #addReserveMovement(): ReturnType<Adding> {
    EntryForm.followMovement();
    const fields = readFields('category', 'cardType');
    if (!fields) return null;
    const { amount, date, category: name, cardType: flow } = fields;
    return this.inserts.addReserveMovement({ amount: flow === 'Withdraw' ? -amount : amount, name, date });
  }

  #addLoanPayment(): ReturnType<Adding> {
    let sending: ReturnType<Adding> = null;
    // Nothing else shows that it is on its way.
    void whileBusy('addToLedger', async () => (sending = this.loans.add()));
    return sending;
  }
}
