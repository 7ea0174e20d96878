import type { Appearance } from '../appearance.ts';
import type { LocateServer } from '../ipc/fragments/transport.ts';
import type { Platform } from '../platform/types.ts';
import type { SettingsStore } from '../utils/settingsStore.ts';
import { Installation } from './installation.ts';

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
  if (!installation?.isWritable) return true;
  const { passUpdateGate } = await import('./updateGate.ts');
  return passUpdateGate(surroundings, { ...source, folder }, installation);
}

/** The launcher gives a new build up that never gets this far. */
export async function confirmStart({ appPath }: Pick<Platform, 'appPath'>, answers: () => Promise<unknown>): Promise<void> {
  const installation = Installation.find(appPath);
  if (!installation?.isOnTrial) return;
  try {
    await answers();
    installation.confirm();
  } catch (error) {
    console.error('The new build is still on trial:', error);
  }
}
