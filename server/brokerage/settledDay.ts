import { addDays, type Day } from '#domain/dates';
import { sumOf, type Pence } from '#domain/money';

/** By then everything of a day has been told. */
const LATEST_DAYS = 3;
/** More at once would take long to compare. */
const MOST = 10;

/**
 * What was paid in was settled in the course of a day: which of that day's activities came only afterwards? Those that
 * together explain best by how much the account has `grown` since. Null while money blurs it that nobody has told of yet.
 */
export function chooseLater<Activity extends { day: Day }>(
  ofThatDay: readonly Activity[],
  worthOf: (activity: Activity) => Pence,
  grown: Pence,
  today: Day,
): readonly Activity[] | null {
  const doubtful = ofThatDay.slice(0, MOST);
  const [first] = doubtful;
  if (!first) return [];
  const choices = doubtful.reduce<Activity[][]>((all, activity) => [...all, ...all.map((some) => [...some, activity])], [[]]);
  const unexplained = (some: readonly Activity[]) => Math.abs(grown - sumOf(some.map(worthOf)));
  const best = choices.reduce((one, other) => (unexplained(other) < unexplained(one) ? other : one));
  const isClear = unexplained(best) <= Math.min(...doubtful.map((activity) => Math.abs(worthOf(activity)))) / 2;
  return isClear || today > addDays(first.day, LATEST_DAYS) ? best : null;
}
