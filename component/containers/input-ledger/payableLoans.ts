import type { LumetoService } from '#core/service/lumetoService';
import { readFresh } from '#core/state/fresh';
import type { LoanRecord } from '#domain/loans';

/** The loans that can still be paid; null when the server doesn't say. */
export async function readPayableLoans(service: LumetoService): Promise<LoanRecord[] | null> {
  const reply = await readFresh(['loans'], () => service.getComputedLoans(null));
  if (!reply?.success || !Array.isArray(reply.loans)) return null;
  return reply.loans.filter(({ isArchived, status }) => !isArchived && ['active', 'overdue'].includes(status.toLowerCase()));
}

/** Tells loans of one name apart. */
export function loanLabel({ id, name, startDate, isArchived }: Pick<LoanRecord, 'id' | 'name' | 'startDate' | 'isArchived'>): string {
  return [name.trim() || 'Loan', /\d{4}/.exec(startDate)?.[0], `#${id}`, isArchived && 'Archived'].filter(Boolean).join(' · ');
}
