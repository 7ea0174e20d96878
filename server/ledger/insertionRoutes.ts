import { askAboutLateEntry } from '#server/bankPayments/matchAgain';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import type { Routes } from '#server/core/routes';
import { editEntry } from './edit';
import { insertCreditMovement, insertIncome, insertLoanPayment, insertReserveMovement, insertSpending, type Insertion } from './insertion';

export function insertionRoutes(routes: Routes, context: ServerContext): void {
  const insertPayment = (insert: Insertion, userId: number, body: Parameters<Insertion>[2], raise: Raise) => {
    const stored = insert(context, userId, body, raise);
    askAboutLateEntry(context, userId, stored.rowId, body.waitedMs, raise);
    return stored;
  };
  routes.write('POST /insert/spending', ({ user, body }, raise) => insertPayment(insertSpending, user.id, body, raise));
  routes.write('POST /insert/income', ({ user, body }, raise) => insertPayment(insertIncome, user.id, body, raise));
  routes.write('POST /insert/credit', ({ user, body }, raise) => insertPayment(insertCreditMovement, user.id, body, raise));
  routes.write('POST /insert/restEasy', ({ user, body }, raise) => insertReserveMovement(context, user.id, body, raise));
  routes.write('POST /insert/loan/repayments', ({ user, body }, raise) => insertPayment(insertLoanPayment, user.id, body, raise));
  routes.write('POST /insert/edit', ({ user, body }, raise) => editEntry(context, user.id, body, raise));
}
