import { setTimeout as pause } from 'node:timers/promises';
import type { PermissionRequest, SchemeReply, SchemeRequest } from '../../types.ts';
import type { X11Desktop } from '../../x11/x11Desktop.ts';
import type { Browser, Target } from '../browser/browser.ts';
import type { BrowserSpellChecker } from '../spellChecker.ts';
import type { Screen } from '../window/screen.ts';
import type { BrowserTheme } from '../window/theme.ts';
import type { Bridge } from './bridge.ts';
import { tellContextMenus } from './contextMenus.ts';
import { DEVELOPER_TOOLS } from './developerTools.ts';
import { letGo } from './holdOpen.ts';
import { Page } from './page.ts';
import { pageScript } from './pageScript.ts';
import { Permissions } from './permissions.ts';
import { RequestGate } from './requests.ts';

/** A page that hangs holds up no end. */
const LONGEST_FAREWELL_MS = 500;
/** For a further window; the first one comes when the browser has started. */
const LONGEST_OPENING_MS = 15_000;

interface PageSurroundings {
  appPath: string;
  isDevelopment: boolean;
  bridge: Bridge;
  screen: Screen;
  theme: BrowserTheme;
  spellChecker: BrowserSpellChecker;
  /** Known before the first window appears. */
  x11(): X11Desktop | null;
  serve(request: SchemeRequest): Promise<SchemeReply>;
  allows(request: PermissionRequest): boolean;
  /** The moment to give a new page its rules. */
  created(page: Page): void;
}

interface Attached {
  sessionId: string;
  target: Target;
}

/** The pages of one browser. Nothing loads in any of them before its rules hold. */
export class Pages {
  private readonly pages = new Map<string, Page>();
  private readonly awaited: ((attached: Attached) => void)[] = [];
  private readonly permissions: Permissions;
  hasShown = false;

  constructor(
    readonly browser: Browser,
    private readonly surroundings: PageSurroundings,
  ) {
    const { theme, serve, allows } = surroundings;
    new RequestGate(browser, (frameId) => this.holding(frameId), serve);
    this.permissions = new Permissions(browser, allows);
    browser.on('attached', (attached) => this.attached(attached));
    browser.on('detached', (sessionId) => this.find((page) => page.sessionId === sessionId)?.destroy());
    browser.on('target-changed', ({ targetId, title }) => {
      const page = this.pages.get(targetId);
      if (page) page.title = title;
    });
    browser.on('crashed', (targetId) => this.pages.get(targetId)?.recover());
    browser.on('gone', () => this.pages.forEach((page) => page.destroy()));
    theme.on('updated', () => this.pages.forEach((page) => this.showTheme(page)));
    const filter = [{ type: 'page' }, { exclude: true }];
    browser.order('Target.setDiscoverTargets', { discover: true, filter });
    browser.order('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter });
  }

  /** Takes the next page that the browser opens, and has it ready before anything can happen in it. */
  next(bridgeScript: string, ready: (page: Page) => void = () => {}): Promise<Page> {
    return new Promise((resolve, reject) => {
      const withdraw = (): void => {
        this.awaited.splice(this.awaited.indexOf(take), 1);
        reject(new Error('The browser has opened no further window'));
      };
      const timer = this.hasShown ? setTimeout(withdraw, LONGEST_OPENING_MS) : undefined;
      const take = ({ sessionId, target }: Attached): void => {
        clearTimeout(timer);
        const page = new Page(
          this.browser,
          target.targetId,
          sessionId,
          pageScript(this.surroundings.appPath, this.surroundings.isDevelopment, bridgeScript),
        );
        this.hasShown = true;
        this.adopt(page);
        ready(page);
        page.order('Runtime.runIfWaitingForDebugger');
        resolve(page);
      };
      this.awaited.push(take);
    });
  }

  /** A page's window stays, with the next page in it. */
  replace(page: Page): void {
    letGo(page);
    this.browser.order('Target.detachFromTarget', { sessionId: page.sessionId });
    this.browser.order('Target.attachToTarget', { targetId: page.targetId, flatten: true });
  }

  /** The browser ends its pages without a word, and they have to put by what somebody has begun to type. */
  async close(): Promise<void> {
    const told = [...this.pages.values()].map((page) => page.tellEnd());
    await Promise.race([Promise.all(told), pause(LONGEST_FAREWELL_MS)]);
    await this.browser.close();
  }

  private find(matches: (page: Page) => boolean): Page | undefined {
    return [...this.pages.values()].find(matches);
  }

  private holding(frameId: string): Page | undefined {
    return this.pages.get(frameId) ?? this.find((page) => page.frames.get(frameId) !== undefined);
  }

  private attached(attached: Attached): void {
    if (attached.target.url.startsWith(DEVELOPER_TOOLS)) return;
    const take = this.awaited.shift();
    if (take) take(attached);
    else this.refuse(attached);
  }

  /** For a page that nobody here has asked for. Its opener stands still until it runs, and would for good if it were closed first. */
  private refuse({ sessionId, target }: Attached): void {
    this.browser.order('Network.enable', {}, sessionId);
    this.browser.order('Network.setBlockedURLs', { urls: ['*'] }, sessionId);
    this.browser.order('Runtime.runIfWaitingForDebugger', {}, sessionId);
    this.browser.order('Target.closeTarget', { targetId: target.targetId });
  }

  private adopt(page: Page): void {
    const { bridge, created, screen, theme, x11 } = this.surroundings;
    this.pages.set(page.targetId, page);
    page.once('destroyed', () => this.pages.delete(page.targetId));
    page.on('navigating', () => this.permissions.settle(page));
    page.on('loaded', () => {
      void this.findProcess(page);
      void this.readTitle(page);
    });
    page.locatePointer = (place) => screen.pointerHeld(place, x11());
    page.on('message', ({ frame, message, contextId }) => {
      if (message.kind === 'invoke' || message.kind === 'send') bridge.receive(page, frame, contextId, message);
      else if (message.kind === 'theme' && !theme.override) theme.systemChanged(message.dark);
      else if (message.kind === 'displays') void screen.look(page);
    });
    tellContextMenus(page, this.surroundings.spellChecker);
    this.showTheme(page);
    void screen.look(page);
    created(page);
  }

  /** The browser tells of a new address, but not that the title has come after it. */
  private async readTitle(page: Page): Promise<void> {
    const found = await page.ask<{ targetInfo: Target }>('Target.getTargetInfo').catch(() => null);
    if (found) page.title = found.targetInfo.title;
  }

  /** The browser lists its processes without their pages; a single page is the one that has worked. */
  private async findProcess(page: Page): Promise<void> {
    if (this.pages.size > 1) return;
    type ProcessInfo = { type: string; id: number; cpuTime: number };
    const { processInfo } = await this.browser
      .send<{ processInfo: ProcessInfo[] }>('SystemInfo.getProcessInfo')
      .catch(() => ({ processInfo: [] }));
    const [busiest] = processInfo.filter(({ type }) => type === 'renderer').sort((a, b) => b.cpuTime - a.cpuTime);
    page.processId = busiest?.id ?? null;
  }

  private showTheme(page: Page): void {
    const features = [{ name: 'prefers-color-scheme', value: this.surroundings.theme.override ?? '' }];
    page.order('Emulation.setEmulatedMedia', { features });
  }
}
