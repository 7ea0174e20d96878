import { accessSync, constants, readFileSync, readdirSync, rmSync } from 'node:fs';
import { mkdir, rename, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { replaceFile } from '../utils/replaceFile.ts';
import { unpack } from './archive.ts';

/** Which build the launcher starts. It reads and writes the same file, see `scripts/installed/launch.mjs`. */
interface State {
  current: string;
  /** The way back. */
  previous?: string;
  /** Present until the current build has got up once: how often it may still try. */
  startsLeft?: number;
  /** Has been tried and didn't start. */
  refused?: string;
}

const STATE_FILE = 'installation.json';
const BUILDS = 'builds';
const TRIALS = 3;

/**
 * An installed application: a launcher, and one folder for each build. The file that names the
 * current build is the mark of it; a checkout has none, so no update ever touches one.
 */
export class Installation {
  private constructor(
    private readonly folder: string,
    private readonly build: string,
  ) {}

  /** Null when the running build belongs to no installation, or is no longer its current one. */
  static find(appPath: string): Installation | null {
    const installation = new Installation(dirname(dirname(appPath)), basename(appPath));
    if (basename(dirname(appPath)) !== BUILDS) return null;
    try {
      return installation.read().current === installation.build ? installation : null;
    } catch {
      return null;
    }
  }

  get launcher(): string {
    return join(this.folder, 'launch.mjs');
  }

  /** Otherwise somebody else looks after it: an administrator, or the system's own packages. */
  get isWritable(): boolean {
    try {
      for (const path of [this.folder, join(this.folder, BUILDS)]) accessSync(path, constants.W_OK);
      return true;
    } catch {
      return false;
    }
  }

  hasRefused(build: string): boolean {
    return this.read().refused === build;
  }

  /** Where a package is collected; an unfinished one waits here for the next start. */
  downloadOf(build: string): string {
    const name = `${build}.package`;
    for (const other of readdirSync(this.folder)) if (other.endsWith('.package') && other !== name) rmSync(join(this.folder, other));
    return join(this.folder, name);
  }

  /** The new build lies beside the running one, whole or not at all. */
  async add(build: string, archive: Buffer): Promise<string> {
    const folder = join(this.folder, BUILDS, build);
    const unfinished = `${folder}.unfinished`;
    await this.removeUnused();
    try {
      await mkdir(unfinished);
      await unpack(archive, unfinished);
      await rename(unfinished, folder);
    } finally {
      await rm(unfinished, { recursive: true, force: true });
    }
    return folder;
  }

  /** From the next start on. */
  switchTo(build: string): void {
    this.write({ current: build, previous: this.build, startsLeft: TRIALS });
  }

  get isOnTrial(): boolean {
    return this.read().startsLeft !== undefined;
  }

  /** The running build has shown that it works. */
  confirm(): void {
    this.write({ current: this.build });
  }

  private async removeUnused(): Promise<void> {
    const folder = join(this.folder, BUILDS);
    const unused = readdirSync(folder).filter((name) => name !== this.build);
    await Promise.all(unused.map((name) => rm(join(folder, name), { recursive: true, force: true })));
  }

  private read(): State {
    return JSON.parse(readFileSync(join(this.folder, STATE_FILE), 'utf8')) as State;
  }

  private write(state: State): void {
    replaceFile(join(this.folder, STATE_FILE), JSON.stringify(state), 0o644);
  }
}
