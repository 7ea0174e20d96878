import type { BurnForecastInsight } from '#domain/budgets';
import { moneyText, type Pence } from '#domain/money';

export type BurnWords = Pick<BurnForecastInsight, 'state' | 'headline' | 'narrative'>;

interface RunningMonth {
  limit: Pence;
  /** By today. */
  spent: Pence;
  /** Entered for the days that are left, as instalments are. */
  due: Pence;
  date: number;
  monthName: string;
  /** By the end of the month, as it looks now. */
  expected: Pence;
  isByEarlierMonths: boolean;
  /** The date on which the limit was or will be reached; 0 for none. */
  reachedOn: number;
}

interface Spending {
  limit: Pence;
  spent: Pence;
  /** "October 2026", "2 months". */
  period: string;
}

const NEAR_LIMIT = 0.85;

function stateOf(spent: Pence, limit: Pence): BurnWords['state'] {
  if (spent <= 0) return 'idle';
  if (spent >= limit) return 'over';
  return spent >= limit * NEAR_LIMIT ? 'watch' : 'track';
}

/** What the budget graph says in words, with amounts in the user's currency. */
export function burnWords(currency: string) {
  const money = (pence: Pence): string => moneyText(pence, currency);
  const distance = (spent: Pence, limit: Pence): string =>
    spent === limit ? 'exactly on budget' : `${money(Math.abs(limit - spent))} ${spent > limit ? 'over' : 'under'} budget`;

  return {
    runningMonth({ limit, spent, due, date, monthName, expected, isByEarlierMonths, reachedOn }: RunningMonth): BurnWords {
      const outlook = `${isByEarlierMonths ? 'Going by earlier months,' : 'As it looks now,'} ${monthName} ends at ${money(expected)}.`;
      const runsOut = reachedOn > date;
      const later = due > 0 ? `, ${money(due)} due later` : '';
      return {
        state: stateOf(expected, limit),
        headline: runsOut ? `On course to run out on day ${reachedOn}` : `On course to finish ${distance(expected, limit)}`,
        narrative:
          reachedOn > 0 && !runsOut
            ? `The limit of ${money(limit)} was reached on day ${reachedOn}. ${outlook}`
            : `${money(spent)} of ${money(limit)} spent by day ${date}${later}. ${outlook}`,
      };
    },

    past({ limit, spent, period }: Spending): BurnWords {
      return {
        state: stateOf(spent, limit),
        headline: `Finished ${distance(spent, limit)}`,
        narrative: `${money(spent)} of ${money(limit)} spent in ${period}.`,
      };
    },

    /** Periods that aren't over yet, or haven't begun. */
    open({ limit, spent, period }: Spending): BurnWords {
      return {
        state: stateOf(spent, limit),
        headline: spent > limit ? `${money(spent - limit)} over budget` : `${money(limit - spent)} left to spend`,
        narrative: `${money(spent)} of ${money(limit)} spent or due in ${period}.`,
      };
    },

    /** A month that the ledger knows from a day in its middle on: what came before may have been most of it. */
    begun({ limit, spent }: Spending, since: string, isOver: boolean): BurnWords {
      const left = isOver ? `Your ledger begins on ${since}` : `${money(limit - spent)} left to spend`;
      return {
        state: stateOf(spent, limit),
        headline: spent > limit ? `${money(spent - limit)} over budget` : left,
        narrative: `${money(spent)} of ${money(limit)} spent, as far as your ledger knows.`,
      };
    },

    /** A month before the ledger’s first day. */
    unknown({ period }: Spending, since: string): BurnWords {
      return { state: 'idle', headline: `Your ledger begins on ${since}`, narrative: `It doesn’t know all that was spent in ${period}.` };
    },
  };
}
