import { dayOf } from '#domain/dates';
import type { Field } from '#server/core/context';
import { recordOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { Households } from './households';
import { isTourOperation, operations } from './operations';
import { takeSnapshot } from './snapshot';

const FRESH_MS = 10 * 60_000;

/** Shows people around in a household that isn't theirs. Nothing here touches the user's own data. */
export const productTour: Field = {
  name: 'productTour',
  migrations: [],
  routes(routes, context) {
    const households = new Households(context);
    routes.server.addHook('onClose', () => households.close());

    routes.read('GET /api/product-tour', async () => {
      const now = context.now();
      const snapshot = await takeSnapshot(await households.on(dayOf(now)), dayOf(now));
      const midnight = new Date(now).setHours(24, 0, 0, 0);
      return { tour: { ...snapshot, expiresAt: Math.min(now.getTime() + FRESH_MS, midnight) } };
    });

    routes.query('POST /api/product-tour/query', async ({ body: { snapshotId, operation, parameters } }) => {
      if (!isTourOperation(operation)) throw new Refusal('The tour has no answer to that.');
      return { result: await operations[operation](await households.of(snapshotId), recordOf(parameters)) };
    });
  },
};
