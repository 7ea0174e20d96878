import { spawn, type ChildProcess } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import { settings } from '#settings';
import { Emitter } from '../../emitter.ts';
import type { Rectangle } from '../../types.ts';
import { launchFlags, windowFlags, type BrowserOptions } from './launchFlags.ts';
import { prepareProfile } from './profile.ts';
import { Protocol, type ProtocolEvent } from './protocol.ts';

const CLOSING_MS = 3000;

/** Keys for banks and brokerages are the server's alone. */
const env = Object.fromEntries(Object.entries(process.env).filter(([name]) => !/^LUMETO_\w+_KEYS$/.test(name)));

export interface Target {
  targetId: string;
  type: string;
  title: string;
  url: string;
}

interface BrowserEvents {
  attached: { sessionId: string; target: Target };
  detached: string;
  'target-changed': Target;
  /** Of the page whose process has died. */
  crashed: string;
  'request-paused': Record<string, unknown>;
  gone: void;
}

/** The browser's process: one child that lives exactly as long as its pipe. */
export class Browser extends Emitter<BrowserEvents> {
  private readonly protocol: Protocol;
  private readonly sessions = new Map<string, (event: ProtocolEvent) => void>();
  private readonly process: ChildProcess;
  private readonly exited: Promise<void>;

  constructor(
    private readonly executable: string,
    private readonly options: BrowserOptions,
  ) {
    super();
    prepareProfile(options);
    this.process = spawn(executable, launchFlags(options), { env, stdio: ['ignore', 'ignore', logTarget(), 'pipe', 'pipe'] });
    const [, , , input, output] = this.process.stdio;
    this.protocol = new Protocol(input as Writable, output as Readable, (event) => this.receive(event));
    this.exited = new Promise((resolve) => {
      this.process.once('exit', () => resolve());
      this.process.once('error', (error) => {
        console.error('The browser could not be started:', error.message);
        resolve();
      });
    });
    void this.exited.then(() => this.emit('gone'));
  }

  /** By what its windows are known: in a sandbox it has another number than outside. */
  get windowMark(): number | string {
    return process.env.LUMETO_BROWSER_FOLDER ? settings.appName : (this.process.pid ?? 0);
  }

  send<Result = unknown>(method: string, params?: object, sessionId?: string): Promise<Result> {
    return this.protocol.send<Result>(method, params, sessionId);
  }

  /** For orders whose failure only means that their object has gone. */
  order(method: string, params?: object, sessionId?: string): void {
    this.send(method, params, sessionId).catch(() => {});
  }

  listen(sessionId: string, listener: (event: ProtocolEvent) => void): void {
    this.sessions.set(sessionId, listener);
  }

  /** A further start with the same profile hands its window over to this process. */
  openWindow(bounds: Rectangle, firstPage = this.options.firstPage): void {
    if (this.options.headless)
      this.order('Target.createTarget', { url: firstPage, newWindow: true, width: bounds.width, height: bounds.height });
    else
      spawn(this.executable, windowFlags({ ...this.options, bounds, firstPage }), { env, stdio: 'ignore' })
        .once('error', (error) => console.error('The browser could not be asked for a further window:', error.message))
        .unref();
  }

  /** In its own time, so that cookies and storage are on the disk afterwards. */
  async close(): Promise<void> {
    const timer = setTimeout(() => this.process.kill('SIGKILL'), CLOSING_MS);
    this.order('Browser.close');
    await this.exited;
    clearTimeout(timer);
  }

  private receive(event: ProtocolEvent): void {
    if (event.method === 'Target.attachedToTarget') {
      const { sessionId, targetInfo } = event.params as { sessionId: string; targetInfo: Target };
      this.emit('attached', { sessionId, target: targetInfo });
    } else if (event.method === 'Target.detachedFromTarget') {
      const { sessionId } = event.params as { sessionId: string };
      this.sessions.delete(sessionId);
      this.emit('detached', sessionId);
    } else if (event.method === 'Target.targetInfoChanged') {
      this.emit('target-changed', (event.params as { targetInfo: Target }).targetInfo);
    } else if (event.method === 'Target.targetCrashed') {
      this.emit('crashed', (event.params as { targetId: string }).targetId);
    } else if (event.method === 'Fetch.requestPaused') {
      this.emit('request-paused', event.params);
    } else if (event.sessionId) {
      this.sessions.get(event.sessionId)?.(event);
    }
  }
}

/** Chromium talks a lot; its words are worth reading only when something is wrong with it. */
function logTarget(): 'inherit' | 'ignore' {
  return process.env.LUMETO_BROWSER_LOG ? 'inherit' : 'ignore';
}
