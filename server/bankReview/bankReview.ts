import type { Field } from '#server/core/context';
import { Refusal } from '#server/core/refusal';
import { checkSeen, hasEffect, ignoreRecord, keepRecord, leaveToBrokerage, removeRecord, restoreRecord, takeRecord } from './decide';
import { Household } from './household';
import { deleteMapping, pauseMapping, readMappings } from './mappings/mappings';
import { mappingMigrations } from './mappings/storedMappings';
import { importByHand } from './importing';
import { misfiledRowsMigrations } from './misfiledRows';
import { reconcile } from './reconcile';
import { tellOutcome } from './outcome';
import { readReview } from './reading';
import { openDesk } from './rows';

/** What linked banks report, on its way into the ledger. */
export const bankReview: Field = {
  name: 'bankReview',
  migrations: [...mappingMigrations, ...misfiledRowsMigrations],
  routes(routes, context) {
    const { store } = context;
    routes.read('GET /api/bank-sync/review', ({ user, query }) => readReview(store, user.id, query));

    routes.task('POST /api/bank-sync/review/{id}/import', async ({ user, params, body }) => {
      const { result, resourceVersions } = context.changes.commit(user.id, (raise) => {
        raise('bankSync');
        const desk = openDesk(context, user.id, raise);
        return { ...importByHand(desk, takeRecord(desk, params.id), body), ...tellOutcome(desk) };
      });
      // The question is kept: the page reads it next.
      if (result.reviewRequired)
        throw new Refusal('Review this settlement or possible duplicate before importing.', {
          code: 'BANK_IMPORT_RECONCILIATION_REQUIRED',
          reviewRequired: true,
          resourceVersions,
        });
      return { ...result, resourceVersions };
    });

    routes.write('POST /api/bank-sync/review/{id}/reconcile', ({ user, params, body }, raise) => {
      raise('bankSync');
      return reconcile(openDesk(context, user.id, raise), params.id, body);
    });

    const decisions = { ignore: ignoreRecord, keep: keepRecord, remove: removeRecord, restore: restoreRecord };
    for (const name of ['ignore', 'keep', 'remove', 'restore'] as const)
      routes.write(`POST /api/bank-sync/review/{id}/${name}`, ({ user, params, body }, raise) => {
        raise('bankSync');
        const desk = openDesk(context, user.id, raise);
        const record = takeRecord(desk, params.id);
        if (!hasEffect(record, name)) {
          checkSeen(record, body.expectedMatcherToken);
          decisions[name](desk, record);
        }
        return tellOutcome(desk);
      });

    routes.write('POST /api/bank-sync/review/{id}/brokerage-transfer', ({ user, params, body }, raise) => {
      raise('bankSync');
      const desk = openDesk(context, user.id, raise);
      return { ...leaveToBrokerage(desk, takeRecord(desk, params.id), body), ...tellOutcome(desk) };
    });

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
