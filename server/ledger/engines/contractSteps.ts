import { addDays, addMonths, dateOf, dayInMonth, daysBetween, firstDayOfMonth, isWeekend, type Day } from '#domain/dates';

/** The time from one payment to the next: so many days, or so many months. */
export interface Step {
  days: number;
  months: number;
}

/** Payments that lie steps apart, newest first. */
export interface Series {
  payments: readonly { day: Day }[];
  step: Step;
}

export const everyDays = (days: number): Step => ({ days, months: 0 });
export const everyMonths = (months: number): Step => ({ days: 0, months });

const steps = [everyDays(7), everyDays(14), everyMonths(1), everyDays(28), everyDays(56), ...[2, 3, 6, 12].map(everyMonths)];

/** 52 weeks are a year. */
export const MONTH_DAYS = 364 / 12;
/** By how many days weekends, holidays and short months move what is paid by the month. */
export const MOST_MOVED_DAYS = 6;
/** So many tell the step: older ones may have kept another. */
export const RECENT_PAYMENTS = 6;

const lengthOf = ({ days, months }: Step): number => days + months * MONTH_DAYS;

export function paymentsPerMonth({ days, months }: Step): number {
  return months > 0 ? 1 / months : MONTH_DAYS / days;
}

/**
 * The step that these payments keep, the newest first, if they keep one. Who has long kept it goes on with it, even if a payment
 * comes late or twice, or on other days from now on.
 */
export function stepOf(payments: readonly { day: Day }[], fewest = 2): Step | undefined {
  if (payments.length < fewest) return undefined;
  const mostPassedOver = Math.max(0, Math.min(RECENT_PAYMENTS, payments.length - RECENT_PAYMENTS));
  const ages = payments.slice(0, mostPassedOver + 2 * RECENT_PAYMENTS).map(({ day }) => daysBetween(day, payments[0].day));
  for (let passedOver = 0; passedOver <= mostPassedOver; passedOver++) {
    const step = steps.find((each) => isKept(each, ages, passedOver));
    if (step) return step;
  }
  return undefined;
}

/** Whether the payments before the `latest` one lie steps from it. One in three may be left out. */
function isKept(step: Step, ages: readonly number[], latest: number): boolean {
  // By chance shopping comes on one weekday for some weeks, so that more weeks are asked.
  const end = Math.min(latest + (step.months > 0 ? RECENT_PAYMENTS : 2 * RECENT_PAYMENTS), ages.length);
  let [place, gaps] = [0, 0];
  for (let index = latest + 1; index < end; index++) {
    const days = ages[index] - ages[latest];
    const next = Math.round(days / lengthOf(step));
    if (next === place || !isPlace(days, next, step)) return false;
    if (next > place + 1) gaps++;
    place = next;
  }
  return gaps <= (end - latest - 1) / 3;
}

function isPlace(days: number, place: number, step: Step): boolean {
  return Math.abs(days - place * lengthOf(step)) <= (step.months > 0 ? MOST_MOVED_DAYS : 1);
}

/** Whether a payment on the later day follows the one on the earlier day. */
export const isNext = (earlier: Day, later: Day, step: Step): boolean => isPlace(daysBetween(earlier, later), 1, step);

/** Whether the next payment is so late that none will come. */
export function hasEnded({ payments: [latest], step }: Series, today: Day): boolean {
  const length = lengthOf(step);
  return addDays(latest.day, Math.ceil(length + Math.min(length / 2, MONTH_DAYS)) + 7) < today;
}

/** A date of the month. On a weekend nothing is paid, but on the next working day (1) or on the last one before (-1). */
interface DueDate {
  date: number;
  move: 1 | -1;
}

/** On which it is due after the latest payment, up to and with `end`. */
export function daysToCome({ payments, step }: Series, end: Day): Day[] {
  const recent = payments.slice(0, RECENT_PAYMENTS).map(({ day }) => day);
  const due = dueDateOf(recent);
  const next = (count: number): Day =>
    step.months > 0 ? dueAbout(addMonths(recent[0], count * step.months), due) : addDays(recent[0], Math.round(count * step.days));
  const days: Day[] = [];
  for (let day = next(1); day <= end; day = next(days.length + 1)) days.push(day);
  return days;
}

/** What explains these days: the two newest ones if it has changed, else most of them. */
function dueDateOf(days: readonly Day[]): DueDate {
  const explained = (due: DueDate, some = days): number => some.filter((day) => dueAbout(day, due) === day).length;
  const dueDates = ([1, -1] as const).flatMap((move) => days.map((day) => ({ date: dateOf(day), move })));
  const newest = dueDates.filter((due) => explained(due, days.slice(0, 2)) === 2);
  return (newest.length > 0 ? newest : dueDates).reduce((best, due) => (explained(due) > explained(best) ? due : best));
}

/** The working day nearest to this one on which something is paid that is due on a date of each month. */
function dueAbout(day: Day, { date, move }: DueDate): Day {
  const distance = (other: Day): number => Math.abs(daysBetween(day, other));
  return [-1, 0, 1]
    .map((months) => addMonths(firstDayOfMonth(day), months))
    .map((first) => workingDay(dayInMonth(first, date), move))
    .reduce((best, other) => (distance(other) < distance(best) ? other : best));
}

function workingDay(day: Day, move: DueDate['move']): Day {
  return isWeekend(day) ? workingDay(addDays(day, move), move) : day;
}
