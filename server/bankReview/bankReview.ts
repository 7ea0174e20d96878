import type { Field } from '#server/core/context';
import { Household } from './household';
import { deleteMapping, pauseMapping, readMappings } from './mappings/mappings';
import { mappingMigrations } from './mappings/storedMappings';
import { readReview } from './reading';

/** What linked banks report, on its way into the ledger. */
export const bankReview: Field = {
  name: 'bankReview',
  migrations: mappingMigrations,
  routes(routes, { store }) {
    routes.read('GET /api/bank-sync/review', ({ user, query }) => readReview(store, user.id, query));

    routes.read('GET /api/bank-sync/mappings', ({ user, query }) =>
      readMappings(new Household(store, user.id), query.get('accountId') ?? ''),
    );

    routes.write('POST /api/bank-sync/mappings/{id}/status', ({ user, params, body }, raise) => {
      const accountId = pauseMapping(store, user.id, params.id, body.status);
      raise('bankSync');
      return readMappings(new Household(store, user.id), accountId);
    });

    routes.write('POST /api/bank-sync/mappings/{id}/delete', ({ user, params }, raise) => {
      const accountId = deleteMapping(store, user.id, params.id);
      raise('bankSync');
      return readMappings(new Household(store, user.id), accountId);
    });
  },
};
