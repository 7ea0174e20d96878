import { readFileSync, readdirSync, rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { replaceFile } from '../utils/replaceFile.ts';

/** Which build the launcher starts. It reads and writes the same files, see `scripts/package/startBuild.mjs`. */
interface State {
  current: string;
  /** The way back. */
  previous?: string;
  /** Present until the current build has got up once: how often it may still try. */
  startsLeft?: number;
  /** Has been tried and didn't start. */
  refused?: string;
  /** Until the build before has got up again: the data may be of the one that was refused. */
  hasGoneBack?: boolean;
}

const STATE_FILE = 'installation.json';
const OWNER_FILE = 'owner.pid';
const BUILDS = 'builds';
const TRIALS = 3;

/** An installed application: a launcher, and one folder for each build. */
export class Installation {
  private constructor(
    private readonly folder: string,
    private readonly build: string,
  ) {}

  /** Null in a checkout, and where this process may change nothing: another one runs already, or an administrator looks after it all. */
  static find(appPath: string): Installation | null {
    if (basename(dirname(appPath)) !== BUILDS) return null;
    const folder = dirname(dirname(appPath));
    try {
      const owner = Number(readFileSync(join(folder, OWNER_FILE), 'utf8'));
      return owner === process.pid ? new Installation(folder, basename(appPath)) : null;
    } catch {
      return null;
    }
  }

  get launcher(): string {
    return join(this.folder, 'launch.mjs');
  }

  hasRefused(build: string): boolean {
    return this.read().refused === build;
  }

  /** Where a build's package is collected, and where the build will lie. Half a package waits for the next start; what nobody needs goes. */
  async makeRoom(build: string): Promise<{ file: string; folder: string }> {
    const builds = join(this.folder, BUILDS);
    const file = `${build}.package`;
    const used = [file, this.build, this.read().previous];
    const unused = readdirSync(builds).filter((name) => !used.includes(name));
    await Promise.all(unused.map((name) => rm(join(builds, name), { recursive: true, force: true })));
    return { file: join(builds, file), folder: join(builds, build) };
  }

  /** From the next start on. The way back leads to a build that has got up once, and the running one may be on trial itself. */
  switchTo(build: string): void {
    const { previous = this.build } = this.read();
    this.write({ current: build, previous, startsLeft: TRIALS });
    // The next process owns the installation, though it may start before this one has ended.
    rmSync(join(this.folder, OWNER_FILE), { force: true });
  }

  get isOnTrial(): boolean {
    return this.read().startsLeft !== undefined;
  }

  get hasGoneBack(): boolean {
    return this.read().hasGoneBack ?? false;
  }

  /** The running build has shown that it works. */
  confirm(): void {
    const { hasGoneBack, refused } = this.read();
    this.write(hasGoneBack ? { current: this.build, refused } : { current: this.build });
  }

  private read(): State {
    return JSON.parse(readFileSync(join(this.folder, STATE_FILE), 'utf8')) as State;
  }

  private write(state: State): void {
    replaceFile(join(this.folder, STATE_FILE), JSON.stringify(state), 0o644);
  }
}
