import { RESOURCE_NAMES } from '#domain/resources';
import type { ServerContext } from '#server/core/context';
import type { Routes } from '#server/core/routes';

/** The user's stream of changes. It opens with all versions, so that a client that was away asks for what it missed. */
export function eventRoutes(routes: Routes, context: ServerContext): void {
  routes.stream('GET /api/events', ({ user }, reply) => {
    const snapshot = { schemaVersion: 1, resources: RESOURCE_NAMES, resourceVersions: context.changes.versions(user.id) };
    context.streams.open(reply, user, 'changes', { event: 'resources-snapshot', data: snapshot });
  });
}
