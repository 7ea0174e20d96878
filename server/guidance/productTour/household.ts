import { setImmediate as nextTurn } from 'node:timers/promises';
import type { AnswerOf, RouteName } from '#domain/api/contract';
import { dateOf, monthOf, yearOf, type Day } from '#domain/dates';
import type { ApiReply } from '#domain/reply';
import { accounts } from '#server/accounts/accounts';
import { addSession, authenticate } from '#server/accounts/sessions';
import { addUser } from '#server/accounts/users';
import { activity } from '#server/activity/activityLog';
import { banks } from '#server/banks/banks';
import { brokerage } from '#server/brokerage/brokerage';
import { config } from '#server/config/config';
import { buildApp, type App } from '#server/core/app';
import type { Field, ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { seedDemo } from '#server/demo/seed';
import { cards } from '#server/ledger/cards';
import { ledger } from '#server/ledger/ledger';
import { merchantMap } from '#server/merchants/merchantMap';
import { budgets } from '#server/planning/budgets';
import { loans } from '#server/planning/loans/loans';
import { sinkingFunds } from '#server/planning/sinkingFunds';
import { monthlyReports } from '#server/reports/monthlyReports';

/** The fields that know of money. */
const fields: readonly Field[] = [
  accounts,
  activity,
  config,
  cards,
  merchantMap,
  budgets,
  sinkingFunds,
  ledger,
  loans,
  brokerage,
  // Reports look whether payments wait there. The household has linked none.
  { ...banks, routes() {} },
  monthlyReports,
];

interface Question {
  query?: Record<string, string>;
  body?: object;
}

/** The demo household on one day, with a server of its own in memory: what it answers is made as it is for any user. */
export class Household {
  private constructor(
    private readonly app: App,
    private readonly headers: Record<string, string>,
  ) {}

  /** Others get their answers between the steps, of which the longest takes about a tenth of a second. */
  static async open({ now, dataFolder }: ServerContext, today: Day): Promise<Household> {
    const lastMoment = new Date(yearOf(today), monthOf(today) - 1, dateOf(today), 23, 59);
    const app = buildApp({
      fields,
      authenticate,
      databaseFile: ':memory:',
      dataFolder,
      mail: { send: async () => {} },
      // Nobody waits for its reports by mail.
      verifiesEmail: true,
      // Whoever is shown around at midnight stays in the same household.
      now: () => new Date(Math.min(now().getTime(), lastMoment.getTime())),
    });
    await nextTurn();
    await app.server.ready();
    const { id } = addUser(app.context, { username: 'Tour', email: 'tour@example.org', passwordHash: '', emailVerified: false });
    await nextTurn();
    keepIdsApart(app.context.store);
    seedDemo(app.context, id);
    const { token, session } = addSession(app.context, id);
    return new Household(app, { cookie: `lumeto_auth=${token}`, 'x-csrf-token': session.csrfToken });
  }

  async ask<Name extends RouteName>(name: Name, { query = {}, body }: Question = {}): Promise<ApiReply & AnswerOf<Name>> {
    const [method, url] = name.split(' ') as ['GET' | 'POST', string];
    const reply = await this.app.server.inject({ method, url, query, headers: this.headers, payload: body });
    return reply.json();
  }

  close(): Promise<void> {
    return this.app.close();
  }
}

/** The page remembers things about rows by their ids, and must never take one of the household's for the user's. */
export function keepIdsApart(store: Store): void {
  const first = store.prepare('INSERT INTO sqlite_sequence (name, seq) VALUES (?, ?)');
  for (const table of ['ledger_entries', 'reserve_movements']) first.run(table, 1_000_000_000);
  // Loans are shown with their ids.
  first.run('loans', 9000);
}
