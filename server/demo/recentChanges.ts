import { dateOf, formatDay, monthOf, yearOf } from '#domain/dates';
import type { LedgerKind } from '#domain/ledger/entry';
import { recordActivity } from '#server/activity/activityLog';
import type { ServerContext } from '#server/core/context';
import type { Movement } from './movements';

const REMEMBERED = 70;

const kinds: Record<LedgerKind, [kind: string, entityType: string]> = {
  Spending: ['spending', 'spending'],
  Income: ['income', 'income'],
  CreditRepay: ['credit repayment', 'credit_repayment'],
  LoanRepay: ['loan payment', 'loan_repayment'],
};

/** The household entered its payments in the evening of each day. */
export function recordDemoChanges(context: ServerContext, userId: number, movements: readonly Movement[]): void {
  const now = context.now();
  const recent = movements.toSorted((one, other) => one.day - other.day).slice(-REMEMBERED);
  for (const { ledger, day, name, card = '', category = '', pence } of recent) {
    const evening = new Date(yearOf(day), monthOf(day) - 1, dateOf(day), 20, 15);
    const [kind, entityType] = kinds[ledger];
    recordActivity({ ...context, now: () => (evening < now ? evening : now) }, userId, {
      title: `Added ${kind}: ${name || card}`,
      summary: [category, formatDay(day)].filter(Boolean).join(' - '),
      amount: pence,
      entityType,
      operation: 'created',
    });
  }
}
