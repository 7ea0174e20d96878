import { dayOf, formatDay, parseDay, parseIsoDay, yearOf, type Day } from '#domain/dates';
import { normaliseOverpaymentMode, type InterestPeriod } from '#domain/loans';
import { toPence } from '#domain/money';
import { recordActivity } from '#server/activity/activityLog';
import type { ServerContext } from '#server/core/context';
import { recordOf, textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { readAmount, readName } from '#server/ledger/entryRules';
import { addLoan } from './storedLoans';

const LONGEST_MONTHS = 1200;
const HIGHEST_RATE = 10;

/** Answers the new loan's id. */
export function createLoan(context: ServerContext, userId: number, request: Record<string, unknown>): number {
  const months = readMonths(request.duration);
  const startDay = readLoanDay(request.startDate);
  const enteredDay = dayOf(context.now());
  if (Math.abs(yearOf(startDay) - yearOf(enteredDay)) > LONGEST_MONTHS / 12) throw new Refusal('Enter the start date with its full year.');
  const loan = {
    name: readName(request.name, 'name of the loan'),
    pence: readAmount(request.amount),
    depositPence: readDeposit(request.deposit),
    overpaymentMode: normaliseOverpaymentMode(request.overpaymentMode),
    startDay,
    months,
    periods: readPeriods(request.periods, months),
    enteredDay,
  };
  const { name, pence } = loan;
  const summary = `${months} months from ${formatDay(startDay)}`;
  recordActivity(context, userId, { title: `Added loan: ${name}`, summary, amount: pence, entityType: 'loan', operation: 'created' });
  return addLoan(context.store, userId, loan);
}

export function readMonths(value: unknown): number {
  const months = Number(value);
  if (!Number.isInteger(months) || months <= 0) throw new Refusal('Enter the term in whole months.');
  if (months > LONGEST_MONTHS) throw new Refusal(`A loan can run for ${LONGEST_MONTHS.toLocaleString('en-GB')} months at the most.`);
  return months;
}

export function readRate(value: unknown): number {
  if (typeof value !== 'number' || !(value >= 0)) throw new Refusal('Interest must be 0 or higher.');
  if (value > HIGHEST_RATE) throw new Refusal('Interest can be 1,000 % a year at the most.');
  return value;
}

/** Also takes "YYYY-MM-DD". */
export function readLoanDay(value: unknown): Day {
  const text = textOf(value).trim();
  const day = parseIsoDay(text) ?? parseDay(text);
  if (day === null) throw new Refusal('Enter a date that exists.');
  return day;
}

function readDeposit(value: unknown): number {
  return Number(value ?? 0) === 0 ? 0 : readAmount(value);
}

/** The stages follow each other and cover the whole term; only the last one may be without an end. */
function readPeriods(value: unknown, months: number): InterestPeriod[] {
  const periods = (Array.isArray(value) ? value : []).map((period): InterestPeriod => {
    const { rate, length } = recordOf(period);
    return length === undefined || length === null ? { rate: readRate(rate) } : { rate: readRate(rate), length: readMonths(length) };
  });
  const covered = periods.reduce((sum, { length = 0 }) => sum + length, 0);
  const isOpen = periods.at(-1)?.length === undefined;
  const hasGap = periods.slice(0, -1).some(({ length }) => length === undefined);
  if (periods.length === 0 || hasGap || (isOpen ? covered >= months : covered !== months))
    throw new Refusal('The interest periods must cover the whole term, one after the other.');
  return periods;
}

/** As the form sends it: an amount that may be missing. */
export const readOptionalPence = (value: unknown): number | null => (Number(value) > 0 ? toPence(Number(value)) : null);
