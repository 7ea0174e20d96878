import { CoveredStorage } from './coveredStorage';
import { MemoryStorage } from './memoryStorage';

const memory = new MemoryStorage();
let cover: CoveredStorage | null = null;
const probeKey = '__lumeto_storage_test__';
let sealed = false;
/** Stores that have taken a probe, which costs milliseconds while the browser is busy writing. */
let proven = new WeakSet<Storage>();

const isFull = (failure: unknown): boolean => failure instanceof DOMException && failure.name === 'QuotaExceededError';

/** A full store refuses the probe as well, but what it holds is still worth reading. */
function isUsable(store: Storage): boolean {
  if (proven.has(store)) return true;
  try {
    store.setItem(probeKey, probeKey);
    store.removeItem(probeKey);
    proven.add(store);
    return true;
  } catch (failure) {
    return isFull(failure) && store.length > 0;
  }
}

function platformStore(name: 'localStorage' | 'sessionStorage'): Storage {
  try {
    const store = window[name];
    if (store && isUsable(store)) return store;
  } catch {
    // The lookup itself fails where storage is blocked.
  }
  return memory;
}

export function localStore(): Storage {
  return cover ?? uncoveredStore();
}

/** Long texts that are read as if they were stored already, and written once the page has nothing else to do. */
const waiting = new Map<string, string>();
let writing = 0;
/** A page that stays busy writes all the same. */
const longestWaitMs = 2000;

/** For what the page can do without, and is long: the browser takes tens of milliseconds to write it, in which nothing moves. */
export function storeWhenIdle(key: string, value: string): void {
  waiting.set(key, value);
  writing ||= requestIdleCallback(writeNext, { timeout: longestWaitMs });
}

function writeNext(): void {
  const [next] = waiting;
  if (next) tryStored(...next);
  writing = waiting.size > 0 ? requestIdleCallback(writeNext, { timeout: longestWaitMs }) : 0;
}

function uncoveredStore(): Storage {
  return sealed ? memory : platformStore('localStorage');
}

/**
 * From now on, what the page would keep lasts only until `uncoverLocalStore`, or until the page reloads. The product
 * tour shows examples, and none of them may be found later.
 */
export function coverLocalStore(): void {
  waiting.clear();
  cover ??= new CoveredStorage(uncoveredStore);
}

export function uncoverLocalStore(): void {
  waiting.clear();
  cover = null;
}

export function sessionStore(): Storage {
  return platformStore('sessionStorage');
}

/**
 * Sign-out calls this once it has cleared the store: replies that come in until
 * the page reloads must not leave one user's data behind for the next.
 */
export function sealLocalStore(): void {
  waiting.clear();
  sealed = true;
}

/** Empty texts and "null" count as absent. */
export function getStored(key: string): string | null {
  const value = waiting.get(key) ?? localStore().getItem(key);
  return value === '' || value === 'null' ? null : value;
}

/** Throws when the store is full. */
export function setStored(key: string, value: string): void {
  waiting.delete(key);
  try {
    localStore().setItem(key, value);
  } catch (failure) {
    if (isFull(failure)) throw failure;
    proven = new WeakSet();
    localStore().setItem(key, value);
  }
}

/**
 * For what the page can do without. A full store first gives up its cached
 * ledger queries, then every cached reply, unless those matter more. False when
 * the value still wasn't kept; the key is then absent, so that nobody reads the
 * value before it.
 */
export function tryStored(key: string, value: string, { makesRoom = true } = {}): boolean {
  const makeRoom = [() => removeStoredByPrefix('cache.transactions.'), () => removeStoredByPrefix('cache.')];
  for (const step of [() => {}, ...(makesRoom ? makeRoom : [])]) {
    step();
    try {
      setStored(key, value);
      return true;
    } catch {
      // Full: the next step makes more room.
    }
  }
  removeStored(key);
  return false;
}

export function removeStored(key: string): void {
  waiting.delete(key);
  localStore().removeItem(key);
}

/** All entries of that beginning, or those whose value `isMeant`. */
export function removeStoredByPrefix(prefix: string, isMeant: (value: string) => boolean = () => true): void {
  if (!prefix) return;
  for (const [key, value] of waiting) if (key.startsWith(prefix) && isMeant(value)) waiting.delete(key);
  const store = localStore();
  for (let position = store.length - 1; position >= 0; position--) {
    const key = store.key(position);
    if (key?.startsWith(prefix) && isMeant(store.getItem(key) ?? '')) store.removeItem(key);
  }
}

/** After changes to the ledger as a whole; the caller then fills the stores again. */
export function clearBootstrapCaches(): void {
  removeStoredByPrefix('cache.bootstrap.transactions');
  removeStored('cache.bootstrap.merchantMap');
  removeStored('cache.bootstrap.sinkingFunds');
  removeStored('cache.financialSummary');
  removeStoredByPrefix('cache.transactions.');
}

/** Drops everything that belongs to one user's server data. */
export function clearResourceCaches(): void {
  removeStoredByPrefix('cache.');
  removeStoredByPrefix('gocardless.');
  removeStored('dataResourceVersions');
}

export function clearStorageExcept(keep: readonly string[] = []): void {
  waiting.clear();
  const store = localStore();
  const kept = keep.map((key) => [key, store.getItem(key)] as const);
  store.clear();
  for (const [key, value] of kept) if (value !== null) store.setItem(key, value);
}
