import type { Field } from '#server/core/context';
import { textOf } from '#server/core/input';
import { repeat } from '#server/core/repeat';
import { settings } from '#settings';
import { capitalAccounts, confirmCapital } from './capital';
import { BrokerageLinks, linkMigrations, MOST_LINKS } from './links';
import { activityMigrations } from './activities';
import { readActivity, reviewActivity } from './activityReview';
import { adoptCurrency } from './exchange';
import { estimateNextReading, keepReading } from './readings';
import { portalRoutes } from './sandbox/portalRoutes';
import { BrokerageSandbox, portalMigrations } from './sandbox/sandbox';
import { stageRoutes } from './sandbox/stage';

const LOOK_EVERY_MS = 60_000;

/** How brokerage accounts come, what is deducted for them, and how they go. */
export const brokerageLinks: Field = {
  name: 'brokerageLinks',
  migrations: [...portalMigrations, ...linkMigrations, ...activityMigrations],
  routes(routes, context) {
    const { store } = context;
    const sandbox = new BrokerageSandbox(context);
    const links = new BrokerageLinks(context, sandbox);
    portalRoutes(routes.server, sandbox, (portalId) => links.settle(portalId));

    routes.read('GET /api/snaptrade/brokerages', async () => ({ brokerages: await sandbox.brokerages() }));

    routes.read('GET /api/snaptrade/connections', ({ user }) => {
      const all = links.list(user.id);
      const shown = all.filter(({ state }) => state !== 'reserved');
      return {
        connections: shown.map(({ id, name, slug, state, at }) => ({
          id,
          brokerageName: name,
          brokerageLogoUrl: `https://${settings.brokerageLogoHost}/brokerages/${slug}.png`,
          connectedAt: at,
          disabled: state === 'attention',
          state: state === 'attention' ? state : 'connected',
        })),
        reserved: all.length - shown.length,
        limit: MOST_LINKS,
      };
    });

    routes.task('POST /api/snaptrade/connections/portal', async ({ user, body }) => ({
      portalUrl: await links.open(user.id, textOf(body.broker) || null),
    }));

    routes.task('POST /api/snaptrade/connections/{id}/reconnect', async ({ user, params }) => ({
      portalUrl: await links.repair(user.id, params.id),
    }));

    routes.task('DELETE /api/snaptrade/connections/{id}', async ({ user, params }) => ({
      resourceVersions: await links.remove(user.id, params.id),
    }));

    routes.read('GET /api/snaptrade/sync', ({ user }) => ({ estimate: estimateNextReading(context, user.id) }));

    routes.read('GET /api/snaptrade/capital', ({ user }) => ({ accounts: capitalAccounts(store, user.id) }));

    routes.write('POST /api/snaptrade/capital', ({ user, body }, raise) => {
      confirmCapital(context, user.id, body);
      raise('portfolio', 'transactions');
    });

    routes.read('GET /api/snaptrade/activity', ({ user, query }) => readActivity(store, user.id, query));

    routes.write('POST /api/snaptrade/activity/{id}/review', ({ user, params, body }, raise) =>
      reviewActivity(context, user.id, params.id, body, raise),
    );

    context.farewells.push(async (userId) => {
      for (const { portalId } of links.list(userId)) await sandbox.endAccess(portalId);
    });

    context.currencyFollowers.push((userId, raise) => {
      if (adoptCurrency(store, userId)) raise('portfolio', 'transactions');
    });

    const stopReading = keepReading(context, () => links.readLinked());
    routes.server.addHook('onClose', async () => stopReading());
    repeat(routes.server, LOOK_EVERY_MS, () => links.settleReserved());
    if (context.isStage) stageRoutes(routes.server, context, sandbox, () => links.readLinked());
  },
};
