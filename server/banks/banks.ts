import type { BankLists } from '#domain/banks';
import { isRegion } from '#domain/currencies';
import { readConfig } from '#server/config/config';
import { readKeys, returnAddress, returnRoute } from '#server/consent/realServices';
import type { Field, ServerContext } from '#server/core/context';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { repeat } from '#server/core/repeat';
import { changeBankAccount, readBankAccounts } from './accounts';
import { BankConnections, noteTrouble } from './connections';
import { bankKeyPlace, type BankKeys } from './keys';
import { endPractice } from './practice';
import { EnableBanking, enableBankingMigrations } from './real/enableBanking';
import { EnableBankingService } from './real/enableBankingService';
import { GoCardless } from './real/goCardless';
import { GoCardlessService } from './real/goCardlessService';
import { linkPage } from './real/linkPage';
import { readRecovery, recover } from './recovery';
import { consentRoutes } from './sandbox/consentRoutes';
import { BankSandbox, practiceBanks, sandboxMigrations } from './sandbox/sandbox';
import { stageRoutes } from './sandbox/stage';
import type { BankConnection } from './storedConnections';
import { syncDueAccounts } from './sync';
import { bankMigrations } from './tables';

const practiceOnly = 'Only practice banks are here until you have a key for your own. Lumeto’s README says how to get one.';
const noneThere = 'Banks in your region can’t be linked. You can import their files instead.';

const LOOK_EVERY_MS = 60_000;
/** What was missed while the computer was off is made up for as soon as the start is through. */
const FIRST_LOOK_MS = 5_000;

/** Banks that the user has linked, and what they show. */
export const banks: Field = {
  name: 'banks',
  migrations: [...bankMigrations, ...sandboxMigrations, ...enableBankingMigrations],
  routes(routes, context) {
    const { store, isStage, now } = context;
    const { keys, trouble } = readKeys(context, bankKeyPlace);
    const sandbox = new BankSandbox(context, trouble);
    const real = keys && openRealBanks(context, keys);
    const aggregator = real ?? sandbox;
    const connections = new BankConnections(context, aggregator);
    /** A bank may be linked before the first set-up has stored where the user lives; the request tells it then. */
    const regionOf = (userId: number, told: unknown) => readConfig(store, userId).region ?? (isRegion(told) ? told : 'United Kingdom');
    let syncing = Promise.resolve();
    /** One after the other, as a bank answers only so often: whoever comes second finds nothing left to read. */
    const sync = () =>
      (syncing = syncing
        .catch(() => undefined)
        .then(() => syncDueAccounts(context, aggregator, (connectionId) => connections.lose(connectionId))));
    const settle = async (consentId: string) => {
      await connections.settle(consentId);
      await sync();
    };
    if (!isStage) endPractice(context, real ? [] : practiceBanks);
    consentRoutes(routes.server, sandbox, settle);
    if (real instanceof GoCardless)
      returnRoute(routes.server, 'bank', (reference, { error }) => real.answered(reference, Boolean(error)), settle);
    if (real instanceof EnableBanking) linkPage(routes.server, real, settle);

    routes.read('GET /goCardless/institutions', async ({ user, query }) => {
      const offered = await connections.institutions(regionOf(user.id, query.get('region')));
      if (!offered) return { supported: false, institutions: [], note: noneThere };
      const institutions = offered.map(({ id, name }) => ({ label: name, value: id }));
      return { supported: true, institutions, ...(!real && !isStage && { note: practiceOnly }) };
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
      for (const { consentId } of connections.list(userId)) if (aggregator.knows(consentId)) await aggregator.endConsent(consentId);
      await connections.sayFarewells(userId);
    });

    const look = async (time = now()) => {
      await connections.settleOverdue(time);
      await sync();
      await connections.sayFarewells().catch((error: unknown) => noteTrouble('The end of a bank connection could not be passed on', error));
    };
    repeat(routes.server, LOOK_EVERY_MS, () => look(), FIRST_LOOK_MS);
    if (isStage) stageRoutes(routes.server, context, sandbox.whims, () => look(sandbox.whims.now()));
  },
};

function openRealBanks(context: ServerContext, keys: BankKeys): GoCardless | EnableBanking {
  const { now } = context;
  if (keys.service === 'Enable Banking') return new EnableBanking(context, new EnableBankingService(keys, now));
  return new GoCardless(new GoCardlessService(keys, now), (reference) => returnAddress(context, 'bank', reference), now);
}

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
