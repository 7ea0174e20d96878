import type { Day } from '#domain/dates';
import type { Pence } from '#domain/money';
import type { Store } from '#server/core/database';
import type { InterestPeriod } from '#domain/loans';
import type { Loan, LoanPhase } from './agreement';
import type { LoanPaymentRecord } from './schedule';

/** All of the user's loans, oldest first. */
export function readLoans(store: Store, userId: number): Loan[] {
  const loans = store
    .prepare(
      `SELECT id, name, pence, deposit_pence AS depositPence, overpayment_mode AS overpaymentMode, recorded_from AS recordedFrom,
              entered_day AS enteredDay
       FROM loans WHERE user_id = ? ORDER BY id`,
    )
    .all(userId) as Omit<Loan, 'phases'>[];
  const phases = store.prepare(
    `SELECT id, start_day AS startDay, months, periods, payment_pence AS paymentPence, overpayment_mode AS overpaymentMode
     FROM loan_phases WHERE loan_id = ? ORDER BY start_day, id`,
  );
  return loans.map((loan) => ({
    ...loan,
    phases: (phases.all(loan.id) as (Omit<LoanPhase, 'periods'> & { periods: string })[]).map((phase) => ({
      ...phase,
      periods: JSON.parse(phase.periods) as InterestPeriod[],
    })),
  }));
}

interface NewLoan extends Pick<LoanPhase, 'startDay' | 'months' | 'periods'> {
  name: string;
  pence: Pence;
  depositPence?: Pence;
  overpaymentMode?: Loan['overpaymentMode'];
  enteredDay?: Day | null;
}

/** Answers the loan's id. */
export function addLoan(store: Store, userId: number, loan: NewLoan): number {
  const { lastInsertRowid } = store
    .prepare('INSERT INTO loans (user_id, name, pence, deposit_pence, overpayment_mode, entered_day) VALUES (?, ?, ?, ?, ?, ?)')
    .run(userId, loan.name, loan.pence, loan.depositPence ?? 0, loan.overpaymentMode ?? 'REDUCE_TERM', loan.enteredDay ?? null);
  addPhase(store, Number(lastInsertRowid), loan);
  return Number(lastInsertRowid);
}

export function storeRecordedFrom(store: Store, loanId: number, month: number | null): void {
  store.prepare('UPDATE loans SET recorded_from = ? WHERE id = ?').run(month, loanId);
}

export function addPhase(store: Store, loanId: number, phase: Omit<LoanPhase, 'id'>): void {
  store
    .prepare(`INSERT INTO loan_phases (loan_id, start_day, months, periods, payment_pence, overpayment_mode) VALUES (?, ?, ?, ?, ?, ?)`)
    .run(loanId, phase.startDay, phase.months, JSON.stringify(phase.periods), phase.paymentPence ?? null, phase.overpaymentMode ?? null);
}

export function storePeriods(store: Store, phaseId: number, periods: readonly InterestPeriod[]): void {
  store.prepare('UPDATE loan_phases SET periods = ? WHERE id = ?').run(JSON.stringify(periods), phaseId);
}

export function deletePhase(store: Store, phaseId: number): void {
  store.prepare('DELETE FROM loan_phases WHERE id = ?').run(phaseId);
}

export interface LoanPayment extends LoanPaymentRecord {
  id: number;
  loanId: number;
  overpaidPence: Pence;
  paymentRail: string;
}

/** The payments by loan. They are rows of the ledger and nowhere else. */
export function readLoanPayments(store: Store, userId: number): Map<number, LoanPayment[]> {
  const rows = store
    .prepare(
      `SELECT id, loan_id AS loanId, day, pence, overpaid_pence AS overpaidPence, payment_rail AS paymentRail
       FROM ledger_entries WHERE user_id = ? AND loan_id IS NOT NULL ORDER BY day, id`,
    )
    .all(userId) as LoanPayment[];
  const payments = new Map<number, LoanPayment[]>();
  for (const row of rows) {
    const known = payments.get(row.loanId);
    if (known) known.push(row);
    else payments.set(row.loanId, [row]);
  }
  return payments;
}
