import type { LumetoService } from '#core/service/lumetoService';
import { FinancialState } from '#core/state/financialState';
import { readFresh } from '#core/state/fresh';
import { sameRows } from './sameRows';

type Loan = (typeof FinancialState.LOANS.LIST)[number];

const finishedStates = new Set(['archived', 'complete', 'completed', 'finished']);

/** Tells the ledger which payments belong to loans that can still be changed. */
export class LoanLedger {
  constructor(private readonly lumetoService: LumetoService) {}

  /** What can't be read leaves the loans as they were. */
  async refresh(): Promise<void> {
    try {
      const reply = await readFresh(['loans'], () => this.lumetoService.getComputedLoans());
      const loans = reply?.success ? (reply as { loans?: unknown }).loans : null;
      if (!Array.isArray(loans) || sameRows(loans, FinancialState.LOANS.LIST)) return;
      FinancialState.LOANS.LIST = loans as Loan[];
      FinancialState.LOANS.ACTIVE = FinancialState.LOANS.LIST.filter((loan) => !this.isLoanFinished(loan));
      FinancialState.LOANS.ARCHIVED = FinancialState.LOANS.LIST.filter((loan) => this.isLoanFinished(loan));
    } catch (failure) {
      console.warn('Unable to refresh loan ledger state.', failure);
    }
  }

  getLoan(id: unknown): Loan | undefined {
    return FinancialState.LOANS.LIST.find((loan) => Number(loan.id) === Number(id));
  }

  isLoanFinished({ isArchived, status, completedDate, currentOutstandingBalance: balance }: Loan): boolean {
    if (isArchived === true || finishedStates.has(String(status ?? '').toLowerCase())) return true;
    return Boolean(completedDate) && typeof balance === 'number' && balance < 0.01;
  }

  getLifecycle(loanId: unknown, isEntryArchived?: boolean): { isArchived: boolean; isUnavailable: boolean } {
    const loan = this.getLoan(loanId);
    return loan
      ? { isArchived: this.isLoanFinished(loan), isUnavailable: false }
      : { isArchived: isEntryArchived === true, isUnavailable: true };
  }
}
