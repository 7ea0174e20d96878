import { formatMoney } from '#core/amounts';
import type { CardLists } from '#domain/config';
import type { BulkObstacle } from '#domain/ledger/bulk';
import type { LedgerEntry } from '#domain/ledger/entry';
import { owedOnCard } from '#domain/ledger/cardDebt';
import { cashOf, movesCash } from '#domain/ledger/kinds';
import { fromPence, toPence, type Pence } from '#domain/money';
import { cardOf } from './selection';

const RETURNED = 'returned to your main account';
const REMOVED = 'removed from your main account';

/** Where the money of some rows of the ledger goes when they are deleted, each place with its sum. */
export function describeDeletion(entries: readonly LedgerEntry[], ledger: readonly LedgerEntry[], cards: CardLists): string {
  // The main account is told of first.
  const sums = new Map<string, Pence>([
    [RETURNED, 0],
    [REMOVED, 0],
  ]);
  const add = (place: string, pence: Pence) => sums.set(place, (sums.get(place) ?? 0) + pence);
  const deleted = new Set(entries.map(({ id }) => id));
  for (const card of cards.CREDIT) {
    const rows = ledger.filter((row) => cardOf(row) === card);
    const moved = owedOnCard(rows.filter(({ id }) => !deleted.has(id))) - owedOnCard(rows);
    add(moved > 0 ? `owed on ${card} again` : `taken off what you owe on ${card}`, Math.abs(moved));
  }
  for (const entry of entries) {
    const isOwed = cards.CREDIT.includes(cardOf(entry));
    if (entry.sinkingFund) add(`returned to ${entry.sinkingFund}`, toPence(entry.amount));
    if (entry.sinkingFund || !movesCash(entry, isOwed)) continue;
    const cash = cashOf(entry);
    add(cash > 0 ? REMOVED : RETURNED, Math.abs(cash));
  }
  const sentences = [...sums]
    .filter(([, pence]) => pence > 0)
    .map(([place, pence]) => `${formatMoney(fromPence(pence))} will be ${place}.`);
  return ['This cannot be undone.', ...sentences].join(' ');
}

const reasons: Record<BulkObstacle, (count: number) => string> = {
  opening: () => 'the opening balance',
  owed: (count) => (count === 1 ? 'an amount owed' : `${count} amounts owed`),
  brokerage: (count) => `${count} from a brokerage, which only the brokerage can change`,
  fund: (count) => `${count} paid from a sinking fund, which can’t move to a credit card`,
};

/** What matches and stays as it is all the same; empty when nothing does. */
export function describeLeftOut(leftOut: Partial<Record<BulkObstacle, number>>): string {
  const told = (Object.entries(leftOut) as [BulkObstacle, number][]).map(([obstacle, count]) => reasons[obstacle](count));
  return told.length > 0 ? `Left out: ${told.join('; ')}.` : '';
}
