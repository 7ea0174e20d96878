import { expect, test } from 'vitest';
import { addDays, addMonths, daysBetween, isWeekend, makeDay, type Day } from '#domain/dates';
import { holidayName } from '#domain/markets/holidays';
import type { Loan } from './agreement';
import { loanSchedule, outstandingOn, surplusOf, type LoanPaymentRecord } from './schedule';
import { loanState } from './state';

/** Numbers that look random and are the same each time. */
function dice(seed: number): (sides: number) => number {
  let state = seed * 2_654_435_761 + 12_345;
  return (sides) => {
    state = (Math.imul(state ^ (state >>> 15), 2_246_822_519) + 3_266_489_917) >>> 0;
    return (state >>> 3) % sides;
  };
}

interface Lent {
  pence: number;
  rate: number;
  months: number;
  start: Day;
  /** The lender counts the interest of days; else a month's with each instalment, whenever the first one comes. */
  isByDay: boolean;
  /** Days until the first instalment. */
  wait: number;
}

/** What the lender asks for, booked on the next working day, with what is left after each. */
function lendersPayments({ pence, rate, months, start, isByDay, wait }: Lent): (LoanPaymentRecord & { left: number })[] {
  const days = Array.from({ length: months }, (_, index) => {
    let day = addMonths(addDays(start, wait), index);
    while (isWeekend(day) || holidayName('UK', day)) day = addDays(day, 1);
    return day;
  });
  const growth = days.map((day, index) => 1 + (isByDay ? (rate * daysBetween(days[index - 1] ?? start, day)) / 365 : rate / 12));
  // The level payment that leaves nothing, but for the pennies of the last.
  const worthOfAll = growth.reduceRight((worth, factor) => (worth + 1) / factor, 0);
  let left = pence;
  return days.map((day, index) => {
    const owed = Math.round(left * growth[index]);
    const paid = index === months - 1 ? owed : Math.round(pence / worthOfAll);
    left = owed - paid;
    return { day, pence: paid, left };
  });
}

function agreementOf({ rate }: Lent, startDay: Day, pence: number, months: number): Loan {
  const phases = [{ id: 1, startDay, months, periods: [{ rate }] }];
  return { id: 1, name: 'Loan', pence, depositPence: 0, overpaymentMode: 'REDUCE_TERM', phases, enteredDay: startDay };
}

test.each([
  ['entered when it begins', false],
  ['entered later, with that day’s balance', true],
])('a loan %s ends with its lender’s last payment, however interest is counted and whenever the first one comes', (_when, isLater) => {
  for (let seed = 1; seed <= 400; seed++) {
    const roll = dice(seed);
    const start = makeDay(2018 + roll(6), 1 + roll(12), 1 + roll(28));
    const lent: Lent = {
      pence: 100_000 + roll(3_000_000),
      rate: [0, 0.02, 0.049, 0.09, 0.149][roll(5)],
      months: 6 + roll(54),
      start: seed % 5 === 0 ? addDays(addMonths(start - (start % 100) + 1, 1), -1) : start,
      isByDay: roll(2) === 0,
      wait: 10 + roll(51),
    };
    const all = lendersPayments(lent);
    const paidBefore = isLater ? 1 + roll(lent.months - 3) : 0;
    const payments = all.slice(paidBefore);
    const { day: lastPaid, left } = all[paidBefore - 1] ?? { day: lent.start, left: lent.pence };
    const entered = isLater ? addDays(lastPaid, 1 + roll(daysBetween(lastPaid, payments[0].day) - 1)) : lent.start;
    const loan = agreementOf(lent, entered, left, payments.length);

    payments.forEach(({ day, left: owedThere }, index) => {
      // The first and last ones decide; of those between some will do.
      if (index > 2 && index < payments.length - 2 && index % 7 !== 0) return;
      const what = `${seed}: payment ${index + 1} of ${payments.length} on ${day}`;
      const made = payments.slice(0, index + 1);
      const schedule = loanSchedule(loan, made, day);
      expect(loanState(loan, made.slice(0, -1), day).status, `${what}, before`).toBe('active');
      expect([loanState(loan, made, day, schedule).status, surplusOf(schedule)], what).toEqual([owedThere > 0 ? 'active' : 'archived', 0]);
      // Months here, days there: never more apart than a month's interest, and what that has borne since.
      const most = ((loan.pence * lent.rate) / 12) * 1.2 * (1 + lent.rate / 12) ** index + index + 1;
      expect(Math.abs(outstandingOn(loan, made, schedule, day) - owedThere), what).toBeLessThanOrEqual(most);
    });
  }
});

const late: Lent = { pence: 120_000, rate: 0, months: 12, start: 20260306, isByDay: true, wait: 56 };

test('a loan whose lender lets a whole month pass first has all of its instalments', () => {
  const loan = agreementOf(late, late.start, late.pence, late.months);
  const owed = lendersPayments(late).map(
    ({ day }, index, payments) => loanState(loan, payments.slice(0, index + 1), day).currentOutstandingBalance,
  );
  expect(owed).toEqual([1100, 1000, 900, 800, 700, 600, 500, 400, 300, 200, 100, 0]);
  const enteredLater = { ...loan, enteredDay: 20260420 };
  expect(loanState(enteredLater, [{ day: 20260506, pence: 10_000 }], 20260506).currentOutstandingBalance, 'April’s was paid before').toBe(
    1000,
  );
});

test('an instalment of the month’s first days that a weekend moves is not overdue, and a missed one is', () => {
  const loan = agreementOf(late, 20260131, 120_000, 6);
  const payments = [20260305, 20260407, 20260505, 20260605, 20260706].map((day) => ({ day, pence: 20_000 }));
  const on = (today: Day) => loanState(loan, payments, today).status;
  expect([on(20260806), on(20260810), on(20260811)]).toEqual(['active', 'active', 'overdue']);
});

test('what is paid beside the instalments in a loan’s first days lowers its debt, also where those come at the months’ ends', () => {
  const loan = agreementOf(late, 20261001, 120_000, 12);
  const payments = [
    { day: 20261004, pence: 30_000, overpaidPence: 30_000 },
    ...[20261030, 20261130].map((day) => ({ day, pence: 10_000 })),
  ];
  expect(loanState(loan, payments, 20261130).currentOutstandingBalance).toBe(700);
});

test('deleting the payment of a loan’s first month leaves it as it was before, and later makes nobody richer', () => {
  const [today, days] = [20260315, [20260128, 20260228]];
  const mortgage = agreementOf({ ...late, rate: 0.045 }, 20260101, 18_000_000, 300);
  const payments = days.map((day) => ({ day, pence: 100_050 }));
  const worth = (loan: Loan, made: LoanPaymentRecord[]) =>
    -outstandingOn(loan, made, loanSchedule(loan, made, today), today) - 100_050 * made.length;
  const recordedFrom = 2026 * 12;
  expect(loanState({ ...mortgage, recordedFrom }, [], 20260131).currentOutstandingBalance).toBe(180_000);
  expect(worth({ ...mortgage, recordedFrom }, payments.slice(1))).toBeLessThanOrEqual(worth(mortgage, payments));
});

test.each([
  ['days', 20270103, 20270109],
  ['a day before the next one', 20270103, 20270202],
  ['over the new year', 20261228, 20270105],
])('a running loan that is entered from its last instalment on, %s later, owes what its lender says', (_when, lastPaid, enteredDay) => {
  const lent = { ...late, rate: 0.024, isByDay: false };
  const loan = { ...agreementOf(lent, lastPaid, 11_800_000, 242), enteredDay };
  const payments = [1, 2, 3].map((month) => ({ day: addMonths(lastPaid, month), pence: 61_520 }));
  const owedOn = (day: Day, known: LoanPaymentRecord[]) => outstandingOn(loan, known, loanSchedule(loan, known, day), day);
  const owed = [enteredDay, ...payments.map(({ day }) => day)].map((day, made) => owedOn(day, payments.slice(0, made)));
  expect(owed).toEqual([11_800_000, 11_762_080, 11_724_084, 11_686_012]);
  expect(owedOn(payments[1].day, payments.slice(1, 2)), 'the first one isn’t in the ledger, and counts as agreed').toBe(11_724_047);
});
