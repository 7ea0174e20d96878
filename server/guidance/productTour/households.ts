import { addDays, dayOf, formatIsoDay, type Day } from '#domain/dates';
import type { ServerContext } from '#server/core/context';
import { Refusal } from '#server/core/refusal';
import { Household } from './household';

/** After that long without a question nobody is being shown around any more, and the memory is free again. */
const IDLE_MS = 15 * 60_000;

interface Guest {
  household: Promise<Household>;
  leaving: NodeJS.Timeout;
}

/** Opens the household when somebody asks for it. Its day is its name, so it can be opened again just as it was. */
export class Households {
  private readonly open = new Map<Day, Guest>();

  constructor(private readonly context: ServerContext) {}

  /** A tour that began before midnight goes on in yesterday's household. */
  of(id: unknown): Promise<Household> {
    const today = dayOf(this.context.now());
    const day = [today, addDays(today, -1)].find((each) => formatIsoDay(each) === id);
    if (!day) throw new Refusal('This tour is over. Please start it again.');
    return this.on(day);
  }

  on(day: Day): Promise<Household> {
    const known = this.open.get(day);
    if (known) {
      known.leaving.refresh();
      return known.household;
    }
    const household = Household.open(this.context, day);
    this.open.set(day, { household, leaving: setTimeout(() => void this.leave(day), IDLE_MS).unref() });
    // The next question tries again.
    household.catch(() => this.leave(day));
    return household;
  }

  async close(): Promise<void> {
    await Promise.all([...this.open.keys()].map((day) => this.leave(day)));
  }

  private async leave(day: Day): Promise<void> {
    const guest = this.open.get(day);
    this.open.delete(day);
    clearTimeout(guest?.leaving);
    await guest?.household.then(
      (household) => household.close(),
      () => {},
    );
  }
}
