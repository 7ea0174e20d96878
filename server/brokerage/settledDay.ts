import { addDays, type Day } from '#domain/dates';
import { sumOf, type Pence } from '#domain/money';
import type { BrokerageActivity } from './aggregator';

/** By then everything of a day has been told. */
const LATEST_DAYS = 3;
/** More at once would take long to compare. */
const MOST = 10;
/** Average costs are rounded. */
export const ROUNDING = 100;

/**
 * What was paid in was settled in the course of a day, for figures that may have been a day old: which activities of those
 * two days don't they hold yet? Those that together explain best by how much the account has `grown` since. Null while money
 * blurs it that nobody has told of yet.
 */
export function chooseLater(
  ofThoseDays: readonly BrokerageActivity[],
  worthOf: (activity: BrokerageActivity) => Pence,
  grown: Pence,
  today: Day,
): readonly BrokerageActivity[] | null {
  const shares = ofThoseDays.filter(({ type }) => type === 'shares');
  const doubtful = ofThoseDays.filter(({ type }) => type !== 'shares').slice(0, MOST);
  const choices = doubtful.reduce<BrokerageActivity[][]>((all, activity) => [...all, ...all.map((some) => [...some, activity])], [[]]);
  const unexplained = (some: readonly BrokerageActivity[]) => Math.abs(grown - sumOf(some.map(worthOf)));
  const best = choices.reduce((one, other) => (unexplained(other) < unexplained(one) ? other : one));
  // Nobody tells what shares are worth that move: they are what nothing else explains.
  if (shares.length > 0) return unexplained(best) > ROUNDING ? [...best, ...shares] : best;
  const isClear = unexplained(best) <= Math.min(...doubtful.map((activity) => Math.abs(worthOf(activity)))) / 2;
  return isClear || doubtful.every(({ day }) => today > addDays(day, LATEST_DAYS)) ? best : null;
}
