import { readKeys, returnRoute } from '#server/consent/realServices';
import { sendSign } from '#server/consent/sign';
import type { Field } from '#server/core/context';
import { textOf } from '#server/core/input';
import { repeat } from '#server/core/repeat';
import { settings } from '#settings';
import { capitalAccounts, confirmCapital, heldAtOpening } from './capital';
import { BrokerageLinks, linkMigrations, MOST_LINKS } from './links';
import { activityMigrations } from './activities';
import { readActivity, reviewActivity } from './activityReview';
import { adoptCurrency } from './accountCurrency';
import { estimateNextReading, keepReading } from './schedule';
import { portalRoutes } from './sandbox/portalRoutes';
import { brokerages, BrokerageSandbox, portalMigrations, practice } from './sandbox/sandbox';
import { stageRoutes } from './sandbox/stage';
import { brokerageKeyPlace } from './snapTrade/client';
import { SnapTrade, snapTradeMigrations } from './snapTrade/snapTrade';

const LOOK_EVERY_MS = 60_000;
const FIRST_LOOK_MS = 5_000;

/** How brokerage accounts come, what is deducted for them, and how they go. */
export const brokerageLinks: Field = {
  name: 'brokerageLinks',
  migrations: [...portalMigrations, ...linkMigrations, ...activityMigrations, ...snapTradeMigrations],
  routes(routes, context) {
    const { store, isStage } = context;
    const { keys, trouble } = readKeys(context, brokerageKeyPlace);
    const aggregator = keys ? new SnapTrade(context, keys) : new BrokerageSandbox(context, trouble);
    const links = new BrokerageLinks(context, aggregator);
    const settle = (portalId: string) => links.settle(portalId);
    if (aggregator instanceof SnapTrade) returnRoute(routes.server, 'brokerage', (id, told) => aggregator.answered(id, told), settle);
    else portalRoutes(routes.server, aggregator, settle);
    if (isStage && aggregator instanceof BrokerageSandbox) stageRoutes(routes.server, context, aggregator, () => links.readLinked());
    // Who is asked to choose one there has none yet.
    if (!isStage) links.endPractice(keys ? [] : ['', practice.slug]);

    routes.server.get<{ Params: { slug: string } }>('/brokerages/:slug.png', ({ params: { slug } }, reply) =>
      sendSign(reply, brokerages.find((each) => each.slug === slug)?.name ?? slug),
    );

    routes.read('GET /api/snaptrade/brokerages', async () => {
      try {
        return { brokerages: await aggregator.brokerages() };
      } catch (error) {
        // The page says only that there are none: whoever has entered the keys looks here.
        console.error(`No brokerages can be offered: ${(error as Error).message}`);
        throw error;
      }
    });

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

    routes.read('GET /api/snaptrade/capital', ({ user }) => ({
      accounts: capitalAccounts(store, user.id),
      atOpening: heldAtOpening(store, user.id),
    }));

    routes.write('POST /api/snaptrade/capital', ({ user, body }, raise) => {
      confirmCapital(context, user.id, body);
      raise('portfolio', 'transactions');
    });

    routes.read('GET /api/snaptrade/activity', ({ user, query }) => readActivity(store, user.id, query));

    routes.write('POST /api/snaptrade/activity/{id}/review', ({ user, params, body }, raise) =>
      reviewActivity(context, user.id, params.id, body, raise),
    );

    context.farewells.push(async (userId) => {
      for (const { portalId } of links.list(userId)) await aggregator.endAccess(portalId);
    });

    context.currencyFollowers.push((userId, raise) => {
      if (adoptCurrency(store, userId)) raise('portfolio', 'transactions');
    });

    const stopReading = keepReading(context, () => links.readLinked());
    routes.server.addHook('onClose', async () => stopReading());
    /** Whoever opens the application for some minutes a day may never see a full half hour. */
    let isRead = !keys;
    const look = async () => {
      await links.settleReserved();
      if (!isRead) await links.readLinked();
      isRead = true;
    };
    repeat(routes.server, LOOK_EVERY_MS, look, FIRST_LOOK_MS);
  },
};
