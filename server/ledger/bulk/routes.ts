import type { ServerContext } from '#server/core/context';
import type { Routes } from '#server/core/routes';
import { changeInBulk } from './bulkChange';

export function bulkRoutes(routes: Routes, context: ServerContext): void {
  routes.write('POST /api/transaction/bulk', ({ user, body }, raise) => changeInBulk(context, user.id, body, raise));
}
