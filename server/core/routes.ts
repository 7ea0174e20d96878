import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import type { ServerContext } from './context';
import type { Raise } from './changes';
import { Refusal } from './refusal';

export interface SessionUser {
  id: number;
  sessionId: number;
  csrfToken: string;
}

export interface ApiRequest {
  user: SessionUser;
  body: Record<string, unknown>;
  query: URLSearchParams;
  params: Record<string, string>;
}

/** The resource's own fields; `success` and the versions are added. */
export type Fields = Record<string, unknown>;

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
    this.server.get(path, async (request, reply) =>
      answer(reply, async () => ({ ...(await handler(this.accept(request, false))) })),
    );
  }

  write(path: string, handler: (request: ApiRequest, raise: Raise) => Fields | void, method: 'POST' | 'DELETE' = 'POST'): void {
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
    this.server.post(path, async (request, reply) =>
      answer(reply, async () => ({ ...(await handler(this.accept(request, true))) })),
    );
  }

  /** For routes that need more than the three above, such as streams and waits between two writes. */
  accept(request: FastifyRequest, checksToken: boolean): ApiRequest {
    const user = this.authenticate(request);
    if (!user) throw new Refusal('Unauthorized', { status: 401 });
    if (checksToken && request.headers['x-csrf-token'] !== user.csrfToken)
      throw new Refusal('Your session was renewed. Please try again.', { status: 403, csrfToken: user.csrfToken });
    return {
      user,
      body: isRecord(request.body) ? request.body : {},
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
    if (!(error instanceof Refusal)) throw error;
    const { status = 200, ...fields } = error.detail;
    return reply.code(status).send({ success: false, message: error.message, ...fields });
  }
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
