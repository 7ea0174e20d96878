import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import Fastify, { type FastifyInstance } from 'fastify';
import { changeMigrations, Changes } from './changes';
import { compressLargeReplies } from './compression';
import type { Field, ServerContext } from './context';
import { openStore } from './database';
import { DayTurn, dayTurnMigrations } from './dayTurn';
import { documentMigrations } from './documents';
import { EventStreams } from './eventStreams';
import { outboxMail, type Mail } from './mail';
import { answerPageOnly, PAGE_ORIGINS } from './pageOrigin';
import { repeat } from './repeat';
import type { Authenticate } from './routes';
import { Routes } from './routes';

const MAX_BODY_BYTES = 5 * 1024 * 1024;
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
  https?: { key: string; cert: string };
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
  const migrations = [...coreMigrations, ...options.fields.flatMap((field) => field.migrations)];
  const store = openStore(options.databaseFile, migrations);
  const streams = new EventStreams();
  const changes = new Changes(store, streams);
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
    pageOrigins,
    now,
    dataFolder,
  };

  const server = createServer(options.https);
  answerPageOnly(server, pageOrigins);
  compressLargeReplies(server);
  server.get('/generate_204', (_request, reply) => reply.code(204).send());
  const routes = new Routes(server, context, options.authenticate(context));
  for (const field of options.fields) field.routes(routes, context);

  repeat(server, DAY_CHECK_MS, () => streams.users().forEach((userId) => context.days.note(userId)));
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

function createServer(https?: { key: string; cert: string }): FastifyInstance {
  const server = Fastify({
    bodyLimit: MAX_BODY_BYTES,
    forceCloseConnections: true,
    ...(https ? { https } : {}),
  }) as unknown as FastifyInstance;

  // Clients name the type also on requests without a body.
  const parseJson = server.getDefaultJsonParser('error', 'error');
  server.removeContentTypeParser('application/json');
  server.addContentTypeParser<string>('application/json', { parseAs: 'string' }, (request, body, done) =>
    body === '' ? done(null, {}) : parseJson(request, body, done),
  );
  server.setNotFoundHandler((_request, reply) => reply.code(404).send({ success: false, message: 'Not found' }));
  server.setErrorHandler((error: Error & { statusCode?: number }, _request, reply) => {
    const status = error.statusCode ?? 500;
    if (status >= 500) console.error('Request failed:', error);
    const message = status >= 500 ? 'Something went wrong on the server. Please try again.' : error.message;
    return reply.code(status).send({ success: false, message });
  });
  return server;
}
