import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import type { Raise } from './changes';
import type { ServerContext } from './context';
import { recordOf } from './input';
import { Refusal } from './refusal';
import { isSameText } from './secrets';

export interface SessionUser {
  id: number;
  sessionId: number;
  csrfToken: string;
}

interface ApiRequest {
  user: SessionUser;
  body: Record<string, unknown>;
  query: URLSearchParams;
  params: Record<string, string>;
}

/** The resource's own fields; `success` and the versions are added. */
export type Fields = Record<string, unknown>;

type Writing = 'POST' | 'DELETE';

/** Tells whose request it is, from its cookies. */
export type Authenticate = (request: FastifyRequest) => SessionUser | null;

/**
 * Routes of the signed-in user. `read` never writes; `write` runs in one
 * transaction, checks the CSRF token, and answers with the versions it raised.
 */
export class Routes {
  constructor(
    readonly server: FastifyInstance,
    private readonly context: ServerContext,
    private readonly authenticate: Authenticate,
  ) {}

  read(path: string, handler: (request: ApiRequest) => Fields | Promise<Fields>): void {
    this.server.get(path, (request, reply) => answer(reply, () => handler(this.accept(request, false))));
  }

  write(path: string, handler: (request: ApiRequest, raise: Raise) => Fields | void, method: Writing = 'POST'): void {
    this.server.route({
      method,
      url: path,
      handler: (request, reply) =>
        answer(reply, () => {
          const accepted = this.accept(request, true);
          const { result, resourceVersions } = this.context.changes.commit(accepted.user.id, (raise) => handler(accepted, raise));
          return { ...result, resourceVersions };
        }),
    });
  }

  /** A POST that only reads: a query too large for an address. */
  query(path: string, handler: (request: ApiRequest) => Fields | Promise<Fields>): void {
    this.server.post(path, (request, reply) => answer(reply, () => handler(this.accept(request, true))));
  }

  /** A write whose work waits, for a password's hash or another server. It commits its changes itself. */
  task(
    path: string,
    handler: (accepted: ApiRequest, request: FastifyRequest, reply: FastifyReply) => Promise<Fields>,
    method: Writing = 'POST',
  ): void {
    this.server.route({
      method,
      url: path,
      handler: (request, reply) => answer(reply, () => handler(this.accept(request, true), request, reply)),
    });
  }

  /** A GET that stays open; `open` takes over the reply. */
  stream(path: string, open: (accepted: ApiRequest, reply: FastifyReply) => void): void {
    this.server.get(path, (request, reply) => {
      try {
        open(this.accept(request, false), reply);
        return reply;
      } catch (error) {
        return refuse(reply, error);
      }
    });
  }

  private accept(request: FastifyRequest, checksToken: boolean): ApiRequest {
    const user = this.authenticate(request);
    if (!user) throw new Refusal('Unauthorized', { status: 401 });
    if (checksToken && !isSameText(String(request.headers['x-csrf-token'] ?? ''), user.csrfToken))
      throw new Refusal('Your session was renewed. Please try again.', { status: 403, csrfToken: user.csrfToken });
    this.context.days.note(user.id);
    return {
      user,
      body: recordOf(request.body),
      query: new URLSearchParams(request.url.split('?')[1] ?? ''),
      params: request.params as Record<string, string>,
    };
  }
}

/** Every reply is JSON with `success`, also when the handler refuses. */
export async function answer(reply: FastifyReply, work: () => Fields | Promise<Fields>): Promise<FastifyReply> {
  try {
    return await reply.send({ success: true, ...(await work()) });
  } catch (error) {
    return refuse(reply, error);
  }
}

function refuse(reply: FastifyReply, error: unknown): FastifyReply {
  if (!(error instanceof Refusal)) throw error;
  const { status = 200, ...fields } = error.detail;
  return reply.code(status).send({ success: false, message: error.message, ...fields });
}
