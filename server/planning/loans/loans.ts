import { dayOf, formatDay } from '#domain/dates';
import type { LoanRepayment } from '#domain/ledger/replies';
import { fromPence } from '#domain/money';
import type { Field } from '#server/core/context';
import { Refusal } from '#server/core/refusal';
import { changeAgreement, deleteLoan, removeRefinance } from './changes';
import { isRunning, knowLoan, loanFigures } from './figures';
import { createLoan } from './newLoan';
import { readLoanPayments, readLoans, type LoanPayment } from './storedLoans';
import { loanMigrations } from './tables';

export const loans: Field = {
  name: 'loans',
  migrations: loanMigrations,
  routes(routes, context) {
    const { store, now } = context;
    routes.query('POST /loans/engine', ({ user, body }) => {
      const payments = readLoanPayments(store, user.id);
      const today = dayOf(now());
      const all = readLoans(store, user.id).map((loan) => knowLoan(loan, payments.get(loan.id) ?? [], today));
      const one = body.loanId ? all.find(({ loan }) => loan.id === Number(body.loanId)) : undefined;
      if (body.loanId && !one) throw new Refusal('This loan no longer exists.');
      return {
        loans: all.map(({ state }) => state),
        repayments: [...payments.values()].flat().map(describePayment),
        ...loanFigures(one ? [one] : all.filter(isRunning), today),
      };
    });

    routes.write('POST /insert/loan/new', ({ user, body }, raise) => {
      // What waits in the review may be its payment.
      raise('loans', 'bankSync');
      return { loan: { id: createLoan(context, user.id, body) } };
    });

    routes.write('POST /insert/loan/refinance', ({ user, body }, raise) => {
      raise('loans');
      changeAgreement(context, user.id, body);
    });

    routes.write('POST /delete/loan/refinance', ({ user, body }, raise) => {
      raise('loans');
      removeRefinance(context, user.id, body);
    });

    routes.write('POST /delete/loan', ({ user, body }, raise) => deleteLoan(context, user.id, body, raise));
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
