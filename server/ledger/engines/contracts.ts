import { addMonths, daysBetween, type Day } from '#domain/dates';
import { groupBy } from '#domain/groupBy';
import { sumOf, type Pence } from '#domain/money';
import { everyMonths, isNext, RECENT_PAYMENTS, paymentsPerMonth, stepOf, type Series, type Step } from './contractSteps';

export interface Payment {
  day: Day;
  pence: Pence;
  category?: string;
}

/** Payments to one merchant that carry on from each other, newest first. */
export interface Contract<Paid extends Payment = Payment> extends Series {
  payments: readonly Paid[];
}

/** The payments of one price, newest first, and the step that they keep, if any. */
interface Price<Paid extends Payment> {
  payments: readonly Paid[];
  step?: Step;
}

/** By how many times the next payment may differ: one of a new price, and one of what has come often. */
const MOST_CHANGE = { new: 1.25, known: 5 };

/**
 * What a merchant is paid again and again. A contract is a price that comes again on its days, and a new price carries it on.
 * What is left over is a bill that differs each time, if that keeps its days too. Everything else is shopping.
 */
export function contractsOf<Paid extends Payment>(payments: readonly Paid[], fewest = 3): Contract<Paid>[] {
  const contracts = pricesThatComeAgain(payments, fewest);
  const others = without(payments, contracts);
  // With some of the latest left over, or two prices by the week, it may all be one bill that comes to the same sum now and then.
  const isDivided = payments.slice(0, RECENT_PAYMENTS).includes(others[0]) || Boolean(contracts[1]?.step.days);
  const whole = isDivided ? billOf(payments, fewest) : [];
  return whole.length > 0 ? whole : [...contracts, ...billOf(others, fewest), ...yearsPriceOf(others, contracts)];
}

export function without<Paid extends Payment>(payments: readonly Paid[], contracts: readonly Contract<Paid>[]): Paid[] {
  const taken = new Set(contracts.flatMap((contract) => contract.payments));
  return payments.filter((payment) => !taken.has(payment));
}

function pricesThatComeAgain<Paid extends Payment>(payments: readonly Paid[], fewest: number): Contract<Paid>[] {
  const prices = pricesOf(payments, fewest);
  // At most merchants one only shops.
  if (!prices.some(({ step }) => step)) return [];
  const contracts: Contract<Paid>[] = [];
  const firstDay = (price: Price<Paid>): Day => price.payments[price.payments.length - 1].day;
  for (const { payments: price, step } of prices.sort((one, other) => firstDay(one) - firstDay(other))) {
    // Two telephones may get dearer alike: each payment of a new price goes on with one of them.
    for (const part of step ? [price] : price.map((payment) => [payment]).reverse()) {
      const old = carriedOnBy(part, contracts, step ? MOST_CHANGE.known : MOST_CHANGE.new);
      if (old) old.payments = [...part, ...old.payments];
      // Less often it may be chance: a lunch on each summer's holiday.
      else if (step && paymentsPerMonth(step) >= 1) contracts.push({ payments: part, step });
    }
  }
  return contracts;
}

/** What has another category is something else, whatever it costs. */
function pricesOf<Paid extends Payment>(payments: readonly Paid[], fewest: number): Price<Paid>[] {
  const categories = [...new Set(payments.map(({ category }) => category))];
  // One number for price and category is found much sooner than a text.
  const prices = groupBy(payments, ({ pence, category }) => pence * categories.length + categories.indexOf(category));
  return [...prices.values()].map((price) => ({ payments: price, step: stepOf(price, fewest) })).flatMap(splitByDate);
}

/**
 * Several contracts may have one price, as a family's telephones do: each of them is paid month by month, about its own date. One
 * payment a year may come besides, such as a deposit that is as much as the rent.
 */
function splitByDate<Paid extends Payment>(price: Price<Paid>): Price<Paid>[] {
  const { payments, step } = price;
  if (step?.days) return [price];
  const rows: Paid[][] = [];
  for (const payment of payments.toReversed()) {
    const moved = ([latest]: Paid[]): number => Math.abs(daysBetween(addMonths(latest.day, 1), payment.day));
    const [row] = rows
      .filter(([latest]) => isNext(latest.day, payment.day, everyMonths(1)))
      .sort((one, other) => moved(one) - moved(other));
    if (row) row.unshift(payment);
    // Nobody has so many: one shops there.
    else if (rows.push([payment]) > RECENT_PAYMENTS) return [price];
  }
  const monthly = rows.map((row) => ({ payments: row, step: stepOf(row, RECENT_PAYMENTS / 2) })).filter((row) => row.step?.months === 1);
  const besides = payments.length - sumOf(monthly.map((row) => row.payments.length));
  if (besides > Math.ceil(payments.length / 12)) return [price];
  return monthly.length > 1 ? monthly : [{ payments, step: step ?? monthly[0]?.step }];
}

/** The contract that a new price goes on with: it comes on the next day due and for the same thing, and is the nearest one. */
function carriedOnBy<Old extends Contract>(price: readonly Payment[], contracts: readonly Old[], most: number): Old | undefined {
  const first = price[price.length - 1];
  const change = ({ payments: [latest] }: Old): number => Math.abs(first.pence - latest.pence);
  return contracts
    .filter(
      ({ payments: [latest], step }) =>
        isNext(latest.day, first.day, step) && latest.category === first.category && areAlike([latest, first], most),
    )
    .sort((one, other) => change(one) - change(other))[0];
}

/** All of these as one contract, if they keep its days. */
function billOf<Paid extends Payment>(payments: readonly Paid[], fewest: number): Contract<Paid>[] {
  const recent = payments.slice(0, RECENT_PAYMENTS);
  const step = stepOf(recent, fewest);
  // Few payments may come about monthly by chance, and the week's shopping keeps its day, but never costs the same again.
  const comesAgain = new Set(recent.map(({ pence }) => pence)).size < recent.length;
  const most = recent.length > 3 && (step?.months || comesAgain) ? MOST_CHANGE.known : MOST_CHANGE.new;
  return step && areAlike(recent, most) ? [{ payments, step }] : [];
}

/** Who pays by the month may pay for a year at once, and some months less. */
function yearsPriceOf<Paid extends Payment>(payments: readonly Paid[], contracts: readonly Contract<Paid>[]): Contract<Paid>[] {
  const isYears = (year: Paid) =>
    contracts.some(({ payments: [month], step }) => {
      const months = year.pence / month.pence;
      return step.months === 1 && year.category === month.category && months >= 6 && months <= 13;
    });
  const [year, ...others] = payments.filter((payment) => isYears(payment) && payment.day > addMonths(payments[0].day, -12));
  return year && others.length === 0 ? [{ payments: [year], step: everyMonths(12) }] : [];
}

function areAlike(payments: readonly Payment[], most: number): boolean {
  const amounts = payments.map(({ pence }) => pence);
  return Math.max(...amounts) <= Math.min(...amounts) * most;
}

/** A price that came twice of late stands as it is now, and by the week one that seldom changes; else it is the year's mean. */
export function priceOf({ payments, step }: Contract): Pence {
  const recent = payments.slice(0, step.days ? RECENT_PAYMENTS : 3).map(({ pence }) => pence);
  const changes = recent.filter((pence, index) => index > 0 && pence !== recent[index - 1]).length;
  const stands = step.days ? changes < recent.length / 2 : new Set(recent).size < recent.length;
  const year = payments.slice(0, Math.ceil(12 * paymentsPerMonth(step))).map(({ pence }) => pence);
  return stands ? recent[0] : sumOf(year) / year.length;
}

export const costPerMonth = (contract: Contract): Pence => Math.round(priceOf(contract) * paymentsPerMonth(contract.step));
