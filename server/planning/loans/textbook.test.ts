import { expect, test } from 'vitest';
import { addDays, addMonths, daysBetween, daysInMonth, firstDayOfMonth, isWeekend, makeDay, monthOf, yearOf } from '#domain/dates';
import { holidayName } from '#domain/markets/holidays';
import type { Loan, LoanPhase } from './agreement';
import { dueMonth } from './dueMonth';
import { knowLoan, loanFigures } from './figures';
import { loanSchedule, outstandingOn, surplusOf, type LoanPaymentRecord } from './schedule';

/*
 * Loans worked out a second time, from the annuity formula alone and by other means: the instalment is looked up in
 * tables made before, the months are kept in columns, and nothing of the engine is used.
 */

interface Terms {
  rate: number;
  left: number;
  isNew: boolean;
  fixed: number | null;
  lowers: boolean;
}

interface Column {
  balance: number;
  interest: number;
  paid: number;
}

/** The month's last, so that its interest has come, whenever it is due. */
const TODAY = makeDay(2026, 6, 30);
const NOW = 2026 * 12 + 5;

/** A = B · q^n · (q − 1) / (q^n − 1), rounded up; B / n without interest. */
function annuity(balance: number, rate: number, months: number): number {
  const q = 1 + rate / 12;
  const n = Math.max(1, months);
  return Math.ceil(rate === 0 ? balance / n : (balance * q ** n * (q - 1)) / (q ** n - 1) - 1e-6);
}

/** What holds in each month after the first, written out beforehand. */
function calendar({ phases, overpaymentMode }: Loan, later: number): (month: number) => Terms {
  const terms = new Map<number, Terms>();
  let end = 0;
  phases.forEach((phase, at) => {
    const start = monthIn(phase.startDay);
    end = start + phase.months + (at === 0 ? later : 0);
    for (const key of terms.keys()) if (key > start) terms.delete(key);
    let month = start + 1;
    for (const { rate, length = end - month + 1 } of phase.periods)
      for (let n = 0; n < length && month <= end; n += 1, month += 1)
        terms.set(month, {
          rate,
          left: end - month + 1,
          isNew: n === 0,
          fixed: phase.paymentPence ?? null,
          lowers: (phases.slice(0, at + 1).findLast((each) => each.overpaymentMode)?.overpaymentMode ?? overpaymentMode) !== 'REDUCE_TERM',
        });
  });
  return (month) => terms.get(month) ?? { ...(terms.get(end) as Terms), left: 0, isNew: false };
}

const monthIn = (day: number): number => Math.floor(day / 10_000) * 12 + (Math.floor(day / 100) % 100) - 1;

interface Made {
  pence: number;
  overpaid: number;
  count: number;
  days: [day: number, pence: number][];
}

function paidFor(payments: readonly LoanPaymentRecord[]): Map<number, Made> {
  const months = new Map<number, Made>();
  for (const { day, pence, overpaidPence = 0 } of payments) {
    const made = months.get(monthIn(day)) ?? { pence: 0, overpaid: 0, count: 0, days: [] };
    months.set(monthIn(day), {
      pence: made.pence + pence,
      overpaid: made.overpaid + overpaidPence,
      count: made.count + 1,
      days: [...made.days, [day, pence]],
    });
  }
  return months;
}

/** `payments` are those of the loan; `made` of them are followed. */
function textbook(loan: Loan, payments: readonly LoanPaymentRecord[], now: number, made = paidFor(payments)): Column[] {
  const [{ startDay }] = loan.phases;
  const start = monthIn(startDay);
  // What is paid within seven weeks is the first instalment, and those after it come as much later.
  const regular = payments.filter(({ pence, overpaidPence = 0 }) => pence > overpaidPence).map(({ day }) => day);
  const wait = regular.length > 0 ? daysBetween(startDay, regular[0]) : Infinity;
  const opening = wait <= 49 ? monthIn(regular[0]) - 1 : start;
  const termsIn = calendar(loan, opening - start);
  const first = wait <= 49 ? opening + 1 : Math.min(...made.keys());
  const end = monthIn(loan.phases.at(-1)!.startDay) + loan.phases.at(-1)!.months + (loan.phases.length === 1 ? opening - start : 0);
  const columns: Column[] = [{ balance: loan.pence, interest: 0, paid: 0 }];
  for (let month = start + 1; month <= opening; month += 1) {
    const { balance } = columns.at(-1)!;
    const interest = Math.round((balance * termsIn(opening + 1).rate) / 12);
    columns.push({ balance: balance + interest, interest, paid: 0 });
  }
  let usual = 0;
  let [daily, before, monthly] = [loan.pence, startDay, loan.pence];
  for (let month = opening + 1; columns.at(-1)!.balance > 0 && month <= Math.max(end + 120, now); month += 1) {
    const { balance } = columns.at(-1)!;
    const { rate, left, isNew, fixed, lowers } = termsIn(month);
    if (isNew || month === opening + 1) usual = fixed ?? annuity(balance, rate, left);
    let interest = Math.round((balance * rate) / 12);
    const paidIn = made.get(month);
    const extra = paidIn?.overpaid ?? 0;
    const agreed = left <= 1 && balance + interest < usual * 1.05 ? balance + interest : usual;
    const regularPart = (paidIn?.pence ?? 0) - extra;
    const isOver = month >= first && month < now;
    const isWhole = isOver || regularPart >= usual * 0.95;
    const asked = Math.min(agreed, balance + interest);
    // Off by what each way of counting interest explains, and by a penny for each instalment that was rounded up.
    const pay = (day: number, pence: number) => {
      daily += (daily * rate * daysBetween(before, day)) / 365 - pence;
      before = day;
    };
    for (const [day, pence] of paidIn?.days ?? []) pay(day, pence);
    monthly += (monthly * rate) / 12 - regularPart - extra;
    const more = regularPart + extra - balance - interest;
    const aDay = (loan.pence * rate) / 365;
    const isClear =
      more < 0
        ? (left <= 1 || regularPart + extra > 2 * usual || asked === balance + interest) && Math.max(more, -daily, -monthly) >= -2 * aDay
        : Math.min(more, -monthly) <= 7 * aDay + columns.length || -daily <= 2 * aDay + columns.length;
    if (isClear && regularPart > 0) interest += more;
    // What is missing of a month that isn't over may still come.
    const missing = isOver || regularPart >= asked * 0.95 ? 0 : Math.min(asked - regularPart, balance + interest - regularPart - extra);
    if (missing > 0) {
      pay(addMonths(startDay, columns.length), missing);
      monthly -= missing;
    }
    const paid = Math.min(balance + interest, regularPart + extra + missing);
    const rest = balance + interest - paid;
    if (paidIn && regularPart >= interest && isWhole && (paidIn.count === 1 || regularPart <= usual * 1.05)) usual = regularPart;
    if (extra > 0 && lowers && left > 1) usual = annuity(rest, rate, left - 1);
    columns.push({ balance: rest, interest, paid });
  }
  return columns;
}

/** Numbers that look random and are the same each time. */
function dice(seed: number): (sides: number) => number {
  let state = seed * 2_654_435_761 + 12_345;
  return (sides) => {
    state = (Math.imul(state ^ (state >>> 15), 2_246_822_519) + 3_266_489_917) >>> 0;
    return (state >>> 3) % sides;
  };
}

/** Dates lie apart from the months' ends, where an instalment may be booked in the month after, unless `isAnyDate`. */
function randomLoan(seed: number, isAnyDate = false): { loan: Loan; payments: LoanPaymentRecord[] } {
  const roll = dice(seed);
  const startMonth = NOW - 1 - roll(60);
  const day = (month: number) => makeDay(Math.floor(month / 12), (month % 12) + 1, isAnyDate ? 1 + roll(28) : 7 + roll(20));
  const months = 6 + roll(120);
  const rate = () => (roll(6) === 0 ? 0 : roll(1400) / 10_000);
  const split = 1 + roll(months - 1);
  const phases: LoanPhase[] = [
    {
      id: 1,
      startDay: day(startMonth),
      months,
      periods: roll(2) ? [{ rate: rate() }] : [{ rate: rate(), length: split }, { rate: rate() }],
    },
  ];
  const refinanced = startMonth + 2 + roll(months);
  if (roll(3) === 0 && refinanced < startMonth + months - 2)
    phases.push({
      id: 2,
      startDay: day(refinanced),
      months: startMonth + months - refinanced - roll(2),
      periods: [{ rate: rate() }],
      overpaymentMode: roll(2) ? 'REDUCE_TERM' : 'REDUCE_MONTHLY_PAYMENT',
    });
  const pence = 100_000 + roll(20_000_000);
  const overpaymentMode = roll(2) ? 'REDUCE_TERM' : 'REDUCE_MONTHLY_PAYMENT';
  const loan: Loan = { id: seed, name: `Loan ${seed}`, pence, depositPence: 0, overpaymentMode, phases };
  const level = annuity(pence, phases[0].periods[0].rate, months);
  const payments: LoanPaymentRecord[] = [];
  for (let month = startMonth + 1 + roll(40); month <= NOW; month += 1 + (roll(9) === 0 ? 1 : 0)) {
    const overpaidPence = roll(4) === 0 ? roll(level) : 0;
    const due = roll(8) === 0 ? 1 + roll(level) : level;
    payments.push({ day: day(month), pence: due + overpaidPence, overpaidPence });
  }
  return { loan, payments };
}

const pounds = (pence: number): number => pence / 100;
const total = (columns: readonly Column[], field: keyof Column): number => pounds(columns.reduce((sum, column) => sum + column[field], 0));

test('300 loans with rate changes, refinances, overpayments, missed and short payments agree with the textbook to the penny', () => {
  for (let seed = 1; seed <= 300; seed += 1) {
    const { loan, payments } = randomLoan(seed);
    const actual = textbook(loan, payments, NOW);
    const plan = textbook(loan, payments, 0, new Map());
    const { computed, summary } = loanFigures([knowLoan(loan, payments, TODAY)], TODAY);
    const rows = (columns: Column[]) => columns.map(({ balance, interest, paid }) => [balance, interest, paid].map(pounds));
    const told = (entries: typeof computed.schedule) =>
      entries.map(({ remainingBalance, totalInterest, totalPayment }) => [remainingBalance, totalInterest, totalPayment]);
    expect(told(computed.schedule), loan.name).toEqual(rows(actual));
    expect(told(computed.baselineSchedule), `${loan.name} as agreed`).toEqual(rows(plan));
    const isRounding =
      actual.length === plan.length && actual.slice(0, -1).every(({ paid }, index) => Math.abs(paid - plan[index].paid) <= 1);
    const saved = isRounding ? 0 : total(plan, 'interest') - total(actual, 'interest');
    expect(computed.accum.metrics.interestSaved, loan.name).toBeCloseTo(saved, 6);
    expect(summary.projectedTotalCost, loan.name).toBe(total(actual, 'paid'));
    const cleared = monthIn(loan.phases[0].startDay) + actual.length - 1;
    const last = paidFor(payments).get(cleared);
    const end = last ? monthIn(last.days.at(-1)![0]) : cleared;
    const payoff = `${Math.floor(end / 12)}-${String((end % 12) + 1).padStart(2, '0')}`;
    expect(summary.projectedPayoffDate, loan.name).toBe(actual.at(-1)!.balance === 0 ? payoff : null);
  }
});

test('no payment of 300 loans can be deleted to anybody’s gain', () => {
  for (let seed = 1; seed <= 300; seed += 1) {
    const { loan, payments } = randomLoan(seed, true);
    const worth = (records: readonly LoanPaymentRecord[], recordedFrom: number | null = null) => {
      const schedule = loanSchedule({ ...loan, recordedFrom }, records, TODAY);
      const paid = records.reduce((sum, { pence }) => sum + pence, 0);
      return { worth: -paid - outstandingOn(loan, records, schedule, TODAY), surplus: surplusOf(schedule) };
    };
    const before = worth(payments);
    if (before.surplus > 0) continue;
    for (const payment of payments) {
      const others = payments.filter((each) => each !== payment);
      expect(worth(others, dueMonth(loan, payments, payment.day)).worth, `${loan.name} without ${payment.day}`).toBeLessThanOrEqual(
        before.worth,
      );
    }
  }
});

const small: Loan = {
  id: 1,
  name: 'Small',
  pence: 120_000,
  depositPence: 0,
  overpaymentMode: 'REDUCE_TERM',
  phases: [{ id: 1, startDay: makeDay(2025, 6, 1), months: 12, periods: [{ rate: 0 }] }],
};
const larger: Loan = { ...small, pence: 1_200_000, phases: [{ ...small.phases[0], periods: [{ rate: 0.06 }] }] };

test.each<[string, Loan, number, number, number, number]>([
  ['at 0 %, £5 short', small, 10_000, 9_500, 500, 0],
  ['a tenth of an instalment short', larger, 103_280, 98_150, 5_128, 0],
  ['the regular instalment', larger, 103_280, 103_280, 0, 0],
  ['almost two days’ interest less', larger, 103_280, 102_900, 0, 0],
  ['more than two days’ interest less', larger, 103_280, 102_800, 478, 0],
  ['a week’s interest more', larger, 103_280, 104_670, 0, 0],
  ['a penny more than that', larger, 103_280, 104_671, 0, 1_393],
])('the last of twelve instalments: %s', (_what, loan, regular, last, owed, surplus) => {
  const payments = Array.from({ length: 12 }, (_, index) => ({ day: addMonths(20250705, index), pence: index < 11 ? regular : last }));
  const schedule = loanSchedule(loan, payments, 20260630);
  expect([outstandingOn(loan, payments, schedule, 20260630), surplusOf(schedule)]).toEqual([owed, surplus]);
});

/** What a lender who counts interest by the day asks for, from two weeks after the start on, booked on the next working day. */
function lendersPayments({ pence, phases: [{ startDay, months, periods }] }: Loan, dueDate: number, count: number): LoanPaymentRecord[] {
  const [{ rate }] = periods;
  const level = annuity(pence, rate, months);
  const dueIn = (month: number) => {
    const first = addMonths(firstDayOfMonth(startDay), month);
    return addDays(first, Math.min(dueDate, daysInMonth(yearOf(first), monthOf(first))) - 1);
  };
  const firstMonth = daysBetween(startDay, dueIn(1)) < 14 ? 2 : 1;
  let [balance, before] = [pence, startDay];
  return Array.from({ length: count }, (_, index) => {
    let day = dueIn(firstMonth + index);
    while (isWeekend(day) || holidayName('UK', day)) day = addDays(day, 1);
    const owed = balance + Math.round((balance * rate * daysBetween(before, day)) / 365);
    const paid = index < count - 1 ? level : owed;
    [balance, before] = [owed - paid, day];
    return { day, pence: paid };
  });
}

test('a loan closes with its lender’s last payment, on whatever days it began and is due, at its end or early', () => {
  for (let seed = 0; seed < 620; seed += 1) {
    const roll = dice(seed);
    const dueDate = (seed % 31) + 1;
    const startDay = makeDay(2018 + roll(6), [1, 3, 5, 7, 8, 10, 12][roll(7)], 1 + roll(31));
    const months = 12 + roll(48);
    const phases = [{ id: 1, startDay, months, periods: [{ rate: (50 + roll(1450)) / 10_000 }] }];
    const loan: Loan = { ...small, pence: 100_000 + roll(3_000_000), phases };
    const payments = lendersPayments(loan, dueDate, seed % 3 === 0 ? 3 + roll(months - 5) : months);
    for (const count of [payments.length - 1, payments.length]) {
      const made = payments.slice(0, count);
      const { day } = made[count - 1];
      const schedule = loanSchedule(loan, made, day);
      const isOwed = outstandingOn(loan, made, schedule, day) > 0;
      expect([isOwed, surplusOf(schedule)], `from ${startDay} to ${day}`).toEqual([count < payments.length, 0]);
    }
  }
});

/** £10,000 at 6 % over a year: printed tables say £860.66 a month. */
const table: Loan = {
  id: 1,
  name: 'Car',
  pence: 1_000_000,
  depositPence: 0,
  overpaymentMode: 'REDUCE_TERM',
  phases: [{ id: 1, startDay: makeDay(2026, 6, 1), months: 12, periods: [{ rate: 0.06 }] }],
};

test.each<[string, Partial<Loan>, object]>([
  ['with interest', {}, { currentMonthlyPayment: 860.67, projectedTotalCost: 10_327.96, projectedPayoffDate: '2027-06' }],
  [
    'at 0 %',
    { phases: [{ ...table.phases[0], periods: [{ rate: 0 }] }] },
    { currentMonthlyPayment: 833.34, projectedTotalCost: 10_000, totalInterestRemaining: 0, projectedPayoffDate: '2027-06' },
  ],
  [
    'entered years late',
    { phases: [{ ...table.phases[0], startDay: makeDay(2020, 1, 1), months: 120 }] },
    { status: 'active', currentMonthlyPayment: 111.03, contractualEndDate: '2030-01', projectedPayoffDate: '2030-01' },
  ],
  [
    'in its last month',
    { phases: [{ ...table.phases[0], startDay: makeDay(2025, 6, 20), periods: [{ rate: 0 }] }] },
    { currentMonthlyPayment: 833.26, currentOutstandingBalance: 833.26 },
  ],
])('a loan %s', (_what, changes, expected) => {
  expect(loanFigures([knowLoan({ ...table, ...changes }, [], TODAY)], TODAY).summary).toMatchObject(expected);
});

test('loans count together month by month, with one that is spoken of by name when its payments sink it', () => {
  const short = { day: makeDay(2026, 5, 10), pence: 100 };
  const old: Loan = { ...table, id: 2, name: 'House', phases: [{ ...table.phases[0], startDay: makeDay(2026, 2, 1), months: 24 }] };
  const loans = [knowLoan(table, [], TODAY), knowLoan(old, [short], TODAY)];
  const [one, two, both] = [loanFigures([loans[0]], TODAY), loanFigures([loans[1]], TODAY), loanFigures(loans, TODAY)];
  expect(both.summary.currentOutstandingBalance).toBeCloseTo(
    one.summary.currentOutstandingBalance + two.summary.currentOutstandingBalance,
    6,
  );
  expect(both.computed.interestRates).toEqual([]);
  expect(both.computed.schedule[4].remainingBalance).toBeCloseTo(10_000 + two.computed.schedule[4].remainingBalance, 6);
  expect(two.computed.repaySchedule).toEqual([
    expect.objectContaining({ date: '2026-05', name: 'House', isNegAmort: true, totalPayment: 1 }),
  ]);
});
