import { Modal } from '#containers/shared-ui/modal';
import { formatMoney } from '#core/amounts';
import { write } from '#core/elements/write';
import { titleCase } from '#core/markup';
import type { LumetoService } from '#core/service/lumetoService';
import type { LoanRecord } from '#domain/loans';
import { changeLoans, showLoanWarning } from './changeLoans';

const BACKDROP = 'loanDeleteDialogBackdrop';
const FADE_MS = 180;

interface Question {
  title: string;
  message: string;
  /** On the button that agrees. */
  agreement: string;
}

/** Says what goes with a loan or a rate, and deletes exactly that. */
export class LoanDeleteDialog {
  #pending: (() => Promise<unknown>) | null = null;
  readonly #modal = new Modal({
    id: BACKDROP,
    closeButtonId: 'cancelLoanDeletion',
    firstFocusId: 'confirmLoanDeletion',
    fadeMs: FADE_MS,
    onDismiss: () => this.close(),
  });

  constructor(
    private readonly service: LumetoService,
    private readonly onDeleted: () => unknown,
  ) {}

  /** Over the whole window, whatever layer the workspace lies in. */
  setup(): void {
    const backdrop = document.getElementById(BACKDROP);
    if (!backdrop) return;
    document.body.append(backdrop);
  }

  destroy(): void {
    this.close();
    document.getElementById(BACKDROP)?.remove();
  }

  open(loan: LoanRecord): void {
    const { name, repaymentCount, repaidAmount } = loan;
    const message =
      `This permanently removes ${repaymentCount} ${repaymentCount === 1 ? 'payment' : 'payments'}. ` +
      `${formatMoney(repaidAmount)} from those payments will return to your main pot.`;
    this.ask({ title: `Delete ${titleCase(name)}?`, message, agreement: 'Delete Loan' }, () => this.#delete(loan));
  }

  ask({ title, message, agreement }: Question, agreed: () => Promise<unknown>): void {
    this.#pending = agreed;
    write('loanDeleteDialogTitle', title);
    write('loanDeleteDialogMessage', message);
    write('confirmLoanDeletion', agreement);
    this.#modal.open();
  }

  close(): void {
    this.#pending = null;
    this.#modal.close();
  }

  async confirm(): Promise<void> {
    const agreed = this.#pending;
    if (!agreed) return;
    this.close();
    await agreed();
  }

  async #delete({ id: loanId, repaidAmount }: LoanRecord): Promise<void> {
    const reply = await changeLoans(
      () => this.service.delete({ loanId, repaidAmount }, 'loan'),
      ['bankSync', 'loans', 'transactions'],
      'loan_delete',
    );
    if (reply.success) await this.onDeleted();
    else if (reply.isLost) showLoanWarning('Deletion Not Confirmed', reply.message!);
    else showLoanWarning('Loan Not Deleted', reply.message || 'The loan and its payment history could not be deleted.');
  }
}
