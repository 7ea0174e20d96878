import type { ServerContext } from '#server/core/context';
import type { Routes } from '#server/core/routes';
import { deleteCreditMovement, deleteLoanPayment, deleteReserveMovement, deleteTransaction } from './deletion';

export function deletionRoutes(routes: Routes, context: ServerContext): void {
  routes.write('POST /delete/spending', ({ user, body }, raise) => deleteTransaction(context, user.id, 'Spending', body, raise));
  routes.write('POST /delete/income', ({ user, body }, raise) => deleteTransaction(context, user.id, 'Income', body, raise));
  routes.write('POST /delete/credit', ({ user, body }, raise) => deleteCreditMovement(context, user.id, body, raise));
  routes.write('POST /delete/restEasy', ({ user, body }, raise) => deleteReserveMovement(context, user.id, body, raise));
  routes.write('POST /delete/loan/repayments', ({ user, body }, raise) => deleteLoanPayment(context, user.id, body, raise));
}
