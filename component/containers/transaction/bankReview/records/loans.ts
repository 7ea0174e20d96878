import type { LumetoService } from '#core/service/lumetoService';
import { readFresh } from '#core/state/fresh';
import type { BankReviewRow, LoanRepaymentProposal } from '#domain/bankRecords';
import type { LoanRepayment } from '#domain/ledger/replies';
import type { LoanRecord } from '#domain/loans';

/** The loans that a bank record may repay, and what is known of its repayment. */
export class ReviewLoans {
  #all: readonly LoanRecord[] = [];
  #repayments = new Map<number, LoanRepayment>();

  constructor(private readonly lumetoService: LumetoService) {}

  /** Without an answer the loans stay as they are known. */
  async read(): Promise<void> {
    try {
      const reply = await readFresh(['loans'], () => this.lumetoService.getComputedLoans(null));
      if (!reply?.success || !Array.isArray(reply.loans)) return;
      this.#all = reply.loans;
      this.#repayments = new Map((reply.repayments ?? []).map((repayment) => [repayment.id, repayment]));
    } catch (failure) {
      console.warn('Unable to load loans for Bank Activity review.', failure);
    }
  }

  /** Those that can still be paid, and the one that the record has repaid already. */
  offered(row: BankReviewRow): readonly LoanRecord[] {
    const recorded = this.#recorded(row)?.loanId;
    return this.#all.filter(
      ({ id, isArchived, status }) => id === recorded || (!isArchived && ['active', 'overdue'].includes(status.toLowerCase())),
    );
  }

  /** What the ledger says of the payment comes before what the server proposes. */
  proposal(row: BankReviewRow): Partial<LoanRepaymentProposal> {
    const proposed = row.lumetoBankTransaction.classification.loanRepayment;
    const recorded = this.#recorded(row);
    if (!recorded) return proposed ?? {};
    const { loanId, overpaymentAmount } = recorded;
    return {
      ...(proposed?.loanId === loanId && proposed),
      loanId,
      overpaymentAmount,
      paymentRail: proposed?.paymentRail || recorded.paymentRail,
    };
  }

  #recorded({ lumetoBankTransaction: { ledgerLink } }: BankReviewRow): LoanRepayment | undefined {
    return ledgerLink?.type === 'LoanRepay' ? this.#repayments.get(ledgerLink.id) : undefined;
  }
}
