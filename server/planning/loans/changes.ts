import { dayOf, formatDay } from '#domain/dates';
import { moneyText, sumOf, toPence } from '#domain/money';
import { recordActivity } from '#server/activity/activityLog';
import { readCurrencySign } from '#server/config/config';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import { recordOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { removeEntries } from '#server/ledger/removal';
import type { Loan } from './agreement';
import { beginningOf } from './beginning';
import { refinancedPhase, withoutStage } from './refinance';
import { loanSchedule, surplusOf, type LoanPaymentRecord } from './schedule';
import { loanState } from './state';
import { addPhase, deletePhase, readLoanPayments, readLoans, storePeriods } from './storedLoans';

type Request = Record<string, unknown>;

/** Adds a refinance, or takes a stage out of the original agreement: both are sent to the same place. */
export function changeAgreement(context: ServerContext, userId: number, request: Request): void {
  const { loan, payments } = findLoan(context, userId, request.id);
  if (loanState(loan, payments, today(context)).isArchived) throw new Refusal(`${loan.name} is paid off.`);
  if (request.periodIndex === undefined) refinance(context, userId, { loan, payments }, request);
  else removeStage(context, userId, { loan, payments }, request);
  refuseSurplus(context, userId, { loan, payments });
}

interface Found {
  loan: Loan;
  payments: readonly LoanPaymentRecord[];
}

function refinance(context: ServerContext, userId: number, { loan, payments }: Found, request: Request): void {
  const newest = loan.phases.length > 1 ? loan.phases[loan.phases.length - 1].id : null;
  if (request.seenPhaseId !== undefined && request.seenPhaseId !== newest)
    throw new Refusal(`The terms of ${loan.name} have changed meanwhile. Look at them, then refinance it.`, { code: 'LOAN_TERMS_CHANGED' });
  const phase = refinancedPhase(beginningOf(loan, payments).loan, loanSchedule(loan, payments, today(context)), request);
  addPhase(context.store, loan.id, phase);
  note(
    context,
    userId,
    loan,
    `Refinanced loan: ${loan.name}`,
    'refinanced',
    `${percent(phase.periods[0].rate)} from ${formatDay(phase.startDay)}`,
  );
}

function removeStage(context: ServerContext, userId: number, { loan }: Found, request: Request): void {
  const { id, periods } = loan.phases[0];
  const index = Number(request.periodIndex);
  const stage = periods[index];
  const seen = recordOf(request.period);
  if (!stage || ('rate' in seen && (seen.rate !== stage.rate || (seen.length ?? undefined) !== stage.length)))
    throw new Refusal('The rates of this loan have changed meanwhile. Look at them again.');
  if (periods.length === 1) throw new Refusal('A loan needs at least one interest rate.');
  storePeriods(context.store, id, withoutStage(periods, index));
  note(context, userId, loan, `Removed interest period: ${loan.name}`, 'updated', percent(stage.rate));
}

/** Only the newest one: those before it were agreed on what it replaced. */
export function removeRefinance(context: ServerContext, userId: number, request: Request): void {
  const found = findLoan(context, userId, request.id);
  const newest = found.loan.phases[found.loan.phases.length - 1];
  if (found.loan.phases.length === 1 || newest.id !== Number(request.phaseId))
    throw new Refusal('Only the newest refinance can be removed.');
  if (loanState(found.loan, found.payments, today(context)).isArchived) throw new Refusal(`${found.loan.name} is paid off.`);
  deletePhase(context.store, newest.id);
  refuseSurplus(context, userId, found);
  note(context, userId, found.loan, `Removed refinance: ${found.loan.name}`, 'updated', formatDay(newest.startDay));
}

/** The loan goes with its payments, whose money is the user's again. */
export function deleteLoan(context: ServerContext, userId: number, request: Request, raise: Raise): void {
  const { store } = context;
  const { loan } = findLoan(context, userId, request.loanId);
  const payments = readLoanPayments(store, userId).get(loan.id) ?? [];
  const repaid = sumOf(payments.map(({ pence }) => pence));
  const seen = request.repaidAmount === undefined ? repaid : toPence(Number(request.repaidAmount));
  if (seen !== repaid) throw new Refusal(`The payments of ${loan.name} have changed meanwhile. Look at what would go, then delete it.`);
  removeEntries(
    store,
    payments.map(({ id }) => id),
    raise,
  );
  store.prepare('DELETE FROM loans WHERE id = ?').run(loan.id);
  raise('loans', 'transactions', 'bankSync');
  const summary = `${payments.length} ${payments.length === 1 ? 'payment' : 'payments'} returned`;
  recordActivity(context, userId, {
    title: `Deleted loan: ${loan.name}`,
    summary,
    amount: repaid,
    entityType: 'loan',
    operation: 'deleted',
  });
}

function findLoan({ store }: ServerContext, userId: number, id: unknown): Found {
  const loan = readLoans(store, userId).find((each) => each.id === Number(id));
  if (!loan) throw new Refusal('This loan no longer exists.');
  return { loan, payments: readLoanPayments(store, userId).get(loan.id) ?? [] };
}

/** Lower interest may make what was paid more than the loan: that money would be gone. */
function refuseSurplus(context: ServerContext, userId: number, { loan, payments }: Found): void {
  const changed = findLoan(context, userId, loan.id).loan;
  const surplus = (each: Loan) => surplusOf(loanSchedule(each, payments, today(context)));
  const lost = surplus(changed) - surplus(loan);
  if (lost <= 0) return;
  const excess = moneyText(lost, readCurrencySign(context.store, userId));
  throw new Refusal(`With these terms ${excess} more was paid than the loan needs.`);
}

function note(
  context: ServerContext,
  userId: number,
  loan: Loan,
  title: string,
  operation: 'refinanced' | 'updated',
  summary: string,
): void {
  recordActivity(context, userId, { title, summary, amount: loan.pence, entityType: 'loan', operation });
}

const today = ({ now }: ServerContext) => dayOf(now());
const percent = (rate: number): string => `${Number((rate * 100).toFixed(3))} %`;
