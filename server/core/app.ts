import Fastify, { type FastifyInstance } from 'fastify';
import type { Authenticate } from './routes';
import { Routes } from './routes';
import { changeMigrations, Changes } from './changes';
import type { Field, ServerContext } from './context';
import { openStore } from './database';
import { EventStreams } from './eventStreams';

const MAX_BODY_BYTES = 5 * 1024 * 1024;

export interface AppOptions {
  fields: readonly Field[];
  authenticate: (context: ServerContext) => Authenticate;
  databaseFile: string;
  dataFolder: string;
  now?: () => Date;
  https?: { key: string; cert: string };
}

export interface App {
  server: FastifyInstance;
  context: ServerContext;
  close(): Promise<void>;
}

/** Puts the fields together into one server; it does not listen yet. */
export function buildApp(options: AppOptions): App {
  const store = openStore(options.databaseFile, [...changeMigrations, ...options.fields.flatMap((field) => field.migrations)]);
  const streams = new EventStreams();
  const context: ServerContext = {
    store,
    streams,
    changes: new Changes(store, streams),
    now: options.now ?? (() => new Date()),
    dataFolder: options.dataFolder,
  };
  const server = Fastify({
    bodyLimit: MAX_BODY_BYTES,
    forceCloseConnections: true,
    ...(options.https ? { https: options.https } : {}),
  }) as unknown as FastifyInstance;

  server.setNotFoundHandler((_request, reply) => reply.code(404).send({ success: false, message: 'Not found' }));
  server.setErrorHandler((error: Error & { statusCode?: number }, _request, reply) => {
    const status = error.statusCode ?? 500;
    if (status >= 500) console.error('Request failed:', error);
    return reply.code(status).send({ success: false, message: status >= 500 ? 'Something went wrong on the server. Please try again.' : error.message });
  });
  server.get('/generate_204', (_request, reply) => reply.code(204).send());

  const routes = new Routes(server, context, options.authenticate(context));
  for (const field of options.fields) field.routes(routes, context);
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
