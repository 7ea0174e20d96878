import type { QemEvent } from '#domain/usage';
import { usageHash } from '#server/accounts/users';
import type { ServerContext } from '#server/core/context';
import type { Migration } from '#server/core/database';
import { DAY_MS } from '#server/core/time';

/** Longer than an application may hold back an event, so that none is taken twice. */
const KEPT_DAYS = 30;

export const usageMigrations: Migration[] = [
  {
    name: 'usage-1',
    sql: `CREATE TABLE usage_events (
            event_id TEXT PRIMARY KEY,
            received_at TEXT NOT NULL,
            event TEXT NOT NULL
          ) STRICT, WITHOUT ROWID;`,
  },
  {
    name: 'usage-2-senders',
    // No application has sent any events yet.
    sql: `ALTER TABLE usage_events ADD COLUMN sender_hash TEXT NOT NULL DEFAULT '';
          CREATE INDEX usage_events_by_sender ON usage_events (sender_hash);
          CREATE INDEX usage_events_by_time ON usage_events (received_at);`,
  },
];

/** Takes each event once, and none that speaks for another account. */
export class UsageEvents {
  /** A hash doesn't lead back to its account, so every account's is worked out, once. */
  readonly #accountHashes = new Set<string>();
  #lastAccount = 0;

  constructor(private readonly context: ServerContext) {}

  keep(userId: number, events: readonly QemEvent[]): void {
    const { store, now } = this.context;
    const sender = usageHash(this.context, userId);
    const time = now();
    store.transaction(() => {
      const insert = store.prepare('INSERT OR IGNORE INTO usage_events (event_id, received_at, event, sender_hash) VALUES (?, ?, ?, ?)');
      for (const event of events)
        if (event.user_id_hash === sender || !this.#isAccount(event.user_id_hash))
          insert.run(event.event_id, time.toISOString(), JSON.stringify(event), sender);
      store.prepare('DELETE FROM usage_events WHERE received_at < ?').run(new Date(time.getTime() - KEPT_DAYS * DAY_MS).toISOString());
    })();
  }

  #isAccount(hash: string): boolean {
    const added = this.context.store.prepare('SELECT id FROM users WHERE id > ? ORDER BY id').pluck().all(this.#lastAccount) as number[];
    for (const id of added) this.#accountHashes.add(usageHash(this.context, id));
    this.#lastAccount = added.at(-1) ?? this.#lastAccount;
    return this.#accountHashes.has(hash);
  }
}

/** Drops all that an account has sent, also what it sent before it had signed in. */
export function forgetUsage(context: ServerContext, userId: number): void {
  context.store.prepare('DELETE FROM usage_events WHERE sender_hash = ?').run(usageHash(context, userId));
}
