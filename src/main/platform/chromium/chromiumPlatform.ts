import { spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { isBankConsent, pageOrigin } from '../address.ts';
import { Emitter } from '../emitter.ts';
import { plainWindow, type Size } from '../nativeWindow.ts';
import { registerSchemeClient } from '../schemeClient.ts';
import { claimSingleInstance, type Instance } from '../singleInstance.ts';
import { watchSleep } from '../sleep.ts';
import { machineId, openExternal, userDataFolder, userFolder } from '../system.ts';
import type {
  ClaimedKey,
  FileChoice,
  LocalServer,
  Menu,
  PageRules,
  PermissionRequest,
  Platform,
  PlatformEvents,
  PlatformWindow,
  Rectangle,
  SchemeReply,
  SchemeRequest,
  WindowOptions,
} from '../types.ts';
import { tellFailure } from '../failure.ts';
import { X11Desktop } from '../x11/x11Desktop.ts';
import { Browser } from './browser/browser.ts';
import { BrowserCookies } from './browser/cookies.ts';
import { profileFolderOf, waitForProfile } from './browser/profile.ts';
import { chooseFile } from './fileDialogs.ts';
import { Bridge } from './pages/bridge.ts';
import { answerLeaving, holdOpen } from './pages/holdOpen.ts';
import type { Page } from './pages/page.ts';
import { Pages } from './pages/pages.ts';
import { photograph } from './pages/photograph.ts';
import { BrowserSpellChecker } from './spellChecker.ts';
import { Screen } from './window/screen.ts';
import { BrowserTheme } from './window/theme.ts';
import { readColour, Window } from './window/window.ts';

const NO_BROWSER = 'Lumeto needs Chromium, Chrome or Edge to show its window: install one, or name its program in LUMETO_BROWSER.';

const isHeadless = process.env.LUMETO_HEADLESS === '1';

/** Where the API server's own pages open: consent of a bank, terms. */
const GUEST_SIZE = { width: 480, height: 720 };

interface Guest {
  url: string;
  rules: PageRules;
}

/** The desktop as the Chromium-family browser of this computer offers it. */
export class ChromiumPlatform extends Emitter<PlatformEvents> implements Platform {
  readonly isPackaged = process.env.LUMETO_DEVELOPMENT !== '1';
  readonly appPath = dirname(fileURLToPath(import.meta.url));
  readonly userDataPath = userDataFolder();
  private readonly profileFolder = profileFolderOf(this.userDataPath);
  readonly version = readVersion(this.appPath);
  readonly windowChrome = null;
  readonly passwordPicker = null;
  readonly theme = new BrowserTheme(process.env.LUMETO_THEME);
  readonly screen = new Screen();
  readonly spellChecker = new BrowserSpellChecker(join(this.appPath, 'dictionaries'), this.profileFolder, () =>
    [...this.openWindows].map(({ page }) => page),
  );
  readonly bridge = new Bridge();
  readonly cookies: BrowserCookies;
  readonly machineId = machineId;
  readonly userFolder = userFolder;
  readonly registerSchemeClient = registerSchemeClient;
  shellVersion = '';

  private readonly openWindows = new Set<Window>();
  private localServer: LocalServer | null = null;
  private x11: X11Desktop | null = null;
  private pages: Pages | null = null;
  private announceBrowser: (browser: Browser) => void = () => {};
  private serve: (request: SchemeRequest) => Promise<SchemeReply> = () => Promise.reject(new Error('Nothing serves the page'));
  private permissionRule: (request: PermissionRequest) => boolean = () => false;
  private instance: Instance | null = null;
  private menuKeys: ClaimedKey[] = [];
  private isQuitting = false;
  private startSuccessor: () => void = () => {};
  private opening: Promise<unknown> = Promise.resolve();

  constructor() {
    super();
    this.cookies = new BrowserCookies(new Promise((resolve) => (this.announceBrowser = resolve)));
  }

  windows = (): PlatformWindow[] => [...this.openWindows];

  async requestSingleInstance(): Promise<boolean> {
    this.instance = await claimSingleInstance(this.userDataPath, process.argv, (values) => this.emit('second-launch', values));
    if (!this.instance && process.env.LUMETO_SCREENSHOT) throw new Error('No picture is taken while Lumeto runs already: end it first.');
    return this.instance !== null;
  }

  async start(localServer: LocalServer | null): Promise<void> {
    if (!process.env.LUMETO_BROWSER) throw new Error(NO_BROWSER);
    this.localServer = localServer;
    await waitForProfile(this.profileFolder);
    watchSleep(() => this.emit('resume'));
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => this.quit());
  }

  createWindow(options: WindowOptions): Promise<PlatformWindow> {
    return this.queueWindow(options);
  }

  /** The system's own browser can't reach the server on this computer, so its pages open here. */
  async openExternal(url: string): Promise<void> {
    const isLocal = (address: string): boolean => {
      const { protocol, hostname } = new URL(address);
      return protocol === 'https:' && Boolean(this.localServer?.hosts.includes(hostname));
    };
    if (!isLocal(url)) return openExternal(url);
    const backgroundColour = this.theme.isDark ? '#000000' : '#ffffff';
    const [{ icon } = { icon: '' }] = this.openWindows;
    const window = await this.queueWindow(
      { ...GUEST_SIZE, backgroundColour },
      {
        url,
        rules: {
          navigate: (to) => isLocal(to.url),
          redirect: (to) => isLocal(to.url),
          openWindow: (to) => isBankConsent(to),
          embed: () => false,
        },
      },
    );
    if (icon) window.setIcon(icon);
  }

  serveScheme(handler: (request: SchemeRequest) => Promise<SchemeReply>): void {
    this.serve = handler;
  }

  setPermissionRule(rule: (request: PermissionRequest) => boolean): void {
    this.permissionRule = rule;
  }

  async chooseFile(window: PlatformWindow, choice: FileChoice): Promise<string | null> {
    if (isHeadless || !(window instanceof Window)) throw new Error('Without a window there is no dialog');
    return chooseFile(window, choice);
  }

  /**
   * An application window has no menu bar, and the one that macOS shows is the
   * browser's: what a menu offers is reached by its keys alone. Items without
   * keys are out of reach (the workspace has buttons for them), and the
   * standard items are those that the browser has itself.
   */
  setMenu(menus: Menu[] | null): void {
    this.menuKeys = (menus ?? [])
      .flatMap(({ items }) => items)
      .flatMap((item) =>
        typeof item === 'object' && 'choose' in item && item.keys && !item.isUnclaimed ? [{ keys: item.keys, press: item.choose }] : [],
      );
  }

  tellFailure(reason: string): void {
    console.error(reason);
    if (!this.isQuitting && !isHeadless) tellFailure(reason);
  }

  quit(exitCode = 0): void {
    if (this.isQuitting) return;
    this.isQuitting = true;
    this.instance?.leave();
    this.emit('before-quit');
    void (this.pages?.close() ?? Promise.resolve()).then(() => {
      this.instance?.end();
      this.startSuccessor();
      process.exit(exitCode);
    });
  }

  restart(program: string): void {
    this.startSuccessor = () =>
      spawn(process.execPath, [program, ...process.argv.slice(2)], { detached: true, stdio: 'ignore', windowsHide: true }).unref();
    this.quit();
  }

  /** One after the other: a new page and a new window of the system belong together only by their order. */
  private queueWindow(options: WindowOptions, guest?: Guest): Promise<Window> {
    const window = this.opening.then(() => this.openWindow(options, guest));
    this.opening = window.catch(() => {});
    return window;
  }

  private async openWindow(options: WindowOptions, guest?: Guest): Promise<Window> {
    const { alwaysOnTop = false, frameless = false } = options;
    const isFirst = this.pages === null;
    const pages = (this.pages ??= this.launch(options));
    const attached = pages.next(options.bridgeScript ?? '', (page) => prepare(page, options, guest));
    if (isFirst) await this.openDesktop();
    const { pixels, bounds } = await this.centre(options);
    const style = { alwaysOnTop, frameless, background: readColour(options.backgroundColour) };
    const before = [...this.openWindows].find(({ givesWay }) => givesWay);
    const cover = before || !pixels ? null : (this.x11?.cover(pixels, style.background) ?? null);
    const native = before?.passOn(style) ?? this.x11?.nextWindow(pages.browser.windowMark, style, cover, attached);
    if (before) pages.replace(before.page);
    else if (!isFirst) pages.browser.openWindow(bounds, guest?.url);
    const page = await attached;
    const nativeWindow = (await native) ?? plainWindow(!isHeadless);
    if (page.isDestroyed()) {
      nativeWindow.release();
      throw new Error('The window was closed before it was ready');
    }
    const window = new Window(page, bounds, options, nativeWindow, this.screen);
    // The browser gives a further window the size of the one before it.
    if (!isFirst) window.setBounds(bounds);
    this.openWindows.add(window);
    window.once('closed', () => this.openWindows.delete(window));
    return window;
  }

  /** In the system's own pixels, where it tells, and in the page's. */
  private async centre({ width, height }: Size): Promise<{ pixels?: Rectangle; bounds: Rectangle }> {
    const { pixelRatio } = this.screen;
    const pixels = await this.x11?.centre({ width: width * pixelRatio, height: height * pixelRatio });
    const { x = 0, y = 0 } = pixels ?? {};
    return { pixels, bounds: { x: Math.round(x / pixelRatio), y: Math.round(y / pixelRatio), width, height } };
  }

  /** While the browser starts: as a rule its window comes much later, and is placed before it appears. */
  private async openDesktop(): Promise<void> {
    if (process.platform !== 'linux' || isHeadless) return;
    this.x11 = await X11Desktop.open();
    if (this.x11) this.screen.pixelRatio = this.x11.pixelRatio;
  }

  private launch({ width, height }: Size): Pages {
    this.spellChecker.placeDictionaries();
    const browser = new Browser(process.env.LUMETO_BROWSER ?? '', {
      profileFolder: this.profileFolder,
      firstPage: this.isPackaged ? `${pageOrigin}/` : (process.env.LUMETO_DEV_URL ?? ''),
      bounds: { x: 0, y: 0, width, height },
      spelling: this.spellChecker,
      headless: isHeadless,
      localServer: this.localServer,
      devToolsPort: process.env.LUMETO_DEVTOOLS_PORT,
    });
    const pages = new Pages(browser, {
      appPath: this.appPath,
      isDevelopment: !this.isPackaged,
      bridge: this.bridge,
      screen: this.screen,
      theme: this.theme,
      spellChecker: this.spellChecker,
      x11: () => this.x11,
      serve: (request) => this.serve(request),
      allows: (request) => this.permissionRule(request),
      created: (page) => this.created(page),
    });
    browser.on('gone', () => {
      if (!pages.hasShown) this.tellFailure(`The browser ended before it showed a window. Try it by hand: ${process.env.LUMETO_BROWSER}`);
      this.quit(pages.hasShown ? 0 : 1);
    });
    browser.send<{ product: string }>('Browser.getVersion').then(
      ({ product }) => (this.shellVersion = product),
      () => {},
    );
    this.announceBrowser(browser);
    return pages;
  }

  private created(page: Page): void {
    page.claimKeys(this.menuKeys);
    this.emit('page-created', page);
    page.on('opens', (url) => void this.openExternal(url).catch((error: Error) => console.error(error.message)));
    const picture = process.env.LUMETO_SCREENSHOT;
    if (picture && this.openWindows.size === 0) {
      photograph(page, picture).then(
        () => this.quit(),
        (error: Error) => {
          console.error(`No picture could be taken: ${error.message}`);
          this.quit(1);
        },
      );
    }
  }
}

/** Before it shows anything. */
function prepare(page: Page, { mayClose }: WindowOptions, guest?: Guest): void {
  if (mayClose) holdOpen(page, mayClose);
  // Only the workspace may stay, and asks the user itself.
  else answerLeaving(page, () => guest !== undefined || page.isReloading);
  if (!guest) return;
  page.setRules(guest.rules);
  page.load(guest.url).catch((error: Error) => console.error(error.message));
}

function readVersion(appPath: string): string {
  try {
    return (JSON.parse(readFileSync(join(appPath, 'package.json'), 'utf8')) as { version: string }).version;
  } catch {
    return '';
  }
}
