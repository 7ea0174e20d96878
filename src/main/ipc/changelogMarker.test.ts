/*
 * Follows an update's marker through its life: recorded, read by the workspace under the matching
 * version, then seen and gone. Recording works on the store directly, while reading and marking go
 * through the bridge as the page would.
 */
import { expect, test } from 'vitest';
import { configureTrustedRenderer, setTrustedRendererWindow } from '../security/trustedRenderer.ts';
import { FakePlatform, FakeWindow } from '../testing/fakePlatform.ts';
import { memoryStore } from '../testing/memoryStore.ts';
import { recordPendingChangelogUpdate, registerChangelogMarker } from './changelogMarker.ts';

/**
 * The values are what the settings hold beforehand, such as a damaged marker.
 */
const open = (values: Record<string, unknown> = {}) => {
  const platform = new FakePlatform();
  const window = new FakeWindow();
  configureTrustedRenderer({ isPackaged: true });
  setTrustedRendererWindow(window);
  const store = memoryStore(values);
  registerChangelogMarker(platform, store);
  return {
    store,
    getPending: (version: unknown) => platform.bridge.invoke(window, 'changelog:pending-update', version),
    markSeen: (version: unknown) => platform.bridge.invoke(window, 'changelog:mark-seen', version),
  };
};

test('tells of an update until its version was seen', async () => {
  const { store, getPending, markSeen } = open();
  // The leading v is dropped on recording, hence the plain 1.2.3 expected below.
  expect(recordPendingChangelogUpdate(store, { fromVersion: 'v1.2.3', platform: 'linux', toVersion: '1.3.0' })).toBe(true);
  expect(await getPending('1.2.3')).toBeNull();
  expect(await getPending('v1.3.0')).toMatchObject({
    fromVersion: '1.2.3',
    toVersion: '1.3.0',
    platform: 'linux',
    installedByUpdater: true,
  });
  // An incomplete version is refused and marks nothing, so the full one can still be marked next.
  expect(await markSeen('1.3')).toBe(false);
  expect(await markSeen('1.3.0')).toBe(true);
  expect(await getPending('1.3.0')).toBeNull();
  expect(store.get('changelog.pendingUpdate')).toBeNull();
});

test('records no update between equal versions, and reads no marker that an updater did not leave', async () => {
  const { store, getPending } = open({
    'changelog.pendingUpdate': { fromVersion: '1.2.3', toVersion: '1.3.0', installedByUpdater: 'yes' },
  });
  // Both become 1.2.3 once normalised, which makes them equal although the strings differ.
  expect(recordPendingChangelogUpdate(store, { fromVersion: '1.2.3', platform: 'linux', toVersion: 'v1.2.3' })).toBe(false);
  // The stored 'yes' is truthy, but only a literal true counts.
  expect(await getPending('1.3.0')).toBeNull();
  expect(await getPending(undefined)).toBeNull();
});
