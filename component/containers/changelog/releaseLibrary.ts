import { appVersion } from '#core/appVersion';
import { addressOf } from '#core/service/address';
import { getStored, setStored } from '#core/state/storage';
import { parseJson } from '#domain/json';
import { normaliseVersion, readReleaseHistory, type ReleaseEntry } from '#domain/releaseNotes';
import { ReleaseNotesService } from './releaseNotesService';

const cacheKey = `websiteCopy.releases.${addressOf('GET /api/content/whats-new')}`;

/** The releases as last downloaded, newest first. */
export class ReleaseLibrary {
  releases: readonly ReleaseEntry[] = [];
  /** The last load went wrong. */
  error = false;
  private readonly service = new ReleaseNotesService();
  private pendingRequest: Promise<void> | null = null;

  constructor() {
    try {
      this.releases = readReleaseHistory(parseJson(getStored(cacheKey)));
    } catch {
      // There is none yet, or it is of no use: the server has it.
    }
  }

  get loading(): boolean {
    return this.pendingRequest !== null;
  }

  /** Settles in any case; what was there stays when the server can't help. */
  loadReleases(): Promise<void> {
    this.pendingRequest ??= this.refresh().finally(() => (this.pendingRequest = null));
    return this.pendingRequest;
  }

  has(version: string): boolean {
    return this.releases.some((release) => release.version === version);
  }

  /** Where a version stands; the running one takes the place of one that isn't there, and the newest that one's. */
  indexOf(version: string): number {
    const find = (wanted: string) => this.releases.findIndex((release) => release.version === wanted);
    const [index = 0] = [find(version), find(normaliseVersion(appVersion))].filter((place) => place >= 0);
    return index;
  }

  private async refresh(): Promise<void> {
    this.error = false;
    try {
      const { success, document } = await this.service.getReleases();
      if (!success) throw new Error('The server refused the release notes.');
      this.releases = readReleaseHistory(document);
      keep(document);
    } catch {
      this.error = true;
    }
  }
}

function keep(document: unknown): void {
  try {
    setStored(cacheKey, JSON.stringify(document));
  } catch {
    // Full: the notes then need the server next time.
  }
}
