import type { Appearance } from '../appearance.ts';
import type { LocateServer } from '../ipc/fragments/transport.ts';
import type { Platform } from '../platform/types.ts';
import type { SettingsStore } from '../utils/settingsStore.ts';
import { Installation } from './installation.ts';

/** One that dies is started again, and each may take its time. */
const SERVER_TRIES = 3;

const FEED_FOLDERS: Record<string, string> = { darwin: '/updates/mac/', win32: '/updates/win/' };

/** Where updates come from, and whose they must be. */
export interface UpdateSource {
  /** As Node names it. */
  system: string;
  /** Ed25519, in base64; empty: nobody publishes updates for this build. */
  publicKey: string;
  locateServer: LocateServer;
}

export interface GateSurroundings {
  platform: Platform;
  appearance: Appearance;
  /** Keeps what the workspace is told of an update. */
  store: SettingsStore;
}

/** Brings an installed build up to date before it starts. Everywhere else it answers at once and loads nothing. */
export async function runForcedUpdateGate(surroundings: GateSurroundings, source: UpdateSource): Promise<boolean> {
  const { appPath, isPackaged } = surroundings.platform;
  const folder = FEED_FOLDERS[source.system];
  if (!isPackaged || !folder || !source.publicKey) return true;
  const installation = Installation.find(appPath);
  if (!installation) return true;
  const { passUpdateGate } = await import('./updateGate.ts');
  return passUpdateGate(surroundings, { ...source, folder }, installation);
}

/**
 * Ends the trial of a new build once its server answers too. Where it fails, the launcher takes the build before,
 * and that one may look for its own data until it has a server as well.
 */
export async function confirmStart(platform: Pick<Platform, 'appPath' | 'quit'>, askServer: () => Promise<unknown>): Promise<void> {
  const installation = Installation.find(platform.appPath);
  if (!installation?.isOnTrial && !installation?.hasGoneBack) return;
  if (await hasAnswered(askServer)) installation.confirm();
  else giveWay(platform);
}

/** Ends a new build that doesn't work, so that the one before takes over. Every other stays: there is none to take its place. */
export function giveWay(platform: Pick<Platform, 'appPath' | 'quit'>): void {
  if (Installation.find(platform.appPath)?.isOnTrial) platform.quit(1);
}

async function hasAnswered(askServer: () => Promise<unknown>): Promise<boolean> {
  for (let tries = 0; tries < SERVER_TRIES; tries += 1) {
    try {
      await askServer();
      return true;
    } catch (error) {
      console.error('The new build has no server yet:', error);
    }
  }
  return false;
}
