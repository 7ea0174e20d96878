import type { LumetoService } from '#core/service/lumetoService';
import { emptyLoans } from '#core/state/emptyLoans';
import { FinancialState } from '#core/state/financialState';
import { readFresh } from '#core/state/fresh';
import type { LoansReply } from '#domain/ledger/replies';
import type { LoanRecord } from '#domain/loans';

/** What came of asking for loans. */
type LoanRead = 'stored' | 'refused' | 'failed' | 'outdated';

/** Null stands for all loans that run. */
export type LoanSelection = number | null;

export function normaliseLoanId(value: unknown): LoanSelection {
  const id = value === null || value === '' || value === 'portfolio' ? NaN : Number(value);
  return Number.isInteger(id) && id > 0 ? id : null;
}

export const findLoan = (id: unknown): LoanRecord | undefined => FinancialState.LOANS.LIST.find((loan) => loan.id === Number(id));

export function fillLoans(reply: Partial<LoansReply>): void {
  const { loans = [], repayments = [], computed = emptyLoans.computed, summary = emptyLoans.metrics.SUMMARY } = reply;
  const { remainingMonths = 0, projectedInterest = 0, LE_ratio = emptyLoans.metrics.LE_RATIO } = reply;
  Object.assign(FinancialState.LOANS, {
    COMPUTED: computed,
    REPAYMENTS: repayments,
    LIST: loans,
    ACTIVE: loans.filter(({ isArchived }) => !isArchived),
    ARCHIVED: loans.filter(({ isArchived }) => isArchived),
    METRICS: { REMAINING: remainingMonths, PROJECTED_INTEREST: projectedInterest, LE_RATIO: LE_ratio, SUMMARY: summary },
  } satisfies Partial<typeof FinancialState.LOANS>);
}

/** Fills the shared store with what the server works out. Of several questions only the last one counts. */
export class LoanStore {
  #request = 0;

  constructor(private readonly service: LumetoService) {}

  async fetch(id: LoanSelection): Promise<LoanRead> {
    const request = ++this.#request;
    const reply = await readFresh(['loans'], () => this.service.getComputedLoans(id)).catch(() => null);
    if (request !== this.#request) return 'outdated';
    if (!reply) return 'failed';
    if (reply.success !== true) return 'refused';
    fillLoans(reply);
    return 'stored';
  }
}
