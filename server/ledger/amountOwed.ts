import { formatDay, type Day } from '#domain/dates';
import { BASELINE } from '#domain/ledger/entry';
import type { Pence } from '#domain/money';
import { recordActivity } from '#server/activity/activityLog';
import type { ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { readCards } from './cards';
import { addEntry } from './entries';
import { readBalance, readCreditCard, readDay } from './entryRules';

interface AmountOwed {
  card: string;
  day: Day;
  /** Below zero in the user's favour. */
  pence: Pence;
  /** The bank account that told it. */
  source?: string;
}

/** As somebody has entered it. */
export function readAmountOwed(store: Store, userId: number, { card, date, amount }: Record<string, unknown>): AmountOwed {
  return { card: readCreditCard(readCards(store, userId), card).card, day: readDay(date), pence: readBalance(amount) };
}

/** What was said of the card earlier that day: the last word holds. */
export function findAmountsOwed(store: Store, userId: number, { card, day }: AmountOwed): number[] {
  return store
    .prepare(
      `SELECT id FROM ledger_entries
       WHERE user_id = ? AND card = ? AND ledger = 'CreditRepay' AND category = '${BASELINE}' AND day = ?`,
    )
    .pluck()
    .all(userId, card, day) as number[];
}

/** Stores what a credit card owes on a day; `from` says in the recent changes who told it. Gives the row's id. */
export function addAmountOwed(context: ServerContext, userId: number, { card, day, pence, source }: AmountOwed, from: string): number {
  recordActivity(context, userId, {
    title: `Added amount owed: ${card}`,
    summary: [from, formatDay(day)].filter(Boolean).join(' - '),
    amount: pence,
    entityType: 'credit_repayment',
    operation: 'created',
  });
  return addEntry(context.store, userId, { ledger: 'CreditRepay', name: card, category: BASELINE, card, day, pence, source });
}
