import type { BanksPayload } from '#domain/banks';
import type { UserConfig } from '#domain/config';
import { parseJson } from '#domain/json';
import { RESOURCE_NAMES, type ResourceName } from '#domain/resources';
import { syncAppearanceWithServer } from '../appearance/appearance';
import { refreshFigures } from '../ledger/figures';
import { LumetoService } from '../service/lumetoService';
import { hasProductTourBankAccount } from '../service/serviceCache';
import { applyBanksToUserState } from './bankConnections';
import { loadResource, storedResources } from './resources';
import { getStored, tryStored } from './storage';
import { fillConfig } from './storeFill';
import { isUnread, noteApplied } from './storeVersions';
import { UserState } from './userState';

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

/** Until the settings are known, those of the last time serve: amounts would show in a currency that isn't the user's. */
function restoreConfig(): void {
  const stored = parseJson(getStored('cache.bootstrap.config')) as { data?: { config?: UserConfig } } | null;
  fillConfig(stored?.data?.config ?? {});
}

/**
 * Fills the stores from the server and answers with what could not be read. That keeps its store as it was, can't be
 * saved whole until it has been read, and is asked for again by the realtime coordinator.
 */
export async function hydrateState(): Promise<ResourceName[]> {
  const service = new LumetoService();
  readStoredVersions();
  const versions = { ...UserState.RESOURCE_VERSIONS };

  const reads = await Promise.allSettled(storedResources.map((name) => loadResource(service, name, versions)));
  const failed = storedResources.filter((_, position) => reads[position].status === 'rejected');
  if (failed.includes('banks')) restoreBanks();
  if (isUnread('config')) restoreConfig();
  // Everything else is read by containers that load after this, so they show these versions or newer ones.
  noteApplied(
    RESOURCE_NAMES.filter((name) => isUnread(name) && !storedResources.includes(name)),
    versions,
  );

  const saveAppearance = (deskAppearance: UserConfig['deskAppearance']) => service.insert({ feature_flag: { deskAppearance } }, 'config');
  await Promise.allSettled([
    refreshFigures(),
    !failed.includes('config') && syncAppearanceWithServer(UserState.CONFIG, saveAppearance),
    UserState.INTERFACE.BUDGETS && service.prefetchDefaultBudgetCaches(),
  ]);
  tryStored('dataResourceVersions', JSON.stringify(UserState.RESOURCE_VERSIONS ?? {}));
  return failed;
}
