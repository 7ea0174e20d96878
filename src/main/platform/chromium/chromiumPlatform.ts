import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { pageOrigin } from '../address.ts';
import { Emitter } from '../emitter.ts';
import { claimSingleInstance } from '../singleInstance.ts';
import { plainWindow } from '../nativeWindow.ts';
import { machineId, openExternal, openFile, registerSchemeClient, userDataFolder } from '../system.ts';
import type { LocalServer, PermissionRequest, Platform, PlatformEvents, PlatformWindow, Rectangle, SchemeReply, SchemeRequest, WindowOptions } from '../types.ts';
import { X11Desktop } from '../x11/x11Desktop.ts';
import { Bridge } from './bridge.ts';
import { Browser, type Target } from './browser.ts';
import { BrowserCookies } from './cookies.ts';
import { Page } from './page.ts';
import { pageScript } from './pageScript.ts';
import { Permissions } from './permissions.ts';
import { RequestGate } from './requests.ts';
import { Screen } from './screen.ts';
import { photograph } from './photograph.ts';
import { BrowserTheme } from './theme.ts';
import { readColour, Window } from './window.ts';

const NO_BROWSER = 'Lumeto needs Chromium, Chrome or Edge to show its window: install one, or name its program in LUMETO_BROWSER.';

const isHeadless = process.env.LUMETO_HEADLESS === '1';

interface Attached {
  sessionId: string;
  target: Target;
}

/** The desktop as the Chromium-family browser of this computer offers it. */
export class ChromiumPlatform extends Emitter<PlatformEvents> implements Platform {
  readonly isPackaged = process.env.LUMETO_DEVELOPMENT !== '1';
  readonly appPath = dirname(fileURLToPath(import.meta.url));
  readonly userDataPath = userDataFolder();
  readonly version = readVersion(this.appPath);
  readonly windowChrome = null;
  readonly passwordPicker = null;
  readonly theme = new BrowserTheme(process.env.LUMETO_THEME);
  readonly screen = new Screen();
  readonly bridge = new Bridge();
  readonly cookies: BrowserCookies;
  readonly machineId = machineId;
  readonly openExternal = openExternal;
  readonly openFile = openFile;
  readonly registerSchemeClient = registerSchemeClient;
  shellVersion = '';

  private readonly openWindows = new Set<Window>();
  private readonly pages = new Map<string, Page>();
  private readonly awaited: ((attached: Attached) => void)[] = [];
  private localServer: LocalServer | null = null;
  private x11: X11Desktop | null = null;
  private browser: Browser | null = null;
  private announceBrowser: (browser: Browser) => void = () => {};
  private permissions: Permissions | null = null;
  private serve: (request: SchemeRequest) => Promise<SchemeReply> = () => Promise.reject(new Error('Nothing serves the page'));
  private permissionRule: (request: PermissionRequest) => boolean = () => false;
  private leaveInstance: () => void = () => {};
  private isQuitting = false;

  constructor() {
    super();
    this.cookies = new BrowserCookies(new Promise((resolve) => (this.announceBrowser = resolve)));
    this.theme.on('updated', () => this.pages.forEach((page) => this.showTheme(page)));
  }

  windows = (): PlatformWindow[] => [...this.openWindows];

  async requestSingleInstance(): Promise<boolean> {
    const leave = await claimSingleInstance(this.userDataPath, process.argv, (values) => this.emit('second-launch', values));
    if (leave) this.leaveInstance = leave;
    return leave !== null;
  }

  async start(localServer: LocalServer | null): Promise<void> {
    if (!process.env.LUMETO_BROWSER) throw new Error(NO_BROWSER);
    this.localServer = localServer;
    if (process.platform === 'linux' && !isHeadless) this.x11 = await X11Desktop.open();
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => this.quit());
  }

  async createWindow(options: WindowOptions): Promise<PlatformWindow> {
    const attached = new Promise<Attached>((resolve) => this.awaited.push(resolve));
    const bounds = (await this.x11?.centre(options)) ?? { x: 0, y: 0, width: options.width, height: options.height };
    const style = { frameless: options.frameless ?? false, background: readColour(options.backgroundColour) };
    const cover = this.x11?.cover(bounds, style.background) ?? null;
    this.browser ??= this.launch(bounds);
    const native = this.x11?.nextWindow(this.browser.pid ?? 0, style, cover);
    const { sessionId, target } = await attached;
    const page = new Page(this.browser, target.targetId, sessionId, pageScript(this.appPath, options.bridgeScript ?? ''));
    this.adopt(page);
    const window = new Window(page, bounds, options, (await native) ?? { ...plainWindow, hasTitleBar: !isHeadless });
    this.openWindows.add(window);
    window.once('closed', () => this.openWindows.delete(window));
    return window;
  }

  serveScheme(handler: (request: SchemeRequest) => Promise<SchemeReply>): void {
    this.serve = handler;
  }

  setPermissionRule(rule: (request: PermissionRequest) => boolean): void {
    this.permissionRule = rule;
  }

  quit(exitCode = 0): void {
    if (this.isQuitting) return;
    this.isQuitting = true;
    this.emit('before-quit');
    void (this.browser?.close() ?? Promise.resolve()).then(() => {
      this.leaveInstance();
      process.exit(exitCode);
    });
  }

  private launch(bounds: Rectangle): Browser {
    const browser = new Browser(process.env.LUMETO_BROWSER ?? '', {
      profileFolder: join(this.userDataPath, 'browser'),
      firstPage: this.isPackaged ? `${pageOrigin}/` : (process.env.LUMETO_DEV_URL ?? ''),
      bounds,
      theme: this.theme.override,
      headless: isHeadless,
      localServer: this.localServer,
      devToolsPort: process.env.LUMETO_DEVTOOLS_PORT,
    });
    new RequestGate(
      browser,
      (frameId) => this.pages.get(frameId) ?? [...this.pages.values()].find((page) => page.frames.get(frameId)),
      (request) => this.serve(request),
    );
    this.permissions = new Permissions(browser, (request) => this.permissionRule(request));
    browser.on('attached', (attached) => this.attached(browser, attached));
    browser.on('detached', (sessionId) => [...this.pages.values()].find((page) => page.sessionId === sessionId)?.destroy());
    browser.on('target-changed', ({ targetId, title }) => this.openWindows.forEach((window) => window.page.targetId === targetId && (window.title = title)));
    browser.on('gone', () => {
      this.pages.forEach((page) => page.destroy());
      this.quit();
    });
    const filter = [{ type: 'page' }, { exclude: true }];
    browser.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter }).catch(() => {});
    browser.send<{ product: string }>('Browser.getVersion').then(({ product }) => (this.shellVersion = product), () => {});
    this.announceBrowser(browser);
    return browser;
  }

  /** A page that nobody here has asked for is closed before anything loads in it. */
  private attached(browser: Browser, attached: Attached): void {
    const take = this.awaited.shift();
    if (take) take(attached);
    else browser.send('Target.closeTarget', { targetId: attached.target.targetId }).catch(() => {});
  }

  private adopt(page: Page): void {
    this.pages.set(page.targetId, page);
    page.once('destroyed', () => this.pages.delete(page.targetId));
    page.on('navigating', () => this.permissions?.settle(page));
    page.on('message', ({ frame, message, contextId }) => {
      if (message.kind === 'invoke' || message.kind === 'send') {
        if (message.pointer) this.screen.pointerHeld(message.pointer, this.x11);
        this.bridge.receive(page, frame, contextId, message);
      } else if (message.kind === 'theme' && !this.theme.override) this.theme.systemChanged(message.dark);
      else if (message.kind === 'displays') void this.screen.look(page);
    });
    this.showTheme(page);
    void this.screen.look(page);
    this.emit('page-created', page);
    if (process.env.LUMETO_SCREENSHOT) void photograph(page, process.env.LUMETO_SCREENSHOT).finally(() => this.quit());
    page.order('Runtime.runIfWaitingForDebugger');
  }

  private showTheme(page: Page): void {
    const features = [{ name: 'prefers-color-scheme', value: this.theme.override ?? '' }];
    page.order('Emulation.setEmulatedMedia', { features });
  }
}

function readVersion(appPath: string): string {
  try {
    return (JSON.parse(readFileSync(join(appPath, 'package.json'), 'utf8')) as { version: string }).version;
  } catch {
    return '';
  }
}
