import Fastify, { type FastifyInstance, type FastifyReply } from 'fastify';
import { writeReply } from './replyText';

const MAX_BODY_BYTES = 5 * 1024 * 1024;
const DEEPEST = 100;

interface HttpOptions {
  https?: { key: string; cert: string };
  /** Words for the user about a failure that they can do something about. */
  explain(error: unknown): string | null;
}

/**
 * Lets everybody read any part of a request as a number or a text, whatever a hand-made one has there: a member named
 * "toString" would fail them, and so would the stack where lists are nested without end. False for the latter.
 */
function isReadable(body: unknown): boolean {
  let level: Record<string, unknown>[] = [{ body }];
  for (let depth = 0; level.length > 0; depth += 1) {
    if (depth > DEEPEST) return false;
    const next: typeof level = [];
    for (const part of level)
      for (const name in part) {
        const value = part[name];
        if (typeof value === 'object' && value !== null) next.push(value as Record<string, unknown>);
        if (name === 'toString' || name === 'valueOf') Object.defineProperty(part, Symbol.toPrimitive, { value: () => Number.NaN });
      }
    level = next;
  }
  return true;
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

  server.setReplySerializer((reply) => writeReply(reply as object));
  // Clients name the type also on requests without a body.
  const parseJson = server.getDefaultJsonParser('error', 'error');
  server.removeContentTypeParser('application/json');
  server.addContentTypeParser<string>('application/json', { parseAs: 'string' }, (request, body, done) => {
    if (body === '') return done(null, {});
    void parseJson(request, body, (error, value) => {
      if (error || isReadable(value)) done(error, value);
      else done(Object.assign(new Error('This request is nested too deeply.'), { statusCode: 400 }));
    });
  });
  server.setNotFoundHandler((_request, reply) => reply.code(404).send({ success: false, message: 'Not found' }));
  server.setErrorHandler((error: Error, _request, reply) => refuse(error, reply));
  return server;
}
