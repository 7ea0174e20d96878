import type { Field } from '#server/core/context';
import { bulkRoutes } from './bulk/routes';
import { deletionRoutes } from './deletionRoutes';
import { financialSummary } from './engines/summary';
import { insertionRoutes } from './insertionRoutes';
import { readingRoutes } from './readingRoutes';
import { subscriptionRoutes } from './subscriptionRoutes';
import { ledgerMigrations } from './tables';
import { readWealth } from './userData';

/** The ledger: every movement of the user's money, what it adds up to, and how rows come and go. */
export const ledger: Field = {
  name: 'ledger',
  migrations: ledgerMigrations,
  routes(routes, context) {
    readingRoutes(routes, context);
    insertionRoutes(routes, context);
    deletionRoutes(routes, context);
    bulkRoutes(routes, context);
    subscriptionRoutes(routes, context);
    // Prices move while nobody asks: the new figures travel with the notice, and say what they know of.
    context.streams.describeChange = (userId, resources) =>
      resources.includes('portfolio')
        ? { financialSummary: financialSummary(readWealth(context, userId)), figureVersions: context.changes.versions(userId) }
        : {};
  },
};
