import { createHash } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Platform } from '../platform/types.ts';
import { unpack } from './archive.ts';
import type { Feed } from './feed.ts';
import { normaliseReleaseVersion, readOfferedRelease, type UpdateRules } from './hotpatch.ts';
import type { Installation } from './installation.ts';
import { readRelease, type Release } from './release.ts';

type Desktop = Pick<Platform, 'machineId' | 'restart' | 'version'>;

interface Surroundings {
  platform: Desktop;
  feed: Feed;
  installation: Installation;
  /** The publisher's, as in the settings. */
  publicKey: string;
  /** As Node names it. */
  system: string;
}

/** Finds, fetches and installs releases. Whatever isn't signed by the publisher decides nothing and is never unpacked. */
export class Updater implements UpdateRules<Release> {
  constructor(private readonly surroundings: Surroundings) {}

  get installedVersion(): string {
    return this.surroundings.platform.version;
  }

  /** The release that this installation should have, or null. */
  async checkForUpdates(): Promise<Release | null> {
    const { feed, installation, publicKey } = this.surroundings;
    const text = await feed.read(`${process.arch}.json`);
    if (text === null) return null;
    const release = readRelease(text, publicKey);
    return (await this.isUpdateAvailable(release)) && !installation.hasRefused(buildName(release)) ? release : null;
  }

  async isUpdateAvailable(release: Release): Promise<boolean> {
    return isNewer(release.version, this.installedVersion) && this.isUpdateSupported(release) && this.isWithinRollout(release);
  }

  isUpdateSupported({ system, architecture, nodeModules }: Release): boolean {
    return system === this.surroundings.system && architecture === process.arch && nodeModules === process.versions.modules;
  }

  /** The same draw at every start, and another for every release, so that nobody is always among the first. */
  async isWithinRollout(release: Release): Promise<boolean> {
    const { version, revision } = readOfferedRelease(release);
    const draw = createHash('sha256')
      .update(`${await this.surroundings.platform.machineId()} ${version}.${revision}`)
      .digest();
    return (draw.readUInt32BE() / 2 ** 32) * 100 < release.rolloutPercentage;
  }

  /** Afterwards the new build lies ready beside the running one. */
  async downloadUpdate(release: Release, onProgress: (percent: number) => void): Promise<void> {
    const { feed, installation } = this.surroundings;
    const { file, folder } = await installation.makeRoom(buildName(release));
    await feed.download(release.file, file, release.size, onProgress);
    // What is checked is what is unpacked, whatever happens to the file.
    const archive = await readFile(file);
    await rm(file);
    if (createHash('sha512').update(archive).digest('base64') !== release.sha512)
      throw new Error('The package is not the one that was published');
    try {
      await unpack(archive, folder);
      await requireSameRelease(folder, release);
    } catch (error) {
      await rm(folder, { recursive: true, force: true });
      throw error;
    }
  }

  quitAndInstall(release: Release): void {
    const { installation, platform } = this.surroundings;
    installation.switchTo(buildName(release));
    platform.restart(installation.launcher);
  }
}

/** A package that calls itself something else would be an update again at every start. */
async function requireSameRelease(folder: string, release: Release): Promise<void> {
  const described = JSON.parse(await readFile(join(folder, 'package.json'), 'utf8'));
  const [inside, outside] = [described, release].map(readOfferedRelease);
  if (inside?.version !== outside?.version || inside?.revision !== outside?.revision)
    throw new Error('The package holds another release than its description says');
}

/** No two packages share a name, also when one is published again. */
function buildName(release: Release): string {
  const { version, revision } = readOfferedRelease(release);
  return `${version}.${revision}-${Buffer.from(release.sha512, 'base64').toString('hex', 0, 6)}`;
}

function isNewer(version: unknown, installed: string): boolean {
  return normaliseReleaseVersion(version).localeCompare(normaliseReleaseVersion(installed), 'en', { numeric: true }) > 0;
}
