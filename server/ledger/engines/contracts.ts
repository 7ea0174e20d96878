import { addDays, addMonths, dateOf, daysBetween, firstDayOfMonth, isWeekend, type Day } from '#domain/dates';
import { sumOf, type Pence } from '#domain/money';

export interface Payment {
  day: Day;
  pence: Pence;
}

/** Payments to one merchant that carry on from each other, newest first. */
export interface Contract<Paid extends Payment = Payment> {
  payments: readonly Paid[];
  /** How many of them fall in a month. */
  perMonth: number;
}

const daysInMonth = 365.25 / 12;
/** By how many days weekends and holidays move what is paid by the month. */
const mostMoved = 5;
/** From one payment to the next. */
const steps = [
  { days: 7, months: 0, moved: 1 },
  { days: 14, months: 0, moved: 1 },
  { days: 0, months: 1, moved: mostMoved },
  { days: 28, months: 0, moved: 1 },
  ...[2, 3, 6, 12].map((months) => ({ days: 0, months, moved: mostMoved })),
].map((step) => ({ ...step, perMonth: 1 / (step.months || (step.days * 12) / 364) }));
/** Older payments may have kept another step. */
const looksBack = 6;
/** Months after which a new price belongs to a new contract: council tax is paid for ten months of the year. */
const longestBreak = 4;
/** By how many times a new price differs from the old one at most; more if it has come often, or if a bill differs each time. */
const mostChange = { price: 1.25, known: 2.5 };

function areAlike(payments: readonly Payment[], most = mostChange.price): boolean {
  const amounts = payments.map(({ pence }) => pence);
  return Math.max(...amounts) <= Math.min(...amounts) * most;
}

/** How many of these fall in a month; null if they don't lie steps apart. One in three may be left out. */
function perMonthOf(payments: readonly Payment[]): number | null {
  const days = payments.slice(0, looksBack).map(({ day }) => day);
  const step = steps.find((each) => {
    const places = days.map((day) => Math.round((daysBetween(day, days[0]) * each.perMonth) / daysInMonth));
    const gaps = places.slice(1).map((place, index) => place - places[index]);
    return (
      Math.min(...gaps) === 1 &&
      gaps.filter((gap) => gap > 1).length <= gaps.length / 3 &&
      places.every((place, index) => {
        const due = addDays(addMonths(days[0], -place * each.months), -place * each.days);
        return Math.abs(daysBetween(days[index], due)) <= each.moved;
      })
    );
  });
  return step?.perMonth ?? null;
}

/** Who has long kept a step goes on with it, even if a payment comes late or twice, or on other days from now on. */
function usualPerMonth(payments: readonly Payment[]): number | null {
  let perMonth = perMonthOf(payments);
  for (let later = 1; !perMonth && later <= looksBack && payments.length >= later + looksBack; later++)
    perMonth = perMonthOf(payments.slice(later, later + looksBack));
  return perMonth;
}

/**
 * What a merchant is paid again and again: each price that comes at its own times, month by month or more often, carried on by
 * the next price, and whatever is left if that keeps a step too. The rest is shopping. If something is left although all
 * payments together keep a step, they are one bill that differs each time.
 */
export function contractsOf<Paid extends Payment>(payments: readonly Paid[], fewest = 3): Contract<Paid>[] {
  const contracts: Paid[][] = [];
  for (const price of byPrice(payments)) {
    const first = price[price.length - 1];
    const isKnown = price.length >= fewest && (usualPerMonth(price) ?? 0) >= 1;
    const most = isKnown ? mostChange.known : mostChange.price;
    const comesAfter = ([latest]: readonly Paid[]) => latest.day < first.day && first.day < addMonths(latest.day, longestBreak);
    const carriesOn = (old: readonly Paid[]) => comesAfter(old) && areAlike([old[0], first], most) && perMonthOf([first, ...old]);
    const difference = ([latest]: readonly Paid[]) => Math.abs(latest.pence - first.pence);
    const [old] = contracts.filter(carriesOn).sort((one, other) => difference(one) - difference(other));
    if (old) old.unshift(...price);
    else if (isKnown) contracts.push(price);
  }
  const taken = new Set(contracts.flat());
  const isOther = (payment: Paid) => !taken.has(payment);
  const whole = payments.slice(0, looksBack).some(isOther) ? billOf(payments, fewest) : [];
  if (whole.length > 0) return whole;
  return [
    ...contracts.map((each) => ({ payments: each, perMonth: usualPerMonth(each) ?? 1 })),
    ...billOf(payments.filter(isOther), fewest),
  ];
}

function billOf<Paid extends Payment>(payments: readonly Paid[], fewest: number): Contract<Paid>[] {
  const recent = payments.slice(0, looksBack);
  const perMonth = recent.length < fewest ? null : perMonthOf(recent);
  return perMonth && areAlike(recent, recent.length > 4 ? mostChange.known : mostChange.price) ? [{ payments, perMonth }] : [];
}

/** The payments of each price, the oldest price first. Two of one price on one day are two contracts. */
function byPrice<Paid extends Payment>(payments: readonly Paid[]): Paid[][] {
  const prices = new Map<string, Paid[]>();
  for (const payment of payments) {
    let place = 0;
    while (prices.get(`${payment.pence} ${place}`)?.at(-1)?.day === payment.day) place++;
    const key = `${payment.pence} ${place}`;
    const known = prices.get(key);
    if (known) known.push(payment);
    else prices.set(key, [payment]);
  }
  return [...prices.values()].flatMap(byDate).sort((one, other) => one.at(-1)!.day - other.at(-1)!.day);
}

/** Two contracts of one price may be paid on two dates of the month. */
function byDate<Paid extends Payment>(price: Paid[]): Paid[][] {
  if (price.length < looksBack || perMonthOf(price)) return [price];
  const date = dateOf(price[0].day);
  const isOnDate = ({ day }: Paid): boolean => Math.abs(daysBetween(day, dueAbout(day, date))) <= mostMoved;
  const both = [price.filter(isOnDate), price.filter((payment) => !isOnDate(payment))];
  return both.every((each) => each.length >= looksBack / 2 && perMonthOf(each) === 1) ? both : [price];
}

/** Whether the next payment is so late that none will come. */
export function hasEnded({ payments: [latest], perMonth }: Contract, today: Day): boolean {
  const gap = daysInMonth / perMonth;
  return addDays(latest.day, Math.ceil(gap + Math.min(gap / 2, daysInMonth)) + 7) < today;
}

/** A price that stands counts as it is now; of a bill that differs each time it is the year's mean. */
export function costPerMonth({ payments, perMonth }: Contract): Pence {
  const [latest, last, before] = payments;
  const isPrice = perMonth < 1 / 6 || [last, before].some((one) => one?.pence === latest.pence) || (before && last.pence === before.pence);
  const year = payments.filter(({ day }) => day > addMonths(latest.day, -12)).map(({ pence }) => pence);
  return Math.round(perMonth * (isPrice ? latest.pence : sumOf(year) / year.length));
}

/** On which it is due after the latest payment, up to and with `end`. */
export function daysToCome({ payments, perMonth }: Contract, end: Day): Day[] {
  const recent = payments.slice(0, looksBack).map(({ day }) => day);
  const date = dateOfMost(recent);
  const next = (count: number): Day =>
    perMonth > 1
      ? addDays(recent[0], Math.round((count * daysInMonth) / perMonth))
      : dueAbout(addMonths(recent[0], Math.round(count / perMonth)), date);
  const days: Day[] = [];
  for (let day = next(1); day <= end; day = next(days.length + 1)) days.push(day);
  return days;
}

/** The date of the month that explains most of these days, weekends considered; the newest one's in doubt. */
function dateOfMost(days: readonly Day[]): number {
  const dates = days.map(dateOf);
  const explained = dates.map((date) => days.filter((day) => dueAbout(day, date) === day).length);
  return dates[explained.indexOf(Math.max(...explained))];
}

/** The working day nearest to this one on which something is paid that is due on a date of each month. */
function dueAbout(day: Day, date: number): Day {
  const distance = (other: Day): number => Math.abs(daysBetween(day, other));
  return [-1, 0, 1]
    .map((months) => addMonths(firstDayOfMonth(day), months))
    .map((first) => nextWorkingDay(Math.min(first + date - 1, addDays(addMonths(first, 1), -1))))
    .reduce((best, other) => (distance(other) < distance(best) ? other : best));
}

function nextWorkingDay(day: Day): Day {
  return isWeekend(day) ? nextWorkingDay(addDays(day, 1)) : day;
}
