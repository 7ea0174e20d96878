import { UiElement } from '#core/elements/element';
import { markInvalid } from '#core/elements/invalidFields';
import { MoneyField } from '#core/elements/moneyField';
import { write } from '#core/elements/write';
import { showTransactionWarning } from '#core/ledger/transactionWarning';
import { formatMoney } from '#core/amounts';
import type { LumetoService } from '#core/service/lumetoService';
import type { LoanRecord } from '#domain/loans';
import { fromPence, toPence } from '#domain/money';
import type { LedgerInserts, LoanPayment } from './entries/ledgerInserts';
import type { Sent } from './entries/newEntries';
import { prompt } from './entryModes';
import { loanLabel, readPayableLoans } from './payableLoans';
import { SpentDateInput } from './spentDateInput';

const [regularId, overpaymentId, selectId] = ['inputAmount', 'manualLoanOverpayment', 'manualLoanSelect'];

/** A payment of a loan: its regular part, an overpayment or both. */
export class ManualLoanRepayment {
  /** Those that can still be paid. */
  #loans: LoanRecord[] = [];

  constructor(
    private readonly lumetoService: LumetoService,
    private readonly inserts: LedgerInserts,
  ) {}

  initialise(): void {
    UiElement.getId(overpaymentId).setInputBehaviour('num');
    for (const id of [regularId, overpaymentId]) UiElement.onEvent(id, 'input', 'loanTotal', () => this.renderBreakdown());
  }

  /** The loans as they are known, and then as they are. The one that is wanted may only come with these. */
  async offerLoans(payment: { wanted?: number; isBegun: boolean }): Promise<void> {
    this.#populate(payment);
    try {
      const loans = await readPayableLoans(this.lumetoService);
      if (!loans) return;
      this.#loans = loans;
      this.#populate(payment);
    } catch (failure) {
      console.warn('Unable to load loans for Manual Entry.', failure);
    }
  }

  renderBreakdown(): void {
    const { total, overpayment } = this.#readAmounts();
    const line = document.getElementById('loanBreakdownField');
    if (line) line.hidden = !total || !overpayment || document.getElementById('loanField')?.hidden !== false;
    write('manualLoanTotalAmount', total ? formatMoney(total) : '—');
  }

  /** Null while something is missing. */
  add(): Promise<Sent> | null {
    const payment = this.#validate();
    return payment && this.inserts.addLoanPayment(payment);
  }

  #populate({ wanted, isBegun }: { wanted?: number; isBegun: boolean }): void {
    const select = document.getElementById(selectId);
    if (!select) return;
    const chosen = [wanted, Number(UiElement.getValue(selectId))].find((each) => this.#loans.some(({ id }) => id === each));
    // What was begun for a loan that is gone is not for another one. Before the first ones have come, it is for any.
    const isForOne = select.children.length > 1 && (isBegun || [regularId, overpaymentId].some((id) => UiElement.getValue(id)));
    const only = this.#loans.length === 1 && !wanted && !isForOne ? this.#loans[0].id : '';
    select.replaceChildren();
    new UiElement(select)
      .addOptions([prompt('Select Loan'), ...this.#loans.map((loan) => ({ text: loanLabel(loan), value: loan.id }))])
      .value(chosen ?? only);
  }

  /** A missing part is 0; with one that can't be read there is no total. */
  #readAmounts(): { overpayment: number; total: number } {
    const parts = [regularId, overpaymentId].map((id) => MoneyField.read(id));
    const [regular, overpayment] = parts.map(({ amount }) => amount ?? 0);
    const isReadable = parts.every(({ problem }) => !problem);
    return { overpayment, total: isReadable ? fromPence(toPence(regular) + toPence(overpayment)) : 0 };
  }

  #validate(): LoanPayment | null {
    for (const id of [regularId, overpaymentId]) {
      const { problem } = MoneyField.read(id);
      if (problem) {
        MoneyField.refuse(id, problem);
        return null;
      }
    }
    const { overpayment, total } = this.#readAmounts();
    const loan = this.#loans.find(({ id }) => id === Number(UiElement.getValue(selectId)));
    const date = SpentDateInput.getValue();
    const missing = [...(total > 0 ? [] : [regularId, overpaymentId]), ...(date ? [] : [SpentDateInput.id]), ...(loan ? [] : [selectId])];
    if (markInvalid(missing) || !loan) {
      const choose = 'Choose an active loan and enter a regular repayment, an overpayment, or both.';
      showTransactionWarning('Loan Payment Invalid', this.#loans.length > 0 ? choose : 'Add the loan first, under Loans.');
      return null;
    }
    return { loanId: loan.id, name: loan.name.trim() || 'Loan', amount: total, overpaymentAmount: overpayment, date };
  }
}
