import { addMonths, daysBetween, monthIndexOfDay, type Day } from '#domain/dates';
import type { Pence } from '#domain/money';
import { instalment, interestOn, lastAgreedMonth, termsOf, type Loan } from './agreement';
import { countedFrom, dueMonth, isRegular, recordedSince } from './dueMonth';

export interface LoanPaymentRecord {
  day: Day;
  /** All that was paid. */
  pence: Pence;
  /** The part of it that wasn't due. */
  overpaidPence?: Pence;
}

/** One month of a loan's life; months count as year × 12 + month − 1. */
export interface LoanMonth {
  month: number;
  /** What the agreement asks for. */
  due: Pence;
  interest: Pence;
  paid: Pence;
  overpaid: Pence;
  /** Stands in the ledger; the rest of `paid` is taken as agreed. */
  recorded: Pence;
  /** At the end of the month. */
  balance: Pence;
  /** What has to be paid today, or had to at the end of an earlier month, for nothing to be left. */
  owed: Pence;
  /** The instalment from here on. */
  instalment: Pence;
  /** Paid beyond what cleared the loan. */
  surplus: Pence;
  /** Was paid when the month was over, in the first days of the next. */
  late: Pence;
}

/** How long a path that clears too late, or never, is followed past the agreed end. */
const MONTHS_PAST_END = 120;

/** An instalment that differs from the agreed one by so small a part is the usual one all the same. */
const USUAL_PART = 0.05;

/** By so many days' interest the lender's last instalment may be less than what is left here, where months count. */
const DAYS_LESS = 2;
/** And a payment that clears the loan by so many more. */
const DAYS_MORE = 7;

/**
 * The loan from its opening balance to its end. A loan may be entered years
 * after it began, so months before the first one with a payment count as paid
 * as agreed. From then on only what was recorded counts, and this month and
 * those to come go by the agreement where nothing is recorded yet.
 */
export function loanSchedule(agreement: Loan, payments: readonly LoanPaymentRecord[], today: Day): LoanMonth[] {
  const loan = countedFrom(agreement, payments);
  const [{ startDay }] = agreement.phases;
  const recorded = sumByMonth(loan, payments);
  const firstRecorded = findFirstRecorded(loan, payments);
  const [start, now] = [monthIndexOfDay(loan.phases[0].startDay), dueMonth(loan, payments, today)];
  const lastMonth = Math.max(lastAgreedMonth(loan) + MONTHS_PAST_END, now);
  const paidAfter = (end: number): Pence => sum([...recorded].filter(([month]) => month > end).map(([, { due, extra }]) => due + extra));
  const paidAhead = paidAfter(now);

  const opening = openingMonth(loan, start, recorded.get(start));
  if (start === now) opening.owed = Math.max(0, opening.balance - paidAhead);
  const months = [opening];
  let { balance } = opening;
  let agreed = 0;
  let lastTerms = '';
  let byDay = { pence: balance, day: startDay };
  for (let month = start + 1; balance > 0 && month <= lastMonth; month += 1) {
    const terms = termsOf(loan, month);
    if (terms.key !== lastTerms) agreed = terms.payment ?? instalment(balance, terms.rate, terms.monthsLeft);
    lastTerms = terms.key;

    const first = month === monthIndexOfDay(startDay) ? recorded.get(month)?.payments[0] : undefined;
    let interest = first
      ? Math.round((balance * terms.rate * Math.max(0, daysBetween(startDay, first.day))) / 365)
      : interestOn(balance, terms.rate);
    let rest = balance + interest;
    const isLast = terms.monthsLeft <= 1 && rest - agreed <= agreed * USUAL_PART;
    const due = isLast ? rest : Math.min(agreed, rest);
    const { due: regular, extra, count, late, payments: made } = recorded.get(month) ?? nothing;
    const assumed = regular > 0 || (month >= firstRecorded && month < now) ? 0 : due;
    const dueDay = addMonths(loan.phases[0].startDay, month - start);
    byDay = [...made, { day: dueDay, pence: assumed }].reduce((left, payment) => payByDay(left, payment, terms.rate), byDay);
    const left = rest - regular - extra;
    const isLastPayment = terms.monthsLeft <= 1 || regular + extra > 2 * agreed;
    if (regular > 0 && isLendersCounting(left, byDay.pence, (loan.pence * terms.rate) / 365, month - start, isLastPayment)) {
      interest -= left;
      rest -= left;
    }
    const given = regular + extra + (month < now ? assumed : 0);
    const paid = Math.min(rest, regular + extra + assumed);
    balance = rest - paid;

    // An instalment may be paid in parts; but two of them in one month say nothing of the months to come.
    const isUsual = count === 1 || regular <= agreed * (1 + USUAL_PART);
    if (balance > 0 && regular > 0 && regular >= interest && isUsual) agreed = regular;
    if (balance > 0 && extra > 0 && terms.monthsLeft > 1 && terms.overpaymentMode === 'REDUCE_MONTHLY_PAYMENT')
      agreed = instalment(balance, terms.rate, terms.monthsLeft - 1);
    months.push({
      month,
      due,
      interest,
      paid,
      overpaid: Math.min(extra, paid),
      recorded: regular + extra,
      balance,
      // This month's interest is owed with or without its payment: whoever deletes that gains nothing.
      owed: month < now ? balance : Math.max(0, rest - regular - extra - paidAhead),
      instalment: agreed,
      surplus: Math.max(0, given - rest),
      late: month < monthIndexOfDay(today) ? late : 0,
    });
  }
  if (balance === 0) months[months.length - 1].surplus += paidAfter(months[months.length - 1].month);
  return months;
}

/** What is left after a payment if interest is counted by the day. */
function payByDay(owed: LoanPaymentRecord, { day, pence }: LoanPaymentRecord, rate: number): LoanPaymentRecord {
  return pence === 0 ? owed : { day, pence: owed.pence * (1 + (rate * daysBetween(owed.day, day)) / 365) - pence };
}

/**
 * Whether a payment clears the loan though something is left here, or was paid too much: lenders count interest by the day,
 * from the day on which the loan began, and each instalment was rounded up.
 */
function isLendersCounting(left: Pence, leftByDay: Pence, daysInterest: number, instalments: number, isLastPayment: boolean): boolean {
  const [least, most] = [Math.min(left, leftByDay), Math.max(left + DAYS_MORE * daysInterest, leftByDay + DAYS_LESS * daysInterest)];
  return (isLastPayment ? least <= DAYS_LESS * daysInterest : left <= 0) && most >= -instalments;
}

/** The loan as it was agreed on, whatever has been paid since. */
export function loanPlan(agreement: Loan, payments: readonly LoanPaymentRecord[] = []): LoanMonth[] {
  const loan = countedFrom(agreement, payments);
  return loanSchedule({ ...loan, recordedFrom: null }, [], loan.phases[0].startDay);
}

/** The first month that counts as unpaid if nothing was recorded for it. */
function findFirstRecorded(loan: Loan, payments: readonly LoanPaymentRecord[]): number {
  const days = payments.filter(isRegular).map(({ day }) => day);
  if (days.length === 0) return Infinity;
  return Math.min(loan.recordedFrom ?? Infinity, recordedSince(loan, payments, Math.min(...days)));
}

/** What is owed on a day, up to today. */
export function outstandingOn(loan: Loan, payments: readonly LoanPaymentRecord[], schedule: readonly LoanMonth[], day: Day): Pence {
  if (day < loan.phases[0].startDay) return 0;
  const last = schedule.findLast(({ month }) => month <= dueMonth(countedFrom(loan, payments), payments, day));
  if (!last) return 0;
  return last.month === monthIndexOfDay(day) ? last.owed + last.late : last.owed;
}

/** Money that was paid on a loan which needed no more. */
export const surplusOf = (schedule: readonly LoanMonth[]): Pence => sum(schedule.map(({ surplus }) => surplus));

interface MonthsPayments {
  due: Pence;
  extra: Pence;
  /** Payments with a due part. */
  count: number;
  late: Pence;
  payments: readonly LoanPaymentRecord[];
}

const nothing: MonthsPayments = { due: 0, extra: 0, count: 0, late: 0, payments: [] };

function sumByMonth(loan: Loan, payments: readonly LoanPaymentRecord[]): Map<number, MonthsPayments> {
  const months = new Map<number, MonthsPayments>();
  for (const { day, pence, overpaidPence = 0 } of payments) {
    const month = dueMonth(loan, payments, day);
    const { due, extra, count, late, payments: others } = months.get(month) ?? nothing;
    const regular = pence - overpaidPence;
    months.set(month, {
      due: due + regular,
      extra: extra + overpaidPence,
      count: count + (regular > 0 ? 1 : 0),
      late: late + (monthIndexOfDay(day) > month ? pence : 0),
      payments: [...others, { day, pence }],
    });
  }
  return months;
}

/** Nothing is due yet; what is paid all the same lowers the debt at once. */
function openingMonth({ pence }: Loan, month: number, { due: regular, extra }: MonthsPayments = nothing): LoanMonth {
  const recorded = regular + extra;
  const paid = Math.min(pence, recorded);
  const balance = pence - paid;
  return {
    month,
    due: 0,
    interest: 0,
    paid,
    overpaid: Math.min(extra, paid),
    recorded,
    balance,
    owed: balance,
    instalment: 0,
    surplus: recorded - paid,
    late: 0,
  };
}

const sum = (amounts: readonly Pence[]): Pence => amounts.reduce((total, amount) => total + amount, 0);
