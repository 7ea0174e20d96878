import { formatDay, makeDay, monthOf, yearOf, type Day } from '#domain/dates';
import { isInterest, type RestEasyMovement } from '#domain/ledger/entry';
import type { RestEasyEngineReply } from '#domain/ledger/replies';
import { fromPence, sumOf, type Pence } from '#domain/money';

/** Money into the reserve is positive. */
export interface ReserveMovement {
  id: number;
  day: Day;
  pence: Pence;
  name: string;
  /** Put aside before the ledger began. */
  isOpening?: boolean;
}

function reserveTotals(movements: readonly ReserveMovement[]): { interest: Pence; emergency: Pence } {
  const totals = { interest: 0, emergency: 0 };
  for (const movement of movements) totals[isInterest(movement) ? 'interest' : 'emergency'] += movement.pence;
  return totals;
}

/** Takes the movements newest first, as they are listed. */
export function reserveEngine(movements: readonly ReserveMovement[]): Omit<RestEasyEngineReply, 'success'> {
  const { interest, emergency } = reserveTotals(movements);
  const interestByMonth = Array.from({ length: 12 }, () => 0);
  let balance = sumOf(movements.filter(({ isOpening }) => isOpening).map(({ pence }) => pence));
  const balances = new Map<Day, Pence>();
  // What there was at first is no change of any year's.
  if (movements.length > 0) balances.set(makeDay(yearOf(movements.at(-1)!.day) - 1, 12, 31), balance);
  for (const movement of movements.toReversed()) {
    if (!movement.isOpening) balances.set(movement.day, (balance += movement.pence));
    if (isInterest(movement)) interestByMonth[monthOf(movement.day) - 1] += movement.pence;
  }
  return {
    entries: movements.map(toEntry),
    totals: { emergency: fromPence(emergency), interest: fromPence(interest), reserve: fromPence(emergency + interest) },
    principal: fromPence(emergency),
    interestByMonth: interestByMonth.map(fromPence),
    graph: { labels: [...balances.keys()].map(formatDay), values: [...balances.values()].map(fromPence) },
  };
}

function toEntry({ id, day, pence, name }: ReserveMovement): RestEasyMovement {
  return { id, date: formatDay(day), amount: fromPence(pence), name };
}
