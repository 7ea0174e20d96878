/*
 * Looks for a newer release before the application starts, and installs it if there is one. The
 * check runs alone at first; a window opens only if it takes long, fails or finds something. After
 * that the release is downloaded, the changelog marker recorded and the new build started. A
 * failure on the way is logged and shown briefly, and the application starts as it is.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { settings } from '#settings';
import { recordPendingChangelogUpdate } from '../ipc/changelogMarker.ts';
import { HttpsTransport } from '../ipc/fragments/transport.ts';
import { openLogFile } from '../utils/logFile.ts';
import { wait } from '../utils/wait.ts';
import type { GateSurroundings, UpdateSource } from './atStart.ts';
import { Feed } from './feed.ts';
import { enableHotpatchUpdates, normaliseReleaseVersion } from './hotpatch.ts';
import type { Installation } from './installation.ts';
import type { Release } from './release.ts';
import { Updater } from './updater.ts';
import { UpdateWindow } from './updateWindow.ts';

const FAILURE_SHOWN_MS = 800;
/**
 * How long a check may run before the window opens.
 */
const UNSEEN_MS = 400;

/** Resolves once the application may start; while it is being replaced, never. */
export async function passUpdateGate(
  { platform, appearance, store }: GateSurroundings,
  { folder, locateServer, publicKey, system }: UpdateSource & { folder: string },
  installation: Installation,
): Promise<true> {
  const feed = new Feed(new HttpsTransport(locateServer), settings.updateHost, folder);
  const updater = new Updater({ platform, feed, installation, publicKey, system });
  const log = openLogFile(platform.userDataPath);
  try {
    // Has to come before the check, which would otherwise not count a higher revision of the same
    // version as an update.
    enableHotpatchUpdates(updater, readPackage(platform.appPath).hotpatchRevision);
  } catch (error) {
    log.error('[updater] configuration error:', error);
    return true;
  }

  const window = new UpdateWindow(platform);
  const install = async (release: Release): Promise<void> => {
    log.info(`[updater] ${release.version} is available, revision ${release.hotpatchRevision ?? 0}`);
    window.setStatus('Downloading update');
    await updater.downloadUpdate(release, (percent) => window.setStatus(`Downloading update (${Math.round(percent)}%)`));
    const [fromVersion, toVersion] = [updater.installedVersion, release.version].map(normaliseReleaseVersion);
    // A new revision alone, such as 1.2.3 from 3 to 4, leaves no marker, since both versions are
    // equal.
    if (fromVersion !== toVersion) recordPendingChangelogUpdate(store, { fromVersion, toVersion, platform: system });
    window.setStatus('Restarting to apply update');
    // Until now the window refuses to close, which would stand in the way of quitting.
    window.allowClosing();
    updater.quitAndInstall(release);
    // Keeps the gate shut: if this returned, the old build would start while it is being replaced.
    await new Promise(() => {});
  };

  try {
    window.setStatus('Checking for updates');
    // Not awaited yet, so that the same check can go on while the window opens.
    const checking = updater.checkForUpdates();
    if (await hasNothingNew(checking)) return true;
    await window.open(appearance);
    // A failed check throws here, with the window already open to show it. A slow one may still
    // answer null, and then the window just gives way.
    const release = await checking;
    if (release) await install(release);
  } catch (error) {
    log.error('[updater] error:', error);
    window.setStatus('Update failed - starting app');
    await wait(FAILURE_SHOWN_MS);
  }
  window.giveWay();
  return true;
}

/** Most starts find nothing, and nobody should see a window for the moment that takes. */
async function hasNothingNew(checking: Promise<Release | null>): Promise<boolean> {
  // Whichever comes first decides: no release within 400 ms gives true. A failure gives false
  // instead of throwing, so the gate meets the error when it awaits the check itself.
  return Promise.race([
    checking.then(
      (release) => release === null,
      () => false,
    ),
    wait(UNSEEN_MS).then(() => false),
  ]);
}

function readPackage(appPath: string): { hotpatchRevision?: unknown } {
  return JSON.parse(readFileSync(join(appPath, 'package.json'), 'utf8'));
}
