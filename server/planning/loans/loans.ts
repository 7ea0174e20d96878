import { dayOf, formatDay } from '#domain/dates';
import type { LoanRepayment } from '#domain/ledger/replies';
import { fromPence } from '#domain/money';
import type { Field } from '#server/core/context';
import { Refusal } from '#server/core/refusal';
import { loanState } from './state';
import { readLoanPayments, readLoans, type LoanPayment } from './storedLoans';
import { loanMigrations } from './tables';

export const loans: Field = {
  name: 'loans',
  migrations: loanMigrations,
  routes(routes, { store, now }) {
    routes.query('POST /loans/engine', ({ user, body }) => {
      const [all, payments] = [readLoans(store, user.id), readLoanPayments(store, user.id)];
      if (body.loanId && !all.some((loan) => loan.id === Number(body.loanId))) throw new Refusal('This loan no longer exists.');
      return {
        loans: all.map((loan) => loanState(loan, payments.get(loan.id) ?? [], dayOf(now()))),
        repayments: [...payments.values()].flat().map(describePayment),
      };
    });
  },
};

function describePayment({ id, loanId, day, pence, overpaidPence, paymentRail }: LoanPayment): LoanRepayment {
  return {
    id,
    loanId,
    date: formatDay(day),
    amount: fromPence(pence),
    overpaymentAmount: fromPence(overpaidPence),
    scheduledAmount: fromPence(pence - overpaidPence),
    paymentRail,
  };
}
