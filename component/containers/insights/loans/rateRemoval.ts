import { titleCase } from '#core/markup';
import type { LumetoService } from '#core/service/lumetoService';
import type { InterestPeriod, LoanRecord } from '#domain/loans';
import { changeLoans, showLoanWarning } from './changeLoans';
import type { LoanDeleteDialog } from './deleteDialog';
import { findLoan } from './loanStore';
import { percentage } from './templates/rateTemplates';

const REFUSED = 'This refinance phase could not be removed. Delete newer refinance phases first and try again.';

/** Takes single rates out of what was agreed on. */
export class RateRemoval {
  constructor(
    private readonly service: LumetoService,
    private readonly dialog: Pick<LoanDeleteDialog, 'ask'>,
    private readonly onRemoved: (loanId: number) => Promise<void>,
  ) {}

  /** No form can put a stage back, and what is owed changes with it. */
  deleteLoanPeriod({ loan_id: id, period_index: index }: DOMStringMap): void {
    const loan = findLoan(id);
    const periodIndex = Number(index);
    const period = loan?.periods[periodIndex];
    if (!loan || !period) return;
    const title = `Remove ${percentage(period.rate)} from ${titleCase(loan.name)}?`;
    const message = 'What you owe is worked out anew without this rate. It can’t be added again.';
    this.dialog.ask({ title, message, agreement: 'Remove Rate' }, () => this.#deletePeriod(loan, periodIndex, period));
  }

  async #deletePeriod(loan: LoanRecord, periodIndex: number, period: InterestPeriod): Promise<void> {
    const reply = await changeLoans(() => this.service.insert({ id: loan.id, periodIndex, period }, 'loan/refinance'));
    if (reply.success) return this.onRemoved(loan.id);
    showLoanWarning('Interest Period Not Removed', reply.message || 'The interest period could not be removed. Please try again.');
  }

  async deleteLoanRefinance({ loan_id: id, phase_id: phase }: DOMStringMap): Promise<void> {
    const loan = findLoan(id);
    const phaseId = Number(phase);
    if (!loan || loan.phases.at(-1)?.id !== phaseId) return;
    const reply = await changeLoans(() => this.service.delete({ id: loan.id, phaseId }, 'loan/refinance'));
    if (reply.success) return this.onRemoved(loan.id);
    showLoanWarning('Refinance Not Removed', reply.isLost ? reply.message! : REFUSED);
  }
}
