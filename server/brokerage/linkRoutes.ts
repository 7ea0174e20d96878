import type { Field } from '#server/core/context';
import { textOf } from '#server/core/input';
import { repeat } from '#server/core/repeat';
import { settings } from '#settings';
import { capitalAccounts, confirmCapital } from './capital';
import { BrokerageLinks, linkMigrations, MOST_LINKS } from './links';
import { portalRoutes } from './portalRoutes';
import { estimateNextPrices, PriceMoves } from './prices';
import { BrokerageSandbox, portalMigrations } from './sandbox';

const LOOK_EVERY_MS = 60_000;

/** How brokerage accounts come, what is deducted for them, and how they go. */
export const brokerageLinks: Field = {
  name: 'brokerageLinks',
  migrations: [...portalMigrations, ...linkMigrations],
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

    routes.read('GET /api/snaptrade/sync', ({ user }) => ({ estimate: estimateNextPrices(context, user.id) }));

    routes.read('GET /api/snaptrade/capital', ({ user }) => ({ accounts: capitalAccounts(store, user.id) }));

    routes.write('POST /api/snaptrade/capital', ({ user, body }, raise) => {
      confirmCapital(context, user.id, body);
      raise('portfolio', 'transactions');
    });

    context.farewells.push(async (userId) => {
      for (const { portalId } of links.list(userId)) await sandbox.endAccess(portalId);
    });

    const stopPrices = new PriceMoves(context).keepMoving();
    routes.server.addHook('onClose', async () => stopPrices());
    repeat(routes.server, LOOK_EVERY_MS, () => links.settleReserved());
  },
};
