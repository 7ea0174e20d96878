import type { ResourceName, ResourceVersions } from '#domain/resources';
import { InterfaceVisibility } from '../appearance/interfaceVisibility';
import { EventBus } from '../eventBus';
import type { Answer } from '../service/apiClient';
import type { LumetoService } from '../service/lumetoService';
import { applyFinancialSummary } from '../state/financialState';
import { fillCards, fillConfig, fillSinkingFunds, fillTransactions } from '../state/storeFill';
import { isUnread, noteApplied } from '../state/storeVersions';
import { UserState } from '../state/userState';

declare module '#core/eventBus' {
  interface Topics {
    'BankSync:Refresh': { rejectOnError: boolean } | undefined;
    'Financial:ServerSummaryUpdated': void;
    'Loans:Change': { source: string } | undefined;
    'Realtime:BanksChanged': void;
  }
}

/** A reply that has what was asked for; anything else fails the refresh, so that it is tried again. */
async function read<Fields>(request: Promise<Answer<Fields>>, name: keyof Fields): Promise<Answer<Fields> & Fields> {
  const reply = await request;
  if (reply?.success !== true || !reply[name]) throw new Error(reply?.message ?? `The server sent no ${String(name)}.`);
  return reply as Answer<Fields> & Fields;
}

async function refreshFinancialSummary(service: LumetoService): Promise<void> {
  const summary = await service.getFinancialSummary();
  if (summary?.success !== true) throw new Error(summary?.message ?? 'The server sent no summary.');
  applyFinancialSummary(summary);
  EventBus.emit('Financial:ServerSummaryUpdated');
}

async function refreshTransactions(service: LumetoService): Promise<void> {
  fillTransactions(await read(service.getBootTransactions(), 'transaction'));
}

async function refreshBudgets(service: LumetoService): Promise<void> {
  UserState.BUDGET = (await read(service.getBootBudgets(), 'budgets')).budgets;
}

async function refreshSinkingFunds(service: LumetoService): Promise<void> {
  fillSinkingFunds((await read(service.getBootSinkingFunds(), 'sinkingFunds')).sinkingFunds);
}

async function refreshCards(service: LumetoService): Promise<void> {
  fillCards((await read(service.getBootCards(), 'cards')).cards);
}

async function refreshMerchantMap(service: LumetoService): Promise<void> {
  UserState.MERCHANT_ICONS = (await read(service.getBootMerchantMap(), 'merchantMap')).merchantMap;
}

async function refreshConfig(service: LumetoService): Promise<void> {
  fillConfig((await read(service.getBootConfig(), 'config')).config);
  InterfaceVisibility.applyInterfaceVisibility();
}

interface Occasion {
  source: string;
  /** Known before the fetch, so that its replies are at least as new. */
  versions: ResourceVersions;
}

/** Fetches what has changed into the stores, then tells the containers. Rejects when any part of it failed. */
export async function refreshResources(
  service: LumetoService,
  changed: ReadonlySet<ResourceName>,
  { source, versions }: Occasion,
): Promise<void> {
  const hasAny = (...names: ResourceName[]) => names.some((name) => changed.has(name));
  // Settings are edited in their store, so a change made elsewhere must not overwrite them: they are read until they are known.
  const needsConfig = changed.has('config') && isUnread('config');

  await Promise.all([
    hasAny('cards', 'loans', 'restEasy', 'sinkingFunds', 'transactions') && refreshFinancialSummary(service),
    changed.has('notifications') && EventBus.emitAsync('Notification:Refresh'),
    changed.has('transactions') && refreshTransactions(service),
    changed.has('budgets') && refreshBudgets(service),
    changed.has('sinkingFunds') && refreshSinkingFunds(service),
    changed.has('cards') && refreshCards(service),
    changed.has('merchantMap') && refreshMerchantMap(service),
    needsConfig && refreshConfig(service),
    changed.has('loans') && EventBus.emitAsync('Loans:Change', { source: 'realtime' }),
    changed.has('banks') && EventBus.emit('Realtime:BanksChanged'),
    changed.has('bankSync') && EventBus.emitAsync('BankSync:Refresh', { rejectOnError: true }),
  ]);
  noteApplied([...changed], versions);

  if (needsConfig || hasAny('budgets', 'cards', 'sinkingFunds', 'transactions')) {
    const skipTransactionRefresh = source === 'bank_sync_action';
    EventBus.emit('Financial:SpendingList', { skipTransactionRefresh, source: 'realtime' });
  }
  if (changed.has('transactions')) EventBus.emit('Transaction:RefreshCreditBalances');
}
