import type { BanksPayload } from '#domain/banks';
import type { CardLists, UserConfig } from '#domain/config';
import { parseJson } from '#domain/json';
import type { TransactionsReply } from '#domain/ledger/replies';
import type { MerchantRecord } from '#domain/merchants';
import type { PortfolioReply } from '#domain/portfolio';
import type { ApiReply } from '#domain/reply';
import { RESOURCE_NAMES } from '#domain/resources';
import type { SinkingFundsReply } from '#domain/sinkingFunds';
import { syncAppearanceWithServer } from '../appearance/appearance';
import type { Answer } from '../service/apiClient';
import { LumetoService } from '../service/lumetoService';
import { hasProductTourBankAccount } from '../service/serviceCache';
import { applyBanksPayload, applyBanksToUserState } from './bankConnections';
import { applyFinancialSummary } from './financialState';
import { getStored, tryStored } from './storage';
import { fillCards, fillConfig, fillPortfolio, fillSinkingFunds, fillTransactions } from './storeFill';
import { isStored, isUnread, noteApplied, storedResources } from './storeVersions';
import { UserState } from './userState';

/** What the server gave for each store; a member that could not be read is missing, and its store stays as it is. */
interface BootState {
  banks?: BanksPayload;
  config?: UserConfig;
  cards?: CardLists;
  budgets?: Record<string, unknown>;
  transactions?: Answer<TransactionsReply>;
  sinkingFunds?: SinkingFundsReply['sinkingFunds'];
  /** Null without a brokerage. */
  portfolio?: PortfolioReply['portfolio'];
  merchantMap?: Record<string, MerchantRecord>;
}

/** The reply when it is one the server stands by; whatever else happened is settled here. */
async function readOrNull<Reply extends ApiReply>(read: Promise<Reply>): Promise<Reply | null> {
  try {
    const reply = await read;
    return reply?.success === true ? reply : null;
  } catch {
    return null;
  }
}

function readStoredVersions(): void {
  const text = getStored('dataResourceVersions');
  if (text === null) return;
  try {
    UserState.RESOURCE_VERSIONS = JSON.parse(text) || {};
  } catch {
    UserState.RESOURCE_VERSIONS = {};
    tryStored('dataResourceVersions', '{}');
  }
}

/** Without an answer about the banks the last known lists serve, unless the product tour left its demo bank there. */
function restoreBanks(): void {
  const stored = parseJson(getStored('cache.gocardless.banks')) as ({ data?: BanksPayload } & BanksPayload) | null;
  const reply = stored?.data ?? stored;
  if (reply?.success === true && !hasProductTourBankAccount(reply)) applyBanksToUserState(reply);
}

function applyBootState(state: BootState): void {
  if (state.banks) applyBanksPayload(state.banks);
  if (state.config) fillConfig(state.config);
  if (state.cards) fillCards(state.cards);
  if (state.budgets) UserState.BUDGET = state.budgets;
  if (state.merchantMap) UserState.MERCHANT_ICONS = state.merchantMap;
  if (state.transactions) fillTransactions(state.transactions);
  if (state.sinkingFunds) fillSinkingFunds(state.sinkingFunds);
  if (state.portfolio !== undefined) fillPortfolio(state.portfolio);
}

async function readBootState(service: LumetoService): Promise<BootState> {
  const [config, cards, budgets, transactions, sinkingFunds, portfolio, merchantMap, banks] = await Promise.all([
    readOrNull(service.getBootConfig()),
    readOrNull(service.getBootCards()),
    readOrNull(service.getBootBudgets()),
    readOrNull(service.getBootTransactions()),
    readOrNull(service.getBootSinkingFunds()),
    readOrNull(service.getBootPortfolio()),
    readOrNull(service.getBootMerchantMap()),
    readOrNull(service.getBanks({ bypassCache: true })),
  ]);
  return {
    banks: banks ?? undefined,
    config: config?.config,
    cards: cards?.cards,
    budgets: budgets?.budgets,
    transactions: transactions?.transaction ? transactions : undefined,
    sinkingFunds: sinkingFunds?.sinkingFunds,
    portfolio: portfolio ? (portfolio.portfolio ?? null) : undefined,
    merchantMap: merchantMap?.merchantMap,
  };
}

/**
 * Fills the stores from the server. Never fails: what can't be read keeps its store as it was, can't be saved whole
 * until it has been read, and is asked for again by the realtime coordinator.
 */
export async function hydrateState(): Promise<void> {
  const service = new LumetoService();
  readStoredVersions();
  const versions = { ...UserState.RESOURCE_VERSIONS };

  const state = await readBootState(service);
  if (!state.banks) restoreBanks();
  // Until the settings are known, the interface starts from their defaults.
  applyBootState({ ...state, config: state.config ?? (isUnread('config') ? {} : undefined) });
  noteApplied(
    storedResources.filter((name) => state[name] !== undefined),
    versions,
  );
  // Everything else is read by containers that load after this, so they show these versions or newer ones.
  noteApplied(
    RESOURCE_NAMES.filter((name) => isUnread(name) && !isStored(name)),
    versions,
  );

  const saveAppearance = (deskAppearance: UserConfig['deskAppearance']) => service.insert({ feature_flag: { deskAppearance } }, 'config');
  const [summary] = await Promise.allSettled([
    readOrNull(service.getFinancialSummary()),
    state.config && syncAppearanceWithServer(UserState.CONFIG, saveAppearance),
    UserState.INTERFACE.BUDGETS && service.prefetchDefaultBudgetCaches(),
  ]);
  if (summary.status === 'fulfilled' && summary.value) applyFinancialSummary(summary.value);
  tryStored('dataResourceVersions', JSON.stringify(UserState.RESOURCE_VERSIONS ?? {}));
}
