import { askAboutLateEntry } from '#server/bankPayments/matchAgain';
import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import type { Routes } from '#server/core/routes';
import { DAY_MS } from '#server/core/time';
import { editEntry } from './edit';
import { insertCreditMovement, insertIncome, insertLoanPayment, insertReserveMovement, insertSpending, type Insertion } from './insertion';

/** Many type a card's bill days after they paid it, or at the month's end, when the card's own bank has told of it already. */
const BILLS_ARE_LATE_MS = 45 * DAY_MS;

export function insertionRoutes(routes: Routes, context: ServerContext): void {
  const insertPayment = (insert: Insertion, userId: number, body: Parameters<Insertion>[2], raise: Raise, usuallyLateMs = 0) => {
    const stored = insert(context, userId, body, raise);
    // It may also have waited for a connection.
    askAboutLateEntry(context, userId, stored.rowId, Math.max(Number(body.waitedMs) || 0, usuallyLateMs), raise);
    return stored;
  };
  routes.write('POST /insert/spending', ({ user, body }, raise) => insertPayment(insertSpending, user.id, body, raise));
  routes.write('POST /insert/income', ({ user, body }, raise) => insertPayment(insertIncome, user.id, body, raise));
  routes.write('POST /insert/credit', ({ user, body }, raise) =>
    insertPayment(insertCreditMovement, user.id, body, raise, BILLS_ARE_LATE_MS),
  );
  routes.write('POST /insert/restEasy', ({ user, body }, raise) => insertReserveMovement(context, user.id, body, raise));
  routes.write('POST /insert/loan/repayments', ({ user, body }, raise) => insertPayment(insertLoanPayment, user.id, body, raise));
  routes.write('POST /insert/edit', ({ user, body }, raise) => editEntry(context, user.id, body, raise));
}
