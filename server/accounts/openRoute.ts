import type { FastifyReply, FastifyRequest } from 'fastify';
import type { ServerContext } from '#server/core/context';
import { recordOf } from '#server/core/input';
import { comesFromForeignPage } from '#server/core/pageOrigin';
import { Refusal } from '#server/core/refusal';
import { answer, type Fields, type Routes } from '#server/core/routes';

export type OpenHandler = (body: Record<string, unknown>, request: FastifyRequest, reply: FastifyReply) => Fields | Promise<Fields>;

/** A route that works without a session; in the place of a CSRF token the page's origin counts. */
export function openRoute(routes: Routes, context: ServerContext, path: string, handler: OpenHandler): void {
  routes.server.post(path, (request, reply) =>
    answer(reply, () => {
      if (comesFromForeignPage(request, context.pageOrigins)) throw new Refusal('This page may not sign in here.', { status: 403 });
      return handler(recordOf(request.body), request, reply);
    }),
  );
}
