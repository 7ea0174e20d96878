import type { ApiReply } from '#domain/reply';
import type { ResourceName, ResourceVersions } from '#domain/resources';
import { EventBus } from '../eventBus';
import type { LumetoService } from '../service/lumetoService';
import { isTourActive } from '../service/tourGate';
import { applyBanksPayload } from './bankConnections';
import { readFresh } from './fresh';
import { fillBudgets, fillCards, fillConfig, fillMerchantMap, fillPortfolio, fillSinkingFunds, fillTransactions } from './storeFill';
import { noteApplied } from './storeVersions';

declare module '#core/eventBus' {
  interface Topics {
    'BankSync:Refresh': { rejectOnError: boolean } | undefined;
    'Loans:Change': { source: string } | undefined;
    'Realtime:BanksChanged': void;
  }
}

/** How the page keeps one of the server's resources. */
interface Resource {
  /** Read at the start, and into one of the shared stores. Rejects when the server gives something else. */
  read?: (service: LumetoService) => Promise<ApiReply>;
  fill?: (reply: ApiReply) => void;
  /** Tells the area that keeps it in a store of its own to read it again. What this returns is waited for. */
  tell?: () => unknown;
  /** The kind of insert that saves everything the page holds of it, and the member of its body that holds that. */
  savedAs?: { kind: string; member: string; title: string };
  /** The user's overall figures follow from it. */
  isInFigures?: true;
  /** The ledger and the planning panels draw it. */
  isInLists?: true;
}

/** A reply without the named member counts as none. */
function stored<Reply extends ApiReply, Member extends keyof Reply>(
  read: (service: LumetoService) => Promise<Reply>,
  member: Member,
  fill: (value: NonNullable<Reply[Member]>, reply: Reply) => void,
): Pick<Resource, 'read' | 'fill'> {
  return {
    read: async (service) => {
      const reply = await read(service);
      if (reply?.success !== true || !reply[member]) throw new Error(reply?.message ?? `The server sent no ${String(member)}.`);
      return reply;
    },
    fill: (reply) => fill((reply as Reply)[member]!, reply as Reply),
  };
}

/**
 * Start, news of changes and whole saves go through this table. An area with a store of its own adds one line here that
 * tells it to read again; one that isn't loaded just doesn't hear it. A resource without a line is read when it is
 * needed: its version alone ends the reply that was kept.
 */
export const resources: Partial<Record<ResourceName, Resource>> = {
  config: {
    ...stored((service: LumetoService) => service.getBootConfig(), 'config', fillConfig),
    savedAs: { kind: 'config', member: 'feature_flag', title: 'Settings Not Saved' },
  },
  cards: {
    ...stored((service: LumetoService) => service.getBootCards(), 'cards', fillCards),
    savedAs: { kind: 'card', member: 'cards', title: 'Cards Not Saved' },
    isInFigures: true,
    isInLists: true,
  },
  budgets: {
    ...stored((service: LumetoService) => service.getBootBudgets(), 'budgets', fillBudgets),
    savedAs: { kind: 'budget', member: 'budgets', title: 'Budgets Not Saved' },
    isInLists: true,
  },
  sinkingFunds: {
    ...stored((service: LumetoService) => service.getBootSinkingFunds(), 'sinkingFunds', fillSinkingFunds),
    savedAs: { kind: 'sinkingFund', member: 'funds', title: 'Sinking Funds Not Saved' },
    isInFigures: true,
    isInLists: true,
  },
  transactions: {
    ...stored(
      (service: LumetoService) => service.getBootTransactions(),
      'transaction',
      (_rows, reply) => fillTransactions(reply),
    ),
    isInFigures: true,
    isInLists: true,
  },
  merchantMap: stored((service: LumetoService) => service.getBootMerchantMap(), 'merchantMap', fillMerchantMap),
  // Without a brokerage there is none in the reply. After the start it has a coordinator of its own.
  portfolio: stored(
    (service: LumetoService) => service.getBootPortfolio(),
    'success',
    (_, { portfolio }) => fillPortfolio(portfolio ?? null),
  ),
  banks: {
    ...stored(
      (service: LumetoService) => service.getBanks({ bypassCache: true }),
      'success',
      (_, reply) => applyBanksPayload(reply),
    ),
    tell: () => EventBus.emit('Realtime:BanksChanged'),
  },
  bankSync: { tell: () => EventBus.emitAsync('BankSync:Refresh', { rejectOnError: true }) },
  loans: { tell: () => EventBus.emitAsync('Loans:Change', { source: 'realtime' }), isInFigures: true },
  notifications: { tell: () => EventBus.emitAsync('Notification:Refresh') },
  restEasy: { tell: () => EventBus.emit('RestEasy:Change'), isInFigures: true },
};

/** The resources that the page keeps in its shared stores. */
export const storedResources = (Object.keys(resources) as ResourceName[]).filter((name) => resources[name]?.read);

/** Reads a resource into its store. `versions` are those from before: one that rises meanwhile must still count as news. */
export async function loadResource(service: LumetoService, name: ResourceName, versions: ResourceVersions): Promise<void> {
  const { read, fill } = resources[name] ?? {};
  if (read) {
    const reply = await readFresh([name], () => read(service));
    if (isTourActive()) throw new Error('The product tour has its samples in the stores.');
    fill?.(reply);
  }
  noteApplied([name], versions);
}
