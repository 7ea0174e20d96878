import type { BankTransaction } from '#server/bankPayments/bankRecord';
import type { ServerContext } from '#server/core/context';
import type { Migration } from '#server/core/database';
import { DAY_MS } from '#server/core/time';
import { BankReadError } from '../aggregator';

export const whimMigrations: Migration[] = [
  {
    name: 'bank-sandbox-2',
    sql: `CREATE TABLE sandbox_whims (
            account_id TEXT PRIMARY KEY,
            mood TEXT NOT NULL DEFAULT 'well',
            id_round INTEGER NOT NULL DEFAULT 0,
            payments TEXT NOT NULL DEFAULT '[]'
          ) STRICT;
          CREATE TABLE sandbox_calendar (days_ahead INTEGER NOT NULL) STRICT;
          INSERT INTO sandbox_calendar VALUES (0);`,
  },
];

/** `ended` comes true at the next reading, and not again. */
export type Mood = 'well' | 'limited' | 'unavailable' | 'ended';

/** A payment that somebody has made up on the stage. */
export type StagedPayment = BankTransaction & { id: string };

interface Whims {
  mood: Mood;
  /** Raised whenever the bank gives all payments new ids. */
  idRound: number;
  payments: StagedPayment[];
}

/** What made-up accounts have been told to do beside their usual life. */
export class SandboxWhims {
  constructor(private readonly context: ServerContext) {}

  /** The banks' calendar runs ahead of the server's by the days that were let pass. */
  now(): Date {
    const days = this.context.store.prepare('SELECT days_ahead FROM sandbox_calendar').pluck().get() as number;
    return new Date(this.context.now().getTime() + days * DAY_MS);
  }

  passDays(days: number): void {
    this.context.store.prepare('UPDATE sandbox_calendar SET days_ahead = days_ahead + ?').run(days);
  }

  read(accountId: string): Whims {
    const row = this.context.store
      .prepare('SELECT mood, id_round AS idRound, payments FROM sandbox_whims WHERE account_id = ?')
      .get(accountId) as (Omit<Whims, 'payments'> & { payments: string }) | undefined;
    return row ? { ...row, payments: JSON.parse(row.payments) } : { mood: 'well', idRound: 0, payments: [] };
  }

  change(accountId: string, change: Partial<Whims>): void {
    const { mood, idRound, payments } = { ...this.read(accountId), ...change };
    this.context.store
      .prepare('INSERT OR REPLACE INTO sandbox_whims (account_id, mood, id_round, payments) VALUES (?, ?, ?, ?)')
      .run(accountId, mood, idRound, JSON.stringify(payments));
  }

  /** What the bank answers in its present mood. */
  apply(accountId: string, usual: readonly BankTransaction[]): BankTransaction[] {
    const { mood, idRound, payments } = this.read(accountId);
    if (mood === 'limited')
      throw new BankReadError('limited', 'The bank answers four times a day.', new Date(this.context.now().getTime() + DAY_MS / 4));
    if (mood === 'unavailable')
      throw new BankReadError('unavailable', 'The bank is being maintained.', new Date(this.context.now().getTime() + DAY_MS / 8));
    if (mood === 'ended') {
      this.change(accountId, { mood: 'well' });
      throw new BankReadError('ended', 'The consent holds no more.');
    }
    return [...usual, ...payments].map((payment) => (idRound > 0 ? { ...payment, id: `${payment.id}-round-${idRound}` } : payment));
  }
}
