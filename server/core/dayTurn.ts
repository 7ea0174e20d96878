import type { ResourceName } from '#domain/resources';
import type { Changes } from './changes';
import type { Migration, Store } from './database';
import { SpareWrites } from './spareWrites';

/** Loan balances, interest and the month's figures change with the calendar alone. */
const RESOURCES_OF_THE_DAY: readonly ResourceName[] = ['loans', 'restEasy', 'transactions'];

export const dayTurnMigrations: Migration[] = [
  {
    name: 'core-2-days',
    sql: 'CREATE TABLE user_days (user_id INTEGER PRIMARY KEY, day TEXT NOT NULL) STRICT;',
  },
];

/** Clients keep replies until a version rises, so each new day has to raise some. */
export class DayTurn {
  private readonly seen = new Map<number, string>();
  private readonly writes = new SpareWrites();

  constructor(
    private readonly store: Store,
    private readonly changes: Changes,
    private readonly now: () => Date,
  ) {}

  note(userId: number): void {
    const day = this.now().toDateString();
    if (this.seen.get(userId) === day) return;
    this.writes.try(() => {
      this.turn(userId, day);
      this.seen.set(userId, day);
    });
  }

  private turn(userId: number, day: string): void {
    const last = this.store.prepare('SELECT day FROM user_days WHERE user_id = ?').get(userId) as { day: string } | undefined;
    if (last?.day === day) return;
    this.changes.commit(userId, (raise) => {
      this.store.prepare('INSERT OR REPLACE INTO user_days (user_id, day) VALUES (?, ?)').run(userId, day);
      if (last) raise(...RESOURCES_OF_THE_DAY);
    });
  }
}
