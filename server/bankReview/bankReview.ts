import { Household } from '#server/bankPayments/household';
import { ruleMigrations } from '#server/bankPayments/payeeRules';
import { takeAmountsOwed } from '#server/bankPayments/takeAmountOwed';
import { startWork } from '#server/bankPayments/work';
import type { Field } from '#server/core/context';
import { Refusal } from '#server/core/refusal';
import { checkSeen, ignoreRecord, isDecidedSo, keepRecord, leaveToBrokerage, removeRecord, restoreRecord, takeRecord } from './decisions';
import { importByHand } from './importing';
import { deleteMapping, pauseMapping, readMappings } from './mappings';
import { misfiledRowsMigrations } from './misfiledRows';
import { tellOutcome } from './outcome';
import { reconcile } from './reconcile';
import { readReview } from './reviewList';

/** What linked banks report, on its way into the ledger. */
export const bankReview: Field = {
  name: 'bankReview',
  migrations: [...ruleMigrations, ...misfiledRowsMigrations],
  routes(routes, context) {
    const { store } = context;
    context.changes.followers.push((userId) => takeAmountsOwed(context, userId));
    routes.read('GET /api/bank-sync/review', ({ user, query }) => readReview(store, user.id, query));

    routes.task('POST /api/bank-sync/review/{id}/import', async ({ user, params, body }) => {
      const { result, resourceVersions } = context.changes.commit(user.id, (raise) => {
        raise('bankSync');
        const work = startWork(context, user.id, raise);
        return { ...importByHand(work, takeRecord(work, params.id), body), ...tellOutcome(work) };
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
      return reconcile(startWork(context, user.id, raise), params.id, body);
    });

    const decisions = { ignore: ignoreRecord, keep: keepRecord, remove: removeRecord, restore: restoreRecord };
    for (const name of ['ignore', 'keep', 'remove', 'restore'] as const)
      routes.write(`POST /api/bank-sync/review/{id}/${name}`, ({ user, params, body }, raise) => {
        raise('bankSync');
        const work = startWork(context, user.id, raise);
        const record = takeRecord(work, params.id);
        if (!isDecidedSo(record, name)) {
          checkSeen(record, body.expectedMatcherToken);
          decisions[name](work, record);
        }
        return tellOutcome(work);
      });

    routes.write('POST /api/bank-sync/review/{id}/brokerage-transfer', ({ user, params, body }, raise) => {
      raise('bankSync');
      const work = startWork(context, user.id, raise);
      return { ...leaveToBrokerage(work, takeRecord(work, params.id), body), ...tellOutcome(work) };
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
