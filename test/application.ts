import { execFileSync, spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { chromium, type Browser, type Page } from 'playwright-core';
import { inject } from 'vitest';

const patienceMs = inject('patienceMs');
const STARTER = join(import.meta.dirname, '../scripts/start.mjs');

export interface ApplicationOptions {
  /** Signs the demo's user in. Otherwise the application starts as somebody new sees it. */
  demo?: boolean;
  /** A data folder to start with, kept afterwards; without one a new folder is made and removed. */
  profile?: string;
  /** X display to open the window on; without one there is no window, only its page. */
  display?: string;
  /** Further options and addresses, as after `npm run demo --`. */
  values?: string[];
  env?: Record<string, string>;
}

/** The whole application, started the way a person starts it. */
export class Application {
  private browser: Browser | null = null;
  /** The API server outlives the application by a moment, and writes into the profile until it has closed its ledger. */
  private readonly allEnded: Promise<unknown>;

  private constructor(
    readonly process: ChildProcess,
    readonly profile: string,
    private readonly isOwnProfile: boolean,
    private readonly lines: string[],
  ) {
    this.allEnded = once(process, 'close');
  }

  static async start(options: ApplicationOptions = {}): Promise<Application> {
    const application = Application.launch(options);
    await application.connect().catch(async (error: Error) => {
      await application.stop();
      throw new Error(`${error.message}\n${application.output}`);
    });
    return application;
  }

  /** Without waiting for a window: for launches that are not meant to open one. */
  static launch({ demo = false, profile, display, values = [], env = {} }: ApplicationOptions): Application {
    const folder = profile ?? mkdtempSync(join(tmpdir(), 'lumeto-test-'));
    const wanted = ['--demo', ...(demo ? [] : ['--signed-out']), ...(display ? [] : ['--headless']), ...values];
    // A stale port file would lead to the browser of an earlier start.
    rmSync(portFile(folder), { force: true });
    const child = spawn(process.execPath, [STARTER, ...wanted], {
      env: { ...process.env, DISPLAY: display ?? '', LUMETO_USER_DATA: folder, LUMETO_DEVTOOLS_PORT: '0', ...env },
    });
    const lines: string[] = [];
    for (const stream of [child.stdout, child.stderr]) stream?.setEncoding('utf8').on('data', (text: string) => lines.push(text));
    return new Application(child, folder, !profile, lines);
  }

  get output(): string {
    return this.lines.join('');
  }

  get page(): Page {
    const page = this.browser?.contexts()[0]?.pages()[0];
    if (!page) throw new Error('The application shows no page');
    return page;
  }

  get hasEnded(): boolean {
    return this.process.exitCode !== null || this.process.signalCode !== null;
  }

  /** The API server's process, or undefined while there is none. */
  get serverPid(): number | undefined {
    return childrenOf(this.process.pid).find(({ command }) => command.includes('server.js'))?.pid;
  }

  /** The window's browser. */
  get browserPid(): number | undefined {
    return childrenOf(this.process.pid).find(({ command }) => command.includes('--remote-debugging-pipe'))?.pid;
  }

  async ended(): Promise<number | null> {
    if (!this.hasEnded) await new Promise((resolve) => this.process.once('exit', resolve));
    return this.process.exitCode;
  }

  async stop(signal: NodeJS.Signals = 'SIGTERM'): Promise<void> {
    await this.browser?.close().catch(() => {});
    this.browser = null;
    this.process.kill(signal);
    await this.allEnded;
    if (this.isOwnProfile) rmSync(this.profile, { recursive: true, force: true, maxRetries: 5 });
  }

  private async connect(): Promise<void> {
    const port = await this.readPort();
    this.browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    this.page.context().setDefaultTimeout(2 * patienceMs);
    // Otherwise the page would be told a colour scheme of the test's own.
    await this.page.emulateMedia({ colorScheme: null });
    await this.page.waitForFunction(() => document.readyState === 'complete' && location.hostname !== '');
  }

  private async readPort(): Promise<string> {
    for (const end = Date.now() + 3 * patienceMs; Date.now() < end && !this.hasEnded; await pause(50)) {
      const [port] = readIfThere(portFile(this.profile)).split('\n');
      if (port) return port;
    }
    throw new Error('The application has opened no window');
  }
}

function portFile(profile: string): string {
  return join(profile, 'browser', 'DevToolsActivePort');
}

function readIfThere(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}

function childrenOf(pid: number | undefined): { pid: number; command: string }[] {
  const processes = execFileSync('ps', ['-A', '-o', 'pid=,ppid=,args='], { encoding: 'utf8' }).split('\n');
  return processes.flatMap((line) => {
    const [, own, parent, command = ''] = /^\s*(\d+)\s+(\d+)\s+(.*)$/.exec(line) ?? [];
    return Number(parent) === pid ? [{ pid: Number(own), command }] : [];
  });
}
