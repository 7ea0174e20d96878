/*
 * Keeps a marker of the last update in the settings until the workspace reports its version as
 * seen. The updating side records the marker; the page then asks for it with a version and later
 * marks that version. Both the marker and the page's versions are normalised before they are
 * compared, since neither the stored values nor the arguments have a certain shape.
 */
import { readChangelogVersion } from '#bridge/checks/changelogVersion';
import { isPlainRecord, type PlainRecord } from '#bridge/checks/plainRecord';
import type { PendingChangelogUpdate } from '#bridge/records';
import type { Platform } from '../platform/types.ts';
import { registerPrivilegedIpcHandler } from '../security/trustedRenderer.ts';
import type { SettingsStore } from '../utils/settingsStore.ts';

const PENDING_KEY = 'changelog.pendingUpdate';
const SEEN_KEY = 'changelog.seenVersions';

/** Tells the workspace once which version an update brought, so that it can show the release notes. */
export function registerChangelogMarker({ bridge }: Pick<Platform, 'bridge'>, store: SettingsStore): void {
  registerPrivilegedIpcHandler(bridge, 'changelog:pending-update', (_event, version) => readPending(store, version));
  registerPrivilegedIpcHandler(bridge, 'changelog:mark-seen', (_event, version) => markSeen(store, version));
}

/** False when the two versions don't make an update. */
export function recordPendingChangelogUpdate(
  store: SettingsStore,
  update: Pick<PendingChangelogUpdate, 'fromVersion' | 'platform' | 'toVersion'>,
): boolean {
  // Passes through the same check as reading does, so nothing is stored that readPending would
  // later reject.
  const marker = sanitiseMarker({ ...update, installedByUpdater: true, recordedAt: new Date().toISOString() });
  if (marker) store.set(PENDING_KEY, marker);
  return marker !== null;
}

function readPending(store: SettingsStore, value: unknown): PendingChangelogUpdate | null {
  const version = readChangelogVersion(value);
  const marker = sanitiseMarker(store.get(PENDING_KEY));
  // An accepted marker has a non-empty toVersion, so a version that can't be read matches none.
  return marker?.toVersion === version && !readSeen(store)[version] ? marker : null;
}

function markSeen(store: SettingsStore, value: unknown): boolean {
  const version = readChangelogVersion(value);
  if (!version) return false;
  // Written before the marker is cleared: should the second write fail, readPending still finds
  // the version seen and stays silent. Earlier versions are carried over.
  store.set(SEEN_KEY, { ...readSeen(store), [version]: new Date().toISOString() });
  // A marker for another version stays. Seeing 1.2.3 doesn't use up the notes of 1.3.0.
  if (sanitiseMarker(store.get(PENDING_KEY))?.toVersion === version) store.set(PENDING_KEY, null);
  return true;
}

function readSeen(store: SettingsStore): PlainRecord {
  const seen = store.get(SEEN_KEY);
  // Anything but a plain record counts as nothing seen, and the next markSeen replaces it.
  return isPlainRecord(seen) ? seen : {};
}

function sanitiseMarker(value: unknown): PendingChangelogUpdate | null {
  if (!isPlainRecord(value) || value.installedByUpdater !== true) return null;
  const fromVersion = readChangelogVersion(value.fromVersion);
  const toVersion = readChangelogVersion(value.toVersion);
  // Compared after normalising, so v1.2.3 to 1.2.3 is no update. A step to a lower version isn't
  // refused here.
  if (!fromVersion || !toVersion || fromVersion === toVersion) return null;
  return {
    fromVersion,
    installedByUpdater: true,
    platform: String(value.platform ?? '').slice(0, 24),
    recordedAt: String(value.recordedAt ?? '').slice(0, 40),
    toVersion,
  };
}
