/*
 * Exercises the storage helpers against the browser's real localStorage: selective clearing,
 * refused and full stores, the cover, idle writes and the seal after sign-out. The module under
 * test keeps its cover, waiting texts and seal between tests, so each test that covers the store
 * must uncover it again, and the one that seals it comes last.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  clearBootstrapCaches,
  clearResourceCaches,
  clearStorageExcept,
  coverLocalStore,
  getStored,
  localStore,
  removeStoredByPrefix,
  sealLocalStore,
  sessionStore,
  setStored,
  storeWhenIdle,
  tryStored,
  uncoverLocalStore,
} from './storage';

const keys = () => Object.keys(localStorage).sort();

function fill(...names: string[]) {
  for (const name of names) localStorage.setItem(name, 'x');
}

/** Leaves no room for even the smallest write. */
function fillToTheBrim(prefix: string) {
  // Halves the size from 4,194,304 characters down to 1, keeping each piece that fits, so that
  // hardly any room is left.
  for (let size = 2 ** 22; size >= 1; size /= 2) {
    try {
      localStorage.setItem(prefix + Math.log2(size), 'x'.repeat(size));
    } catch {
      // Too big: the next half may fit.
    }
  }
  try {
    // Empty values under short keys use up the last characters; the loop ends only when a write
    // throws.
    for (let index = 0; ; index++) localStorage.setItem(`${prefix}${index}!`, '');
  } catch {
    // Full.
  }
}

beforeEach(() => localStorage.clear());
afterEach(() => {
  vi.restoreAllMocks();
  localStorage.clear();
});

test('empty texts and "null" read as absent but survive a selective clearing', () => {
  localStorage.setItem('empty', '');
  localStorage.setItem('nothing', 'null');
  fill('other');
  expect([getStored('empty'), getStored('nothing'), getStored('other')]).toEqual([null, null, 'x']);
  // A kept key that was not stored, such as never, must not be created by the clearing.
  clearStorageExcept(['empty', 'nothing', 'never']);
  expect({ ...localStorage }).toEqual({ empty: '', nothing: 'null' });
});

test('each clearing takes exactly its own keys', () => {
  const cached = ['cache.bootstrap.transactions.v2', 'cache.bootstrap.merchantMap', 'cache.transactions.a', 'cache.financialSummary'];
  fill('userId', 'cache.bootstrap.config', 'gocardless.1', 'dataResourceVersions', 'a.cache.', ...cached);
  // An empty prefix begins every key, so it has to remove nothing instead of everything.
  removeStoredByPrefix('');
  clearBootstrapCaches();
  expect(keys()).toEqual(['a.cache.', 'cache.bootstrap.config', 'dataResourceVersions', 'gocardless.1', 'userId']);
  clearResourceCaches();
  expect(keys()).toEqual(['a.cache.', 'userId']);
});

test('a store that refuses writes gives way to one shared memory, and is followed when it recovers', () => {
  // The error is no quota error, so setStored forgets which stores passed the probe and tries
  // again, this time landing in memory.
  const broken = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('blocked');
  });
  setStored('theme', 'dark');
  expect(getStored('theme')).toBe('dark');
  expect(sessionStore()).toBe(localStore());
  broken.mockRestore();
  // The next probe succeeds, so reads go to localStorage again, which never received the theme.
  expect(getStored('theme')).toBeNull();
});

test('a full store can still be read, and gives up cached queries first to make room', () => {
  fill('userId', 'cache.bootstrap.config');
  fillToTheBrim('cache.transactions.');
  expect(getStored('userId')).toBe('x');
  expect(() => setStored('csrfToken', 'a'.repeat(100))).toThrow();
  expect(tryStored('csrfToken', 'a'.repeat(100))).toBe(true);
  // Dropping the cached transactions made enough room, so the step that would drop every cache
  // entry, the config included, was not reached.
  expect(keys()).toEqual(['cache.bootstrap.config', 'csrfToken', 'userId']);
  // This text does not fit even after both steps, and the earlier token goes too, so that no
  // outdated value is read.
  expect(tryStored('csrfToken', 'a'.repeat(9_000_000))).toBe(false);
  expect(getStored('csrfToken')).toBeNull();
});

test('under a cover nothing is kept but what belongs to the session', () => {
  localStorage.setItem('csrfToken', 'old');
  fill('kept', 'removed');
  coverLocalStore();
  // A second call must keep the existing cover.
  coverLocalStore();
  setStored('kept', 'changed');
  setStored('csrfToken', 'new');
  setStored('cache.new', 'x');
  removeStoredByPrefix('rem');
  // The three are csrfToken, kept and cache.new.
  expect([getStored('kept'), getStored('removed'), localStore().length]).toEqual(['changed', null, 3]);
  removeStoredByPrefix('cache.');
  expect(getStored('cache.new')).toBe(null);
  uncoverLocalStore();
  expect({ ...localStorage }).toEqual({ csrfToken: 'new', kept: 'x', removed: 'x' });
});

test('what waits for an idle moment is read at once, and never written after it was removed', async () => {
  storeWhenIdle('cache.ledger', 'rows');
  storeWhenIdle('cache.loans', 'old');
  storeWhenIdle('cache.removed', 'x');
  expect([getStored('cache.ledger'), localStorage.length]).toEqual(['rows', 0]);
  setStored('cache.loans', 'new');
  removeStoredByPrefix('cache.rem');
  await expect.poll(() => localStorage.getItem('cache.ledger')).toBe('rows');
  // A direct write cancels the waiting one, so the old loans text cannot overwrite the new.
  expect({ ...localStorage }).toEqual({ 'cache.ledger': 'rows', 'cache.loans': 'new' });

  storeWhenIdle('cache.own', 'x');
  coverLocalStore();
  expect(getStored('cache.own')).toBe(null);
  uncoverLocalStore();
});

test('after sign-out late replies leave nothing behind', () => {
  clearStorageExcept();
  // storage.ts has no call that lifts the seal, so a test added after this one would find
  // localStore() handing out memory.
  sealLocalStore();
  tryStored('cache.transactions.late', 'rows');
  expect(localStorage).toHaveLength(0);
});
