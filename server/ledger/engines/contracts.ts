import { SUBSCRIPTION } from '#domain/config';
import { addMonths, type Day } from '#domain/dates';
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

/** One that further payments may go on with. */
interface Open<Paid extends Payment> extends Contract<Paid> {
  payments: Paid[];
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
  const contracts: Open<Paid>[] = [];
  const firstDay = (price: Price<Paid>): Day => price.payments[price.payments.length - 1].day;
  for (const { payments: price, step } of prices.sort((one, other) => firstDay(one) - firstDay(other))) {
    let latest: Open<Paid> | undefined;
    for (const payment of price.toReversed()) {
      // A price that comes again stays with its contract, also if a payment comes late.
      latest = dueFor(payment, contracts, step ? MOST_CHANGE.known : MOST_CHANGE.new) ?? (step && latest);
      if (latest) latest.payments.unshift(payment);
      // Less often it may be chance: a lunch on each summer's holiday.
      else if (step && paymentsPerMonth(step) >= 1) contracts.push((latest = { payments: [payment], step }));
    }
  }
  return contracts;
}

/** What has another category is something else, whatever it costs. */
function pricesOf<Paid extends Payment>(payments: readonly Paid[], fewest: number): Price<Paid>[] {
  const categories = [...new Set(payments.map(({ category }) => category))];
  // One number for price and category is found much sooner than a text.
  const prices = groupBy(payments, ({ pence, category }) => pence * categories.length + categories.indexOf(category));
  const found = [...prices.values()]
    .map((price) => ({ payments: price, step: stepOf(price, fewest) }))
    .flatMap((price) => splitByDate(price, fewest));
  const shopping = found.flatMap((price) => (price.step ? [] : price.payments)).filter((payment) => !isSubscription(payment));
  return found.map((price) => (price.step && isByChance(price, shopping) ? { payments: price.payments } : price));
}

/** Where one mostly shops, something may cost the same once a month for a while. */
function isByChance({ payments }: Price<Payment>, shopping: readonly Payment[]): boolean {
  return payments.length < RECENT_PAYMENTS && shopping.filter(({ category }) => category === payments[0].category).length > payments.length;
}

/** The user says so. */
export const isSubscription = ({ category }: Payment): boolean => category?.trim().toLowerCase() === SUBSCRIPTION.toLowerCase();

/**
 * Several contracts may have one price, as a family's telephones do: each of them is paid month by month. One payment a year may
 * come besides, such as a deposit that is as much as the rent.
 */
function splitByDate<Paid extends Payment>(price: Price<Paid>, fewest: number): Price<Paid>[] {
  const { payments, step } = price;
  if (step?.days) return [price];
  const contracts: Open<Paid>[] = [];
  for (const payment of payments.toReversed()) {
    const contract = dueFor(payment, contracts);
    if (contract) contract.payments.unshift(payment);
    // Nobody has so many: one shops there.
    else if (contracts.push({ payments: [payment], step: everyMonths(1) }) > RECENT_PAYMENTS) return [price];
  }
  const monthly = contracts.filter((contract) => stepOf(contract.payments, fewest)?.months === 1);
  const besides = payments.length - sumOf(monthly.map((contract) => contract.payments.length));
  if (besides > Math.ceil(payments.length / 12)) return [price];
  return monthly.length > 1 ? monthly : [{ payments, step: step ?? monthly[0]?.step }];
}

/** The contract that a payment goes on with: due by then, for the same thing, of the nearest price, and waiting longest for it. */
function dueFor<Paid extends Payment>(payment: Paid, contracts: readonly Open<Paid>[], most = 1): Open<Paid> | undefined {
  const change = ({ payments: [latest] }: Open<Paid>): number => Math.abs(payment.pence - latest.pence);
  return contracts
    .filter(
      ({ payments: [latest], step }) =>
        isNext(latest.day, payment.day, step) && latest.category === payment.category && areAlike([latest, payment], most),
    )
    .sort((one, other) => change(one) - change(other) || one.payments[0].day - other.payments[0].day)[0];
}

/** All of these as one contract, if they keep its days. */
function billOf<Paid extends Payment>(payments: readonly Paid[], fewest: number): Contract<Paid>[] {
  const recent = payments.slice(0, RECENT_PAYMENTS);
  const step = stepOf(recent, fewest);
  if (!step) return [];
  // The week's shopping keeps its day, but never costs the same again, and seldom about as much for long.
  const comesAgain = new Set(recent.map(({ pence }) => pence)).size < recent.length;
  // Few payments may come about monthly by chance.
  const most = recent.length > 3 && (step.months || comesAgain) ? MOST_CHANGE.known : MOST_CHANGE.new;
  return areAlike(recent, most) ? [{ payments, step }] : [];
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

/** A price that seldom changes stands as it is now; else it is the year's mean. */
export function priceOf({ payments, step }: Contract): Pence {
  const recent = payments.slice(0, RECENT_PAYMENTS).map(({ pence }) => pence);
  const changes = recent.filter((pence, index) => index > 0 && pence !== recent[index - 1]).length;
  const year = payments.slice(0, Math.ceil(12 * paymentsPerMonth(step))).map(({ pence }) => pence);
  const isNewPrice = changes === 1 && areAlike(payments.slice(0, 2), MOST_CHANGE.new);
  return isNewPrice || changes < recent.length / 2 ? recent[0] : sumOf(year) / year.length;
}

export const costPerMonth = (contract: Contract): Pence => Math.round(priceOf(contract) * paymentsPerMonth(contract.step));
