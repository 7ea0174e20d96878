import type { ServerContext } from '#server/core/context';
import type { Routes } from '#server/core/routes';
import { editEntry } from './edit';
import { insertCreditMovement, insertIncome, insertLoanPayment, insertReserveMovement, insertSpending } from './insertion';

export function insertionRoutes(routes: Routes, context: ServerContext): void {
  routes.write('POST /insert/spending', ({ user, body }, raise) => insertSpending(context, user.id, body, raise));
  routes.write('POST /insert/income', ({ user, body }, raise) => insertIncome(context, user.id, body, raise));
  routes.write('POST /insert/credit', ({ user, body }, raise) => insertCreditMovement(context, user.id, body, raise));
  routes.write('POST /insert/restEasy', ({ user, body }, raise) => insertReserveMovement(context, user.id, body, raise));
  routes.write('POST /insert/loan/repayments', ({ user, body }, raise) => insertLoanPayment(context, user.id, body, raise));
  routes.write('POST /insert/edit', ({ user, body }, raise) => editEntry(context, user.id, body, raise));
}
