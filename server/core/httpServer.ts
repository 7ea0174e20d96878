import Fastify, { type FastifyInstance, type FastifyReply } from 'fastify';

const MAX_BODY_BYTES = 5 * 1024 * 1024;

interface HttpOptions {
  https?: { key: string; cert: string };
  /** Words for the user about a failure that they can do something about. */
  explain(error: unknown): string | null;
}

/** Speaks JSON, whatever it is asked. */
export function createServer({ https, explain }: HttpOptions): FastifyInstance {
  const refuse = (error: Error & { statusCode?: number }, reply: FastifyReply) => {
    const status = error.statusCode ?? 500;
    if (status >= 500) console.error('Request failed:', error);
    if (status < 500) return reply.code(status).send({ success: false, message: error.message });
    const trouble = explain(error);
    const words = trouble
      ? { message: trouble, code: 'SERVER_TROUBLE' }
      : { message: 'Something went wrong on the server. Please try again.' };
    return reply.code(status).send({ success: false, ...words });
  };
  const server = Fastify({
    bodyLimit: MAX_BODY_BYTES,
    forceCloseConnections: true,
    // For addresses that can't even be read.
    frameworkErrors: (error, _request, reply) => void refuse(error, reply as unknown as FastifyReply),
    ...(https ? { https } : {}),
  }) as unknown as FastifyInstance;

  // Clients name the type also on requests without a body.
  const parseJson = server.getDefaultJsonParser('error', 'error');
  server.removeContentTypeParser('application/json');
  server.addContentTypeParser<string>('application/json', { parseAs: 'string' }, (request, body, done) =>
    body === '' ? done(null, {}) : parseJson(request, body, done),
  );
  server.setNotFoundHandler((_request, reply) => reply.code(404).send({ success: false, message: 'Not found' }));
  server.setErrorHandler((error: Error, _request, reply) => refuse(error, reply));
  return server;
}
