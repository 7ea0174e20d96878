import type { BankLists } from '#domain/banks';
import { isRegion } from '#domain/currencies';
import { readConfig } from '#server/config/config';
import type { Field, ServerContext } from '#server/core/context';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { repeat } from '#server/core/repeat';
import { changeBankAccount, readBankAccounts } from './accounts';
import { BankConnections } from './connections';
import { readRecovery, recover } from './recovery';
import { consentRoutes } from './sandbox/consentRoutes';
import { BankSandbox, sandboxMigrations } from './sandbox/sandbox';
import { stageRoutes } from './sandbox/stage';
import type { BankConnection } from './storedConnections';
import { syncDueAccounts } from './sync';
import { bankMigrations } from './tables';

const LOOK_EVERY_MS = 60_000;
/** What was missed while the computer was off is made up for as soon as the start is through. */
const FIRST_LOOK_MS = 5_000;

/** Banks that the user has linked, and what they show. */
export const banks: Field = {
  name: 'banks',
  migrations: [...bankMigrations, ...sandboxMigrations],
  routes(routes, context) {
    const { store } = context;
    const sandbox = new BankSandbox(context);
    const connections = new BankConnections(context, sandbox);
    /** A bank may be linked before the first set-up has stored where the user lives; the request tells it then. */
    const regionOf = (userId: number, told: unknown) => readConfig(store, userId).region ?? (isRegion(told) ? told : 'United Kingdom');
    const sync = () => syncDueAccounts(context, sandbox, (connectionId) => connections.lose(connectionId));
    consentRoutes(routes.server, sandbox, async (consentId) => {
      await connections.settle(consentId);
      await sync();
    });

    routes.read('GET /goCardless/institutions', async ({ user, query }) => {
      const offered = await sandbox.institutions(regionOf(user.id, query.get('region')));
      return { supported: offered !== null, institutions: (offered ?? []).map(({ id, name }) => ({ label: name, value: id })) };
    });

    routes.read('GET /goCardless/getBanks', async ({ user }) => ({
      ...(await describeConnections(context, connections.list(user.id))),
      resourceVersions: context.changes.versions(user.id),
    }));

    routes.task('POST /goCardless/createRequisition', async ({ user, body }) => {
      const region = regionOf(user.id, body.region);
      const { id, link, resourceVersions } = await connections.start(user.id, region, textOf(body.bank), textOf(body.connectionId));
      return { status: 'pending', connectionId: id, link, copyLink: await context.door.addressFor(link), resourceVersions };
    });

    routes.task('POST /goCardless/cancel', async ({ user, body }) => {
      // One that was approved meanwhile is refused with words of its own.
      const connection = choose(connections.list(user.id), body, ({ state }) => state !== 'attention');
      return { resourceVersions: await connections.cancel(connection) };
    });

    routes.task('POST /goCardless/revoke', async ({ user, body }) => {
      const connection = choose(connections.list(user.id), body, ({ state }) => state !== 'pending');
      return { resourceVersions: await connections.revoke(connection) };
    });

    routes.stream('GET /goCardless/events/bank-connections', ({ user }, reply) => context.streams.open(reply, user, 'banks'));

    routes.read('GET /api/bank-sync/status', ({ user }) => ({ accounts: readBankAccounts(store, user.id) }));

    routes.write('POST /api/bank-sync/accounts/{accountId}', ({ user, body, params }, raise) => {
      const { accountId } = params;
      if (body.recoveryChoice === undefined) changeBankAccount(context, user.id, accountId, body, raise);
      else {
        recover(context, user.id, textOf(body.connectionId).toLowerCase(), body.recoveryChoice, raise);
        raise('banks');
      }
      raise('bankSync');
      return { account: readBankAccounts(store, user.id).find((account) => account.accountId === accountId)! };
    });

    context.farewells.push(async (userId) => {
      for (const { consentId } of connections.list(userId)) await sandbox.endConsent(consentId);
      await connections.sayFarewells(userId);
    });

    const look = async (now = context.now()) => {
      await connections.settleOverdue(now);
      await sync();
      await connections.sayFarewells();
    };
    repeat(routes.server, LOOK_EVERY_MS, () => look(), FIRST_LOOK_MS);
    if (context.isStage) stageRoutes(routes.server, context, sandbox.whims, () => look(sandbox.whims.now()));
  },
};

/** The client's three lists; every connection stands in exactly one. */
async function describeConnections({ store, door }: ServerContext, all: readonly BankConnection[]): Promise<BankLists> {
  const groups: BankLists = { connected: [], pending: [], attention: [] };
  for (const { id, name, institutionId, accountIds, state, status, link } of all) {
    const record = { connectionId: id, name, bank: institutionId, id: accountIds };
    if (state === 'connected') groups.connected.push({ ...record, recovery: readRecovery(store, id) });
    if (state === 'pending') groups.pending.push({ ...record, link, copyLink: await door.addressFor(link) });
    if (state === 'attention') groups.attention.push({ ...record, status, renewalPending: all.some(({ renews }) => renews === id) });
  }
  return groups;
}

/** Finds the connection a client means. Without an id, bank and name have to leave no doubt. */
function choose(
  all: readonly BankConnection[],
  body: Record<string, unknown>,
  fits: (connection: BankConnection) => boolean,
): BankConnection {
  const id = textOf(body.connectionId).toLowerCase();
  const meant = all.filter(fits).filter((each) => (id ? each.id === id : each.institutionId === body.bank && each.name === body.name));
  const [connection] = meant;
  if (!connection || meant.length > 1) throw new Refusal('This bank connection is no longer there. Refresh your connections.');
  return connection;
}
