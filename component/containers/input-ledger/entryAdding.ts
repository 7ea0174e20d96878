import { UiElement } from '#core/elements/element';
import { markInvalid } from '#core/elements/invalidFields';
import { whileBusy } from '#core/elements/whileBusy';
import { EventBus } from '#core/eventBus';
import { learnMerchantIcon } from '#core/ledger/merchantIconMap';
import { showTransactionWarning } from '#core/ledger/transactionWarning';
import { spreadProblem } from '#domain/instalments';
import { UserState } from '#core/state/userState';
import type { CreditAction } from '#domain/ledger/entry';
import { toPence } from '#domain/money';
import type { LedgerInserts } from './entries/ledgerInserts';
import { EntryForm } from './entryForm';
import type { ManualEntryMode } from './entryModes';
import { FundChoice, isCreditCard } from './fundChoice';
import type { ManualLoanRepayment } from './manualLoanRepayment';
import { readAmount } from './marking';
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

/** As long as the two clicks of a double click may be apart. */
const doublePressMs = 500;

/** What the form's buttons do: read it, say what is missing, and add the entry. The form keeps its values. */
export class EntryAdding {
  /** What was in the form when it was last stored. */
  #stored = '';
  #storedAt = 0;
  /** What was in the form when it was last sent, until that is answered. */
  #onItsWay = '';
  /** Of the form as it stands. */
  #pressedAt = -Infinity;
  /** Whether the schedule in the form belongs to an entry that is on its way. */
  #isSpreadSent = false;
  /** The merchant that the fund in the form has paid last, while it wasn't chosen for another. */
  #paidByFund = '';
  readonly #modes: Record<ManualEntryMode, () => Promise<boolean>> = {
    spending: () => this.#addSpending(),
    income: () => this.#addIncome(),
    creditRepay: () => this.#addCreditMovement('repayment'),
    restEasy: () => this.#addReserveMovement(),
    loanRepay: () => this.#addLoanPayment(),
  };

  constructor(
    private readonly inserts: LedgerInserts,
    private readonly loans: ManualLoanRepayment,
  ) {}

  /** Whether the form holds nothing that isn't in the ledger. */
  get isStored(): boolean {
    return EntryForm.isEmpty || EntryForm.typed === this.#stored;
  }

  /** Whether what is typed next is a new beginning. */
  get isAtRest(): boolean {
    return this.isStored && Date.now() - this.#storedAt > restMs;
  }

  add(): Promise<void> {
    return this.#noteStored(this.#modes[EntryForm.mode]);
  }

  addCashAdvance(): Promise<void> {
    return this.#noteStored(() => this.#addCreditMovement('cash_advance'));
  }

  /** Whether the form holds what has been sent, and nobody has answered yet. */
  get isOnItsWay(): boolean {
    return EntryForm.typed === this.#onItsWay;
  }

  /** Whatever is pressed next is meant for another entry. Nobody waits for an answer before typing that one. */
  beginNext(changed?: Element): void {
    this.#pressedAt = -Infinity;
    if (this.#isSpreadSent) PaymentSpread.reset();
    this.#isSpreadSent = false;
    if (!this.#paidByFund || !['merchantInput', 'sinkingFundSelect'].includes(changed?.id ?? '')) return;
    if (changed!.id === 'merchantInput') {
      // Leaving the field changes nothing: the next payment may be for the same one.
      if (valueOf('merchantInput') === this.#paidByFund) return;
      FundChoice.reset();
    }
    this.#paidByFund = '';
  }

  async #noteStored(add: () => Promise<boolean>): Promise<void> {
    if (this.#isPressedTwice()) return;
    // What the last try was refused for.
    EventBus.emit('Notification:DismissToast');
    const { typed } = EntryForm;
    this.#onItsWay = typed;
    const isAdded = await add().finally(() => {
      if (this.#onItsWay === typed) this.#onItsWay = '';
      this.#isSpreadSent = false;
    });
    if (!isAdded || typed !== EntryForm.typed) return;
    if (PaymentSpread.months > 1) PaymentSpread.reset();
    this.#stored = EntryForm.typed;
    this.#storedAt = Date.now();
  }

  /** A double click or a hasty second Enter was never meant to pay again. */
  #isPressedTwice(): boolean {
    const before = this.#pressedAt;
    this.#pressedAt = performance.now();
    return this.#pressedAt - before < doublePressMs;
  }

  async #addSpending(): Promise<boolean> {
    const fields = readFields('merchantInput', 'category', 'cardType');
    if (!fields) return false;
    const { amount, date, merchantInput: name, category, cardType: card } = fields;
    const { months } = PaymentSpread;
    const sinkingFund = FundChoice.chosen;
    if (sinkingFund && isCreditCard(card)) {
      markInvalid(['cardType', 'sinkingFundSelect']);
      showTransactionWarning('Debit Card Required', 'Sinking funds can only be used with debit cards.');
      return false;
    }
    if (sinkingFund && !FundChoice.covers(sinkingFund, amount)) {
      markInvalid(['inputAmount']);
      showTransactionWarning(
        'Sinking Fund Balance',
        'This transaction is higher than the selected sinking fund balance. Lower the amount or choose another fund.',
      );
      return false;
    }
    const problem = months > 1 ? spreadProblem(toPence(amount), months) : null;
    if (problem) {
      markInvalid(['inputAmount']);
      showTransactionWarning('DPA Duration Required', problem);
      return false;
    }
    const region = valueOf('merchantRegion');
    learnMerchantIcon(name, region, MerchantIconPreview.hashFor(name, region));
    const description = valueOf('transactionDescriptionInput');
    this.#isSpreadSent = months > 1;
    this.#paidByFund = sinkingFund === null ? '' : name;
    return (await this.inserts.addSpending({ amount, name, category, date, card, region, description, sinkingFund, months })).success;
  }

  async #addIncome(): Promise<boolean> {
    const fields = readFields('merchantInput', 'category', 'merchantRegion');
    if (!fields) return false;
    const { amount, date, merchantInput: name, category, merchantRegion: region } = fields;
    learnMerchantIcon(name, region, MerchantIconPreview.hashFor(name, region));
    return (await this.inserts.addIncome({ amount, name, category, date, region })).success;
  }

  async #addCreditMovement(action: CreditAction): Promise<boolean> {
    if (UserState.CARDS.CREDIT.length === 0) {
      showTransactionWarning('Credit Card Required', 'Add a credit card in Settings first.');
      return false;
    }
    const fields = readFields('cardType');
    if (!fields) return false;
    const { amount, date, cardType: card } = fields;
    return (await this.inserts.addCreditMovement({ amount, card, date, action })).success;
  }

  async #addReserveMovement(): Promise<boolean> {
    EntryForm.followMovement();
    const fields = readFields('category', 'cardType');
    if (!fields) return false;
    const { amount, date, category: name, cardType: flow } = fields;
    return (await this.inserts.addReserveMovement({ amount: flow === 'Withdraw' ? -amount : amount, name, date })).success;
  }

  /** Nothing else shows that it is on its way. */
  async #addLoanPayment(): Promise<boolean> {
    let isAdded = false;
    await whileBusy('addToLedger', async () => {
      const { typed } = EntryForm;
      isAdded = await this.loans.add();
      if (!isAdded) return;
      if (typed === EntryForm.typed) EntryForm.empty();
      this.loans.renderBreakdown();
    });
    return isAdded;
  }
}
