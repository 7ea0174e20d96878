import { loanLabel, readPayableLoans } from '#containers/input-ledger/payableLoans';
import { formatMoney } from '#core/amounts';
import { UiElement } from '#core/elements/element';
import { MoneyField } from '#core/elements/moneyField';
import { showTransactionWarning } from '#core/ledger/transactionWarning';
import { html } from '#core/markup';
import type { LumetoService } from '#core/service/lumetoService';
import type { RowUpdates } from '#domain/api/ledgerChanges';
import type { LedgerEntry } from '#domain/ledger/entry';
import type { LoanRecord } from '#domain/loans';
import { fromPence, toPence } from '#domain/money';
import { isLinkedToBank } from '../rows/loanPaymentRowTemplates';
import type { RowForm } from './rowForm';

const parts = ['amount', 'overpaymentAmount'] as const;

/** The part of a payment's editor that other rows don't have: its loans, and the total that follows from its parts. */
export class LoanPaymentEdit {
  constructor(
    private readonly form: RowForm,
    public entry: LedgerEntry,
  ) {}

  get #isFromBank(): boolean {
    return isLinkedToBank(this.entry);
  }

  prepare(service: LumetoService): void {
    const total = document.createElement('p');
    total.className = 'rowEditorTotal';
    this.form.control('overpaymentAmount')!.closest('.field')!.append(total);
    const show = (): void => {
      const { regular, overpayment, amount } = this.#readParts();
      const isReadable = parts.every((name) => !MoneyField.read(this.form.control(name)).problem);
      const isWhole = isReadable && amount > 0 && regular >= 0 && overpayment >= 0;
      const [label, value] = this.#isFromBank ? ['Repayment', regular] : ['Total paid', amount];
      new UiElement(total).html(html`<span class="field-label">${label}</span><output>${isWhole ? formatMoney(value) : '—'}</output>`);
    };
    for (const name of parts) for (const type of ['input', 'change']) this.form.control(name)?.addEventListener(type, show);
    show();
    this.#offer([]);
    readPayableLoans(service).then(
      (loans) => loans && this.#offer(loans, true),
      (failure) => console.warn('Unable to load loans for transaction editing.', failure),
    );
  }

  /** What is sent, or null when it makes no payment, which the person has been told. */
  read(): (RowUpdates & { total: number }) | null {
    const changes = this.form.changes();
    if (!changes) return null;
    const { regular, overpayment, amount } = this.#readParts();
    const loanId = Number(this.form.value('loanId'));
    if (!(loanId > 0) || regular < 0 || amount <= 0) {
      if (loanId > 0) this.form.mark('overpaymentAmount', 'amount');
      else this.form.mark('loanId');
      const rule = this.#isFromBank
        ? 'Choose a loan and keep the overpayment between zero and the fixed bank transaction total.'
        : 'Choose a loan and enter a regular repayment, an overpayment, or both.';
      showTransactionWarning('Loan Payment Invalid', rule);
      return null;
    }
    const isMoved = 'amount' in changes || 'overpaymentAmount' in changes;
    return {
      ...('loanId' in changes && { loanId }),
      ...('date' in changes && { date: String(changes.date) }),
      ...(isMoved && { overpaymentAmount: overpayment }),
      ...(isMoved && !this.#isFromBank && { amount }),
      total: amount,
    };
  }

  #readParts(): { regular: number; overpayment: number; amount: number } {
    const overpayment = Number(this.form.value('overpaymentAmount'));
    if (this.#isFromBank) {
      const { amount } = this.entry;
      return { amount, overpayment, regular: fromPence(toPence(amount) - toPence(overpayment)) };
    }
    const regular = Number(this.form.value('amount'));
    return { regular, overpayment, amount: fromPence(toPence(regular) + toPence(overpayment)) };
  }

  /** The payment's own loan comes first where it takes no others any more. */
  #offer(loans: readonly LoanRecord[], isRead = false): void {
    const select = this.form.control('loanId')!;
    const chosen = select.value;
    const { loanId = 0, name } = this.entry;
    const own = { id: loanId, name, startDate: '', isArchived: isRead };
    const offered = loans.some(({ id }) => id === loanId) || !loanId ? loans : [own, ...loans];
    select.replaceChildren();
    new UiElement(select)
      .addOptions(offered.map((loan) => ({ text: loanLabel(loan), value: loan.id })))
      .value(chosen || loanId || (offered.length === 1 ? offered[0].id : ''));
  }
}
