import { connectionStatuses, type BankConnection, type BankLists, type BanksPayload, type ConnectionUpdate } from '#domain/banks';
import { isRecord, parseJson } from '#domain/json';
import { getStored, localStore, removeStored, tryStored } from './storage';
import { UserState } from './userState';

const banksCacheKey = 'cache.gocardless.banks';
const uuidVersion4 = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/;

function listOf(value: unknown): BankConnection[] {
  return Array.isArray(value) ? value : [];
}

function normaliseBanksPayload(payload?: Partial<BanksPayload> | null): BankLists {
  return {
    connected: listOf(Array.isArray(payload?.connected) ? payload.connected : payload?.banks),
    pending: listOf(payload?.pending),
    attention: listOf(payload?.attention),
  };
}

export function applyBanksToUserState(payload?: Partial<BanksPayload> | null): BankLists {
  const lists = normaliseBanksPayload(payload);
  UserState.BANKS.CONNECTED = lists.connected;
  UserState.BANKS.PENDING = lists.pending;
  UserState.BANKS.ATTENTION = lists.attention;
  return lists;
}

/** Puts the newest lists into the kept reply, which stays under the versions it was read with. */
function rewriteBanksCache(payload?: Partial<BanksPayload> | null): void {
  const stored = parseJson(getStored(banksCacheKey));
  const reply = isRecord(stored) && stored.data ? stored.data : stored;
  if (!isRecord(reply)) return removeStored(banksCacheKey);
  const lists = normaliseBanksPayload(payload);
  Object.assign(reply, lists, { banks: lists.connected });
  tryStored(banksCacheKey, JSON.stringify(stored));
}

/** Takes over a fresh reply: the lists, their kept copy, and what was kept of accounts that are gone. */
export function applyBanksPayload(payload?: Partial<BanksPayload> | null): BankLists {
  const lists = applyBanksToUserState(payload);
  rewriteBanksCache(payload);
  pruneBankCaches(lists.connected);
  return lists;
}

function connectedAccountIds(connected: readonly BankConnection[] = UserState.BANKS.CONNECTED): string[] {
  const ids = connected.flatMap((connection) => (Array.isArray(connection?.id) ? connection.id : []));
  return ids.map((id) => String(id).trim()).filter(Boolean);
}

function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

const accountFigures = /^gocardless\.(.+)\.(?:spending|balance)$/;
const accountFetch = /^gocardless\.fetch\.([^.]+)\.(?:latest|error|\d{4}-\d{2}-\d{2}\.\d{4}-\d{2}-\d{2})$/;
const accountIndex = /^gocardless\.fetch\.accounts(?:\.|$)/;
const lastViewed = /^gocardless\.lastViewed(?:\.|$)/;

/** Removes what the page kept of accounts that are no longer connected. */
function pruneBankCaches(connected: readonly BankConnection[] = UserState.BANKS.CONNECTED): void {
  const accounts = new Set(connectedAccountIds(connected));
  const isStale = (account: string) => account !== '' && !accounts.has(account);

  const store = localStore();
  const keys = Array.from({ length: store.length }, (_, position) => store.key(position) ?? '');
  for (const key of keys) {
    if (accountIndex.test(key)) {
      pruneAccountIndex(key, isStale);
      continue;
    }
    const account = accountFigures.exec(key)?.[1] ?? decode(accountFetch.exec(key)?.[1] ?? '');
    if (isStale(account) || (lastViewed.test(key) && isStale(store.getItem(key) ?? ''))) store.removeItem(key);
  }
}

function pruneAccountIndex(key: string, isStale: (account: string) => boolean): void {
  const text = getStored(key);
  if (text === null) return;
  const index = parseJson(text);
  if (!isRecord(index) || !isRecord(index.accounts)) return removeStored(key);

  const entries = Object.entries(index.accounts);
  const kept = entries.filter(([name, entry]) => {
    const account = isRecord(entry) ? (entry.accountId ?? decode(name)) : name;
    return !isStale(String(account).trim());
  });
  if (kept.length === 0 && entries.length > 0) removeStored(key);
  else if (kept.length < entries.length) tryStored(key, JSON.stringify({ ...index, accounts: Object.fromEntries(kept) }));
}

export function normaliseConnectionId(value: unknown): string | null {
  const id = String(value ?? '')
    .trim()
    .toLowerCase();
  return uuidVersion4.test(id) ? id : null;
}

/** Reads one record as the outcome of the connection asked about; null when it is about another, or no outcome. */
export function normaliseConnectionUpdate(connectionId: unknown, record: unknown): ConnectionUpdate | null {
  const id = normaliseConnectionId(connectionId);
  if (!id || !isRecord(record) || normaliseConnectionId(record.connectionId) !== id) return null;
  const text = String(record.status ?? '')
    .trim()
    .toLowerCase();
  const status = connectionStatuses.find((known) => known === text);
  return status ? { ...record, connectionId: id, status } : null;
}

/** How a connection stands according to a banks reply; null while there is no outcome yet. */
export function resolveConnectionStatus(connectionId: unknown, payload?: Partial<BanksPayload> | null): ConnectionUpdate | null {
  const id = normaliseConnectionId(connectionId);
  const find = (list: unknown) => listOf(list).find((entry) => normaliseConnectionId(entry?.connectionId) === id);
  if (!id || payload?.success !== true || find(payload.pending)) return null;

  const { resourceVersions } = payload;
  const connected = find(payload.connected);
  if (connected) return { connectionId: id, institutionName: connected.name ?? '', resourceVersions, status: 'connected' };
  const attention = find(payload.attention);
  if (!attention) return { connectionId: id, resourceVersions, status: 'cancelled' };
  const { name, status } = attention;
  return normaliseConnectionUpdate(id, { connectionId: id, institutionName: name ?? '', resourceVersions, status: status || 'failed' });
}
