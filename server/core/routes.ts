import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import type { RouteName, RoutesWith } from '#domain/api/contract';
import type { Raise } from './changes';
import type { ServerContext } from './context';
import { urlOf, type Incoming, type Outgoing } from './exchange';
import { recordOf } from './input';
import { comesFromForeignPage } from './pageOrigin';
import { Refusal } from './refusal';
import { isSameText } from './secrets';

export interface SessionUser {
  id: number;
  sessionId: number;
  csrfToken: string;
}

type ApiRequest<Name extends RouteName> = Incoming<Name> & { user: SessionUser };
type Answer<Name extends RouteName> = Outgoing<Name> | Promise<Outgoing<Name>>;

type Served = Exclude<RouteName, RoutesWith<{ isUnserved: true }>>;
type ServedRead = Extract<Served, `GET ${string}`>;
type ServedQuery = Extract<Served, RoutesWith<{ isQuery: true }>>;
type ServedWrite = Exclude<Served, ServedRead | ServedQuery>;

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

  read<Name extends ServedRead>(name: Name, handler: (request: ApiRequest<Name>) => Answer<Name>): void {
    this.serve(name, (request) => handler(this.accept(request, false)));
  }

  write<Name extends ServedWrite>(name: Name, handler: (request: ApiRequest<Name>, raise: Raise) => Outgoing<Name>): void {
    this.serve(name, (request) => {
      const accepted = this.accept<Name>(request, true);
      const { changes } = this.context;
      try {
        const { result, resourceVersions } = changes.commit(accepted.user.id, (raise) => handler(accepted, raise));
        return { ...result, resourceVersions };
      } catch (error) {
        // What is refused was often asked for by a page that shows older data: it then reads them again.
        if (error instanceof Refusal) error.detail.resourceVersions ??= changes.versions(accepted.user.id);
        throw error;
      }
    });
  }

  /** A POST that only reads: a query too large for an address. */
  query<Name extends ServedQuery>(name: Name, handler: (request: ApiRequest<Name>) => Answer<Name>): void {
    this.serve(name, (request) => handler(this.accept(request, true)));
  }

  /** A write whose work waits, for a password's hash or another server. It commits its changes itself. */
  task<Name extends ServedWrite>(
    name: Name,
    handler: (accepted: ApiRequest<Name>, request: FastifyRequest, reply: FastifyReply) => Promise<Outgoing<Name>>,
  ): void {
    this.serve(name, (request, reply) => handler(this.accept(request, true), request, reply));
  }

  /** A route that works without a session; in the place of a CSRF token the page's origin counts. */
  open<Name extends Served>(
    name: Name,
    handler: (sent: Incoming<Name>, request: FastifyRequest, reply: FastifyReply) => Answer<Name>,
  ): void {
    this.serve(name, (request, reply) => {
      if (request.method !== 'GET' && comesFromForeignPage(request, this.context.pageOrigins))
        throw new Refusal('This page may not sign in here.', { status: 403 });
      return handler(readRequest(request), request, reply);
    });
  }

  /** A GET that stays open; `open` takes over the reply. */
  stream<Name extends ServedRead>(name: Name, open: (accepted: ApiRequest<Name>, reply: FastifyReply) => void): void {
    this.server.get(urlOf(name), (request, reply) => {
      try {
        open(this.accept(request, false), reply);
        return reply;
      } catch (error) {
        return refuse(reply, error);
      }
    });
  }

  private serve(name: Served, work: (request: FastifyRequest, reply: FastifyReply) => unknown): void {
    this.server.route({
      method: name.split(' ', 1),
      url: urlOf(name),
      handler: async (request, reply) => {
        try {
          return await reply.send({ success: true, ...((await work(request, reply)) as object | undefined) });
        } catch (error) {
          return refuse(reply, error);
        }
      },
    });
  }

  private accept<Name extends RouteName>(request: FastifyRequest, checksToken: boolean): ApiRequest<Name> {
    const user = this.authenticate(request);
    if (!user) throw new Refusal('Unauthorized', { status: 401 });
    if (checksToken && !isSameText(String(request.headers['x-csrf-token'] ?? ''), user.csrfToken))
      throw new Refusal('Your session was renewed. Please try again.', { status: 403, csrfToken: user.csrfToken });
    this.context.days.note(user.id);
    return { ...readRequest<Name>(request), user };
  }
}

function readRequest<Name extends RouteName>(request: FastifyRequest): Incoming<Name> {
  return {
    body: recordOf(request.body) as Incoming<Name>['body'],
    query: new URLSearchParams(request.url.split('?')[1] ?? ''),
    params: request.params as Incoming<Name>['params'],
  };
}

/** Every reply is JSON with `success`, also when the handler refuses. */
function refuse(reply: FastifyReply, error: unknown): FastifyReply {
  if (!(error instanceof Refusal)) throw error;
  const { status = 200, ...fields } = error.detail;
  return reply.code(status).send({ success: false, message: error.message, ...fields });
}
