import { addMonths, type Day } from '#domain/dates';
import { sumOf, type Pence } from '#domain/money';
import { everyMonths, isNext, looksBack, paymentsPerMonth, stepOf, type Series } from './contractSteps';

export interface Payment {
  day: Day;
  pence: Pence;
  category?: string;
}

/** Payments to one merchant that carry on from each other, newest first. */
export interface Contract<Paid extends Payment = Payment> extends Series {
  payments: readonly Paid[];
}

/** By how many times the next payment may differ: one of a new price, and one of what has come often. */
const mostChange = { new: 1.25, known: 5 };

/**
 * What a merchant is paid again and again. A contract is a price that comes again on its days, and a new price carries it on.
 * What is left over is a bill that differs each time, if that keeps its days too. Everything else is shopping.
 */
export function contractsOf<Paid extends Payment>(payments: readonly Paid[], fewest = 3): Contract<Paid>[] {
  const contracts = pricesThatComeAgain(payments, fewest);
  const others = without(payments, contracts);
  // A bill that differs each time may come to the same sum now and then.
  const whole = payments.slice(0, looksBack).includes(others[0]) ? billOf(payments, fewest) : [];
  return whole.length > 0 ? whole : [...contracts, ...billOf(others, fewest), ...yearsPriceOf(others, contracts)];
}

export function without<Paid extends Payment>(payments: readonly Paid[], contracts: readonly Contract<Paid>[]): Paid[] {
  const taken = new Set(contracts.flatMap((contract) => contract.payments));
  return payments.filter((payment) => !taken.has(payment));
}

function pricesThatComeAgain<Paid extends Payment>(payments: readonly Paid[], fewest: number): Contract<Paid>[] {
  const contracts: Contract<Paid>[] = [];
  for (const price of pricesOf(payments)) {
    const step = price.length >= fewest ? stepOf(price) : undefined;
    const old = carriedOnBy(price, contracts, step ? mostChange.known : mostChange.new);
    if (old) old.payments = [...price, ...old.payments];
    // Less often it may be chance: a lunch on each summer's holiday.
    else if (step && paymentsPerMonth(step) >= 1) contracts.push({ payments: price, step });
  }
  return contracts;
}

/** The payments of each price, the oldest price first. What has another category is something else. */
function pricesOf<Paid extends Payment>(payments: readonly Paid[]): Paid[][] {
  const prices = new Map<string, Paid[]>();
  for (const payment of payments) {
    const key = `${payment.pence} ${payment.category}`;
    const known = prices.get(key);
    if (known) known.push(payment);
    else prices.set(key, [payment]);
  }
  return [...prices.values()].flatMap(splitByDate).sort((one, other) => one.at(-1)!.day - other.at(-1)!.day);
}

/** Two contracts of one price are paid on two dates of the month, or both on one. */
function splitByDate<Paid extends Payment>(price: Paid[]): Paid[][] {
  if (price.length < looksBack || stepOf(price)?.days) return [price];
  const [one, other]: Paid[][] = [[], []];
  for (const payment of price) {
    const isSame = one.length === 0 || isNext(payment.day, one.at(-1)!.day, everyMonths(1));
    (isSame ? one : other).push(payment);
  }
  return [one, other].every((each) => each.length >= looksBack / 2 && stepOf(each)?.months === 1) ? [one, other] : [price];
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
  const recent = payments.slice(0, looksBack);
  const step = recent.length >= fewest ? stepOf(recent) : undefined;
  // Few payments may come about monthly by chance, and the week's shopping keeps its day.
  const most = recent.length > 3 && step?.months ? mostChange.known : mostChange.new;
  return step && areAlike(recent, most) ? [{ payments, step }] : [];
}

/** Who pays by the month may pay for a year at once, and some months less. */
function yearsPriceOf<Paid extends Payment>(payments: readonly Paid[], contracts: readonly Contract<Paid>[]): Contract<Paid>[] {
  const isYears = (year: Paid) =>
    contracts.some(({ payments: [month], step }) => {
      const months = year.pence / month.pence;
      return step.months === 1 && year.category === month.category && months >= 6 && months <= 13;
    });
  const [year, ...others] = payments.filter((payment) => payment.day > addMonths(payments[0].day, -12) && isYears(payment));
  return year && others.length === 0 ? [{ payments: [year], step: everyMonths(12) }] : [];
}

function areAlike(payments: readonly Payment[], most: number): boolean {
  const amounts = payments.map(({ pence }) => pence);
  return Math.max(...amounts) <= Math.min(...amounts) * most;
}

/** A price that came twice of late stands as it is now; of a bill that differs each time it is the year's mean. */
export function priceOf({ payments, step }: Contract): Pence {
  const recent = payments.slice(0, 3).map(({ pence }) => pence);
  const year = payments.slice(0, Math.ceil(12 * paymentsPerMonth(step))).map(({ pence }) => pence);
  return new Set(recent).size < recent.length ? recent[0] : sumOf(year) / year.length;
}

export const costPerMonth = (contract: Contract): Pence => Math.round(priceOf(contract) * paymentsPerMonth(contract.step));
