import { addMonths, daysBetween, monthIndexOfDay, type Day } from '#domain/dates';
import { sumOf, type Pence } from '#domain/money';
import { MONTH_DAYS, RECENT_PAYMENTS, stepOf } from '#server/ledger/engines/contractSteps';
import { instalment, interestOfDays, interestOn, lastAgreedMonth, termsOf, type Loan, type Terms } from './agreement';
import { beginningOf, type Beginning } from './beginning';
import { dueMonth, isRegular } from './dueMonth';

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
  /** Its instalment was due or paid by today, and its interest is owed with that. */
  hasCome: boolean;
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

/** Where a loan stands between two months. */
interface Debt {
  balance: Pence;
  /** The same for a lender who counts interest by the day, from the day on which the loan began. */
  byDay: { day: Day; pence: number };
  /** And for one who asks for a month's interest with each instalment, whenever the first one comes. */
  byMonth: number;
  instalment: Pence;
  /** The terms for which the instalment was worked out. */
  terms?: string;
}

/** What a month asks for. */
interface Asked extends Terms {
  instalment: Pence;
  interest: Pence;
  due: Pence;
}

/** What came in for a month. */
interface Received {
  regular: Pence;
  extra: Pence;
  /** Payments with a regular part. */
  count: number;
  /** Came in the first days of the next. */
  late: Pence;
  /** Taken as paid, as nothing is recorded. */
  assumed: Pence;
  payments: readonly LoanPaymentRecord[];
}

/**
 * The loan from its opening balance to its end. A loan may be entered years
 * after it began, so months before the first one with a payment count as paid
 * as agreed. From then on only what was recorded counts, and this month and
 * those to come go by the agreement where nothing is recorded yet.
 */
export function loanSchedule(loan: Loan, payments: readonly LoanPaymentRecord[], today: Day): LoanMonth[] {
  return follow(beginningOf(loan, payments), payments, today);
}

/** The loan as it was agreed on, whatever has been paid since. */
export function loanPlan(loan: Loan, payments: readonly LoanPaymentRecord[] = []): LoanMonth[] {
  return follow({ ...beginningOf(loan, payments), recordedFrom: Infinity }, [], loan.phases[0].startDay);
}

/** Whose instalment comes next, or has come: in the first days of a month it may be the one before. */
export function runningMonth({ loan, followedFrom }: Beginning, payments: readonly LoanPaymentRecord[], today: Day): number {
  return Math.max(followedFrom, dueMonth(loan, payments, today));
}

function follow(beginning: Beginning, payments: readonly LoanPaymentRecord[], today: Day): LoanMonth[] {
  const { loan, recordedFrom } = beginning;
  const [{ startDay }] = loan.phases;
  const recorded = sumByMonth(loan, payments);
  const [start, now] = [monthIndexOfDay(startDay), runningMonth(beginning, payments, today)];
  const lastMonth = Math.max(lastAgreedMonth(loan) + MONTHS_PAST_END, now);
  const paidAfter = (end: number): Pence =>
    sumOf([...recorded].filter(([month]) => month > end).map(([, { regular, extra }]) => regular + extra));
  const paidAhead = paidAfter(now);
  const weekly = paidByTheWeek(payments);

  const months: LoanMonth[] = [];
  let debt: Debt = { balance: loan.pence, byDay: { day: startDay, pence: loan.pence }, byMonth: loan.pence, instalment: 0 };
  for (let month = start; month === start || (debt.balance > 0 && month <= lastMonth); month += 1) {
    const asked = ask(beginning, debt, month);
    const isAgreed = month < recordedFrom || month >= now;
    const received = receive(recorded.get(month), isAgreed ? asked.due : 0);
    const { interest, ...left } = close(debt, asked, received, { pence: loan.pence, start: startDay, instalments: month - start });
    const [rest, made] = [debt.balance + interest, received.regular + received.extra];
    const paid = rest - left.balance;
    const hasCome = month < now || (month === now && (made + paidAhead > 0 || beginning.dueOn(month) <= today));
    const owed = (hasCome ? rest : debt.balance) - made - paidAhead;
    debt = { ...left, ...adapt(left.balance, asked, received, { isOver: month < now, weekly }) };
    months.push({
      month,
      due: asked.due,
      interest,
      paid,
      overpaid: Math.min(received.extra, paid),
      recorded: made,
      balance: left.balance,
      hasCome,
      owed: month < now ? left.balance : Math.max(0, owed),
      instalment: debt.instalment,
      surplus: Math.max(0, made + (month < now ? received.assumed : 0) - rest),
      late: month < monthIndexOfDay(today) ? received.late : 0,
    });
  }
  if (debt.balance === 0) months[months.length - 1].surplus += paidAfter(months[months.length - 1].month);
  return months;
}

/** Before the first instalment nothing is due, but for the interest of the months between. */
function ask({ loan, firstMonth, firstDays }: Beginning, { balance, instalment: known, terms: before }: Debt, month: number): Asked {
  const terms = termsOf(loan, Math.max(month, firstMonth));
  const isOpening = month === monthIndexOfDay(loan.phases[0].startDay);
  if (month < firstMonth) return { ...terms, instalment: 0, interest: isOpening ? 0 : interestOn(balance, terms.rate), due: 0 };
  const agreed = terms.key === before ? known : (terms.payment ?? instalment(balance, terms.rate, terms.monthsLeft));
  const isByDay = month === firstMonth && firstDays !== null;
  const interest = isByDay ? interestOfDays(balance, terms.rate, firstDays) : interestOn(balance, terms.rate);
  const rest = balance + interest;
  const isLast = terms.monthsLeft <= 1 && rest - agreed <= agreed * USUAL_PART;
  return { ...terms, instalment: agreed, interest, due: isLast ? rest : Math.min(agreed, rest) };
}

/** An instalment comes in parts, too: what is missing may follow until the month is over. */
function receive(recorded: Received = nothing, agreed: Pence): Received {
  const missing = agreed - recorded.regular;
  return missing > agreed * USUAL_PART ? { ...recorded, assumed: missing } : recorded;
}

/** What is left after the month. The lender's last payment clears the loan, and the month's interest takes the difference. */
function close(
  debt: Debt,
  { interest, rate, due, monthsLeft, instalment: agreed }: Asked,
  { regular, extra, assumed, payments }: Received,
  loan: { pence: Pence; start: Day; instalments: number },
): Pick<Debt, 'balance' | 'byDay' | 'byMonth'> & { interest: Pence } {
  const made = regular + extra;
  const left = debt.balance + interest - made;
  const byDay = payments.reduce((owed, payment) => payByDay(owed, payment, rate), debt.byDay);
  const byMonth = debt.byMonth * (1 + (due > 0 ? rate / 12 : 0)) - made;
  const limits = {
    daysInterest: (loan.pence * rate) / 365,
    instalments: loan.instalments,
    isLastPayment: monthsLeft <= 1 || made > 2 * agreed || due === debt.balance + interest,
  };
  if (regular > 0 && isLendersCounting({ here: left, byMonth, byDay: byDay.pence }, limits))
    return { interest: interest - left, balance: 0, byDay, byMonth };
  const rest = { day: addMonths(loan.start, loan.instalments), pence: assumed };
  return {
    interest,
    balance: Math.max(0, left - assumed),
    byDay: assumed > 0 ? payByDay(byDay, rest, rate) : byDay,
    byMonth: byMonth - assumed,
  };
}

/**
 * What a month costs if payments come by the week, as some months have one more than others. What came in the weeks before
 * tells: one payment alone may be for two weeks.
 */
function paidByTheWeek(payments: readonly LoanPaymentRecord[]): Pence | null {
  const recent = payments.filter(isRegular).slice(-RECENT_PAYMENTS).reverse();
  const step = stepOf(recent, RECENT_PAYMENTS);
  if (!step?.days) return null;
  const [latest, ...others] = recent;
  const paid = sumOf([latest, ...others.slice(0, -1)].map(({ pence, overpaidPence = 0 }) => pence - overpaidPence));
  return Math.round((paid / daysBetween(others.at(-1)!.day, latest.day)) * MONTH_DAYS);
}

/**
 * The instalment from here on: it may be paid in parts, but more than ends the loan in time was caught up on and says nothing of
 * the months to come, nor does the first part while others may follow.
 */
function adapt(
  balance: Pence,
  asked: Asked,
  { regular, extra, count }: Received,
  { isOver, weekly }: { isOver: boolean; weekly: Pence | null },
): Pick<Debt, 'instalment' | 'terms'> {
  if (asked.due === 0) return { instalment: 0 };
  const { key: terms, monthsLeft, rate, interest, overpaymentMode } = asked;
  const inTime = instalment(balance, rate, monthsLeft - 1);
  if (balance > 0 && extra > 0 && monthsLeft > 1 && overpaymentMode === 'REDUCE_MONTHLY_PAYMENT') return { terms, instalment: inTime };
  const isWhole = isOver || regular >= asked.instalment * (1 - USUAL_PART);
  const isCaughtUp = count > 1 && regular > Math.max(asked.instalment, inTime) * (1 + USUAL_PART);
  const usual = weekly ?? (isWhole && !isCaughtUp ? regular : asked.instalment);
  return { terms, instalment: balance > 0 && regular > 0 && usual >= interest ? usual : asked.instalment };
}

/** What is left after a payment if interest is counted by the day. */
function payByDay(owed: Debt['byDay'], { day, pence }: LoanPaymentRecord, rate: number): Debt['byDay'] {
  return { day, pence: owed.pence * (1 + (rate * daysBetween(owed.day, day)) / 365) - pence };
}

/**
 * Whether a payment clears the loan though something is left here, or was paid too much: each lender counts interest in their
 * own way, and each instalment was rounded up.
 */
function isLendersCounting(
  left: { here: number; byMonth: number; byDay: number },
  { daysInterest, instalments, isLastPayment }: { daysInterest: number; instalments: number; isLastPayment: boolean },
): boolean {
  const least = Math.min(...Object.values(left));
  const most = Math.max(
    left.here + DAYS_MORE * daysInterest,
    left.byMonth + DAYS_MORE * daysInterest,
    left.byDay + DAYS_LESS * daysInterest,
  );
  return (isLastPayment ? least <= DAYS_LESS * daysInterest : left.here <= 0) && most >= -instalments;
}

/** What is owed on a day, up to today. */
export function outstandingOn(loan: Loan, payments: readonly LoanPaymentRecord[], schedule: readonly LoanMonth[], day: Day): Pence {
  if (day < loan.phases[0].startDay) return 0;
  const last = schedule.findLast(({ month }) => month <= dueMonth(loan, payments, day));
  if (!last) return 0;
  return last.month === monthIndexOfDay(day) ? last.owed + last.late : last.owed;
}

/** Money that was paid on a loan which needed no more. */
export const surplusOf = (schedule: readonly LoanMonth[]): Pence => sumOf(schedule.map(({ surplus }) => surplus));

const nothing: Received = { regular: 0, extra: 0, count: 0, late: 0, assumed: 0, payments: [] };

function sumByMonth(loan: Loan, payments: readonly LoanPaymentRecord[]): Map<number, Received> {
  const months = new Map<number, Received>();
  for (const payment of payments) {
    const { day, pence, overpaidPence = 0 } = payment;
    const month = dueMonth(loan, payments, day);
    const known = months.get(month) ?? nothing;
    months.set(month, {
      regular: known.regular + pence - overpaidPence,
      extra: known.extra + overpaidPence,
      count: known.count + Number(isRegular(payment)),
      late: known.late + (monthIndexOfDay(day) > month ? pence : 0),
      assumed: 0,
      payments: [...known.payments, payment],
    });
  }
  return months;
}
