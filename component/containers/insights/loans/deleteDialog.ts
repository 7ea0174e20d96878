import { Modal } from '#containers/shared-ui/modal';
import { formatMoney } from '#core/amounts';
import { write } from '#core/elements/write';
import { titleCase } from '#core/markup';
import type { LumetoService } from '#core/service/lumetoService';
import type { LoanRecord } from '#domain/loans';
import { changeLoans, showLoanWarning } from './changeLoans';

const BACKDROP = 'loanDeleteDialogBackdrop';
const FADE_MS = 180;

/** Says what goes with a loan, and deletes exactly that. */
export class LoanDeleteDialog {
  #pending: LoanRecord | null = null;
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
    this.#pending = loan;
    write('loanDeleteDialogTitle', `Delete ${titleCase(name)}?`);
    write(
      'loanDeleteDialogMessage',
      `This permanently removes ${repaymentCount} ${repaymentCount === 1 ? 'payment' : 'payments'}. ` +
        `${formatMoney(repaidAmount)} from those payments will return to your main pot.`,
    );
    this.#modal.open();
  }

  close(): void {
    this.#pending = null;
    this.#modal.close();
  }

  async confirm(): Promise<void> {
    const loan = this.#pending;
    if (!loan) return;
    this.close();
    const { id: loanId, repaidAmount } = loan;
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
