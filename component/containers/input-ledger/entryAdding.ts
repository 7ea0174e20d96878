import { UiElement } from '#core/elements/element';
import { markInvalid } from '#core/elements/invalidFields';
import { whileBusy } from '#core/elements/whileBusy';
import { learnMerchantIcon } from '#core/ledger/merchantIconMap';
import { showTransactionWarning } from '#core/ledger/transactionWarning';
import { spreadProblem } from '#domain/instalments';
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

/** What the form's buttons do: read it, say what is missing, and add the entry. The form keeps its values. */
export class EntryAdding {
  readonly #modes: Record<ManualEntryMode, () => Promise<unknown>> = {
    spending: () => this.#addSpending(),
    income: () => this.#addIncome(),
    creditRepay: () => this.addCreditMovement('repayment'),
    restEasy: () => this.#addReserveMovement(),
    loanRepay: () => this.#addLoanPayment(),
  };

  constructor(
    private readonly inserts: LedgerInserts,
    private readonly loans: ManualLoanRepayment,
  ) {}

  async add(): Promise<void> {
    await this.#modes[EntryForm.mode]();
  }

  async #addSpending(): Promise<void> {
    const fields = readFields('merchantInput', 'category', 'cardType');
    if (!fields) return;
    const { amount, date, merchantInput: name, category, cardType: card } = fields;
    const { months } = PaymentSpread;
    const sinkingFund = FundChoice.chosen;
    if (sinkingFund && isCreditCard(card)) {
      markInvalid(['cardType', 'sinkingFundSelect']);
      return showTransactionWarning('Debit Card Required', 'Sinking funds can only be used with debit cards.');
    }
    if (sinkingFund && !FundChoice.covers(sinkingFund, amount)) {
      markInvalid(['inputAmount']);
      return showTransactionWarning(
        'Sinking Fund Balance',
        'This transaction is higher than the selected sinking fund balance. Lower the amount or choose another fund.',
      );
    }
    const problem = months > 1 ? spreadProblem(toPence(amount), months) : null;
    if (problem) {
      markInvalid(['inputAmount']);
      return showTransactionWarning('DPA Duration Required', problem);
    }
    const region = valueOf('merchantRegion');
    learnMerchantIcon(name, region, MerchantIconPreview.hashFor(name, region));
    const description = valueOf('transactionDescriptionInput');
    const { typed } = EntryForm;
    const reply = await this.inserts.addSpending({ amount, name, category, date, card, region, description, sinkingFund, months });
    if (reply.success && months > 1 && typed === EntryForm.typed) PaymentSpread.reset();
  }

  async #addIncome(): Promise<void> {
    const fields = readFields('merchantInput', 'category', 'merchantRegion');
    if (!fields) return;
    const { amount, date, merchantInput: name, category, merchantRegion: region } = fields;
    learnMerchantIcon(name, region, MerchantIconPreview.hashFor(name, region));
    await this.inserts.addIncome({ amount, name, category, date, region });
  }

  async addCreditMovement(action: CreditAction): Promise<void> {
    const fields = readFields('cardType');
    if (fields) await this.inserts.addCreditMovement({ amount: fields.amount, card: fields.cardType, date: fields.date, action });
  }

  async #addReserveMovement(): Promise<void> {
    EntryForm.followMovement();
    const fields = readFields('category', 'cardType');
    if (!fields) return;
    const { amount, date, category: name, cardType: flow } = fields;
    await this.inserts.addReserveMovement({ amount: flow === 'Withdraw' ? -amount : amount, name, date });
  }

  /** Nothing else shows that it is on its way. */
  #addLoanPayment(): Promise<void> {
    return whileBusy('addToLedger', async () => {
      const { typed } = EntryForm;
      if (!(await this.loans.add())) return;
      if (typed === EntryForm.typed) EntryForm.empty();
      this.loans.renderBreakdown();
    });
  }
}
