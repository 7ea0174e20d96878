import type { Raise } from '#server/core/changes';
import type { ServerContext } from '#server/core/context';
import { Refusal } from '#server/core/refusal';
import { Household } from './household';

/** One piece of work on a user's bank records, inside one transaction. */
export interface Work {
  context: ServerContext;
  userId: number;
  raise: Raise;
  household: Household;
  /** The records that say something else by now. */
  touched: Set<string>;
}

export function startWork(context: ServerContext, userId: number, raise: Raise): Work {
  return { context, userId, raise, household: new Household(context.store, userId), touched: new Set() };
}

/** What the ledger's rules refuse is left to the user, and nothing of it stays. */
export function attempt({ context }: Work, change: () => void): boolean {
  try {
    context.store.transaction(change)();
    return true;
  } catch (error) {
    if (error instanceof Refusal) return false;
    throw error;
  }
}
