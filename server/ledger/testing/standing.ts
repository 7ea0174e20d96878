import type { LedgerEntry } from '#domain/ledger/entry';
import type { TestUser } from '#server/testing/testApp';

type Figures = Record<string, number>;

export const readRows = async (user: TestUser): Promise<LedgerEntry[]> => (await user.get('/api/transactions/bootstrap')).transaction;

/** The balances that the ledger adds up to, and what lies in each fund. */
export async function readFigures(user: TestUser): Promise<Figures> {
  const { disposable, netWorth, breakdown } = await user.get('/api/financial/summary');
  const { DEPOSITS } = (await user.get('/api/sinking-funds')).sinkingFunds;
  return { disposable, netWorth, ...breakdown, ...DEPOSITS };
}

/** By how much each figure differs; those that stayed as they were are left out. */
export function movedBetween(before: Figures, after: Figures): Figures {
  const moved = Object.entries(after).map(([name, value]) => [name, Math.round((value - before[name]) * 100) / 100]);
  return Object.fromEntries(moved.filter(([, by]) => by !== 0));
}
