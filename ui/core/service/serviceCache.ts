import { dayOf } from '#domain/dates';
import { isRecord, parseJson } from '#domain/json';
import type { ApiReply } from '#domain/reply';
import type { ResourceName } from '#domain/resources';
import { clearResourceCaches, getStored, removeStored, removeStoredByPrefix, storeWhenIdle, tryStored } from '../state/storage';
import { UserState } from '../state/userState';

/** A reply under the versions of the resources it was made from, as they stood when it was asked for. */
interface CacheEnvelope {
  version: string;
  data: ApiReply;
}

/** The browser writes a million characters in 30 ms or more, in which the page stands still; the server has them sooner. */
const longestCachedReply = 500_000;
const longestWrittenAtOnce = 50_000;
const tourBankAccount = 'tour-current-account';

function parseRecord(text: string | null): Record<string, unknown> | null {
  const value = parseJson(text);
  return isRecord(value) ? value : null;
}

/** Due payments, interest and "last month" follow the calendar, though nobody changes anything. */
export const dailyResources: readonly ResourceName[] = ['transactions', 'loans'];

/** "transactions:41|cards:7|day:20260301": a cached reply stays good for as long as this text stays the same. */
export function resolveCacheVersionSignature(names: readonly ResourceName[]): string {
  // A store too full to hold the versions leaves only the page's own copy.
  const versions = parseRecord(getStored('dataResourceVersions')) ?? (UserState.RESOURCE_VERSIONS as Record<string, unknown>);
  const signature = names.map((name) => `${name}:${Number(versions[name]) || 0}`);
  if (names.some((name) => dailyResources.includes(name))) signature.push(`day:${dayOf(new Date())}`);
  return signature.join('|');
}

/** Replies of earlier days are never read again. In a full store they would outlive those that are. */
export function removeRepliesOfOtherDays(): void {
  const today = String(dayOf(new Date()));
  removeStoredByPrefix('cache.', (text) => (/^\{"version":"[^"]*\|day:(\d+)"/.exec(text)?.[1] ?? today) !== today);
}

export function readCachedReply(key: string, signature: string): ApiReply | null {
  const envelope = parseRecord(getStored(`cache.${key}`)) as Partial<CacheEnvelope> | null;
  return envelope?.data && String(envelope.version) === signature ? envelope.data : null;
}

/**
 * Keeps a reply's text. What can't be kept is asked for again; the reply itself never suffers from a full store.
 */
export function cacheReply(key: string, signature: string, replyText: string): void {
  if (replyText.length > longestCachedReply) return removeStored(`cache.${key}`);
  const store = replyText.length > longestWrittenAtOnce ? storeWhenIdle : tryStored;
  store(`cache.${key}`, `{"version":${JSON.stringify(signature)},"data":${replyText}}`);
}

/** Whether an entry of the bank lists is the one that the product tour shows. */
function isProductTourBank(entry: unknown): boolean {
  const ids = (entry as { id?: unknown } | null)?.id;
  return Array.isArray(ids) && ids.some((id) => String(id).trim() === tourBankAccount);
}

/** Looks through a banks reply, or through its stored text. */
export function hasProductTourBankAccount(value: unknown): boolean {
  const stored = typeof value === 'string' ? parseRecord(value) : (value as Record<string, unknown> | null);
  const reply = (stored?.data ?? stored) as Record<string, unknown> | null | undefined;
  return ['connected', 'banks', 'pending', 'attention'].some((list) => {
    const entries = reply?.[list];
    return Array.isArray(entries) && entries.some(isProductTourBank);
  });
}

export function clearProductTourBankCache(key: string): void {
  if (hasProductTourBankAccount(getStored(`cache.${key}`))) removeStored(`cache.${key}`);
}

/**
 * Sign-in calls this before it stores the new user's id. Signatures hold nothing but version numbers, so only the
 * user who left the cached replies behind may find them.
 */
export function keepCachesOnlyFor(userId: string): void {
  if (!userId || getStored('userId') !== userId) clearResourceCaches();
}
