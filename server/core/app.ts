import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import type { FastifyInstance } from 'fastify';
import { PlainDoor } from '../consent/plainDoor';
import { buildNumber } from './buildNumber';
import { changeMigrations, Changes } from './changes';
import { compressLargeReplies } from './compression';
import type { Field, ServerContext } from './context';
import { inOrder, openStore } from './database';
import { DayTurn, dayTurnMigrations } from './dayTurn';
import { documentMigrations } from './documents';
import { EventStreams } from './eventStreams';
import { createServer } from './httpServer';
import { outboxMail, type Mail } from './mail';
import { answerPageOnly, PAGE_ORIGINS } from './pageOrigin';
import { repeat } from './repeat';
import type { Authenticate } from './routes';
import { Routes } from './routes';
import { followTimeZone } from './time';
import { explainTrouble, isDamage } from './trouble';

const DAY_CHECK_MS = 60_000;

export interface AppOptions {
  fields: readonly Field[];
  authenticate: (context: ServerContext) => Authenticate;
  databaseFile: string;
  dataFolder: string;
  now?: () => Date;
  mail?: Mail;
  verifiesEmail?: boolean;
  passwordWork?: number;
  secret?: Buffer;
  pageOrigins?: readonly string[];
  isStage?: boolean;
  /** Another number for every version of the server. */
  build?: number;
  https?: { key: string; cert: string };
  /** The database has failed before, so all of it is looked at first. */
  isSuspect?: boolean;
  /** This version takes over again from a newer one that never got up. */
  hasGoneBack?: boolean;
  onDamage?: (error: unknown) => void;
}

export interface App {
  server: FastifyInstance;
  context: ServerContext;
  close(): Promise<void>;
}

/** Puts the fields together into one server; it does not listen yet. */
export function buildApp(options: AppOptions): App {
  const { now = () => new Date(), pageOrigins = PAGE_ORIGINS, dataFolder } = options;
  const coreMigrations = [...changeMigrations, ...dayTurnMigrations, ...documentMigrations];
  const migrations = inOrder([...coreMigrations, ...options.fields.flatMap((field) => field.migrations)]);
  const { databaseFile, isSuspect, hasGoneBack } = options;
  const store = openStore(databaseFile, migrations, { isSuspect, hasGoneBack });
  const streams = new EventStreams();
  const changes = new Changes(store, streams, options.build ?? buildNumber);
  const server = createServer({
    https: options.https,
    explain(error) {
      if (isDamage(error)) options.onDamage?.(error);
      return explainTrouble(error, databaseFile);
    },
  });
  const context: ServerContext = {
    store,
    streams,
    changes,
    days: new DayTurn(store, changes, now),
    mail: options.mail ?? outboxMail(join(dataFolder, 'outbox'), (file) => console.log(`A message waits in ${file}`)),
    verifiesEmail: options.verifiesEmail ?? false,
    passwordWork: options.passwordWork ?? 15,
    secret: options.secret ?? randomBytes(32),
    farewells: [],
    currencyFollowers: [],
    door: new PlainDoor(server),
    isStage: options.isStage ?? false,
    pageOrigins,
    now,
    dataFolder,
  };

  answerPageOnly(server, pageOrigins);
  compressLargeReplies(server);
  server.get('/generate_204', (_request, reply) => reply.code(204).send());
  const routes = new Routes(server, context, options.authenticate(context));
  for (const field of options.fields) field.routes(routes, context);

  repeat(server, DAY_CHECK_MS, () => {
    followTimeZone();
    streams.users().forEach((userId) => context.days.note(userId));
  });
  return {
    server,
    context,
    async close() {
      streams.close();
      await server.close();
      store.close();
    },
  };
}
