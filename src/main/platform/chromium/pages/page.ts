import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import { isPageUrl, pageOrigin, toHostUrl, toPageUrl } from '../../address.ts';
import { Emitter } from '../../emitter.ts';
import type { ClaimedKey, EditCommand, Navigation, PageEvents, PageRules, PlatformPage, SchemeReply } from '../../types.ts';
import { PACKED, readMessage, writeLargeReply, type FromPage, type HeldPointer, type ToPage } from '../../wire.ts';
import type { Browser } from '../browser/browser.ts';
import { handleEvent, type ProtocolEvent } from '../browser/protocol.ts';
import { DeveloperTools } from './developerTools.ts';
import { Frame, FrameTree } from './frames.ts';
import { Keys } from './keys.ts';
import { LargeReplies } from './largeReplies.ts';
import type { PageScript } from './pageScript.ts';

/** Runs in the page, where it leaves nothing behind. */
const DELIVER = '(name, detail) => void dispatchEvent(new CustomEvent(name, { detail }))';

/** The page stands still while it takes a text: about 2 ms for each 10,000 characters. */
const LONGEST_TEXT = 12 * 1024;

/** A page that dies again so soon would keep the computer busy. */
const STEADY_MS = 10_000;
const REFUSE_EVERYTHING: PageRules = { navigate: () => false, redirect: () => false, openWindow: () => false, embed: () => false };

interface PageProtocolEvents {
  'Page.frameNavigated': { frame: { id: string; loaderId: string; unreachableUrl?: string } };
  'Page.loadEventFired': object;
  'Page.frameResized': object;
  'Page.javascriptDialogOpening': { type: string };
  'Page.windowOpen': { url: string };
  'Page.lifecycleEvent': { frameId: string; name: string };
  'Runtime.bindingCalled': { name: string; payload: string; executionContextId: number };
}

interface OwnEvents extends PageEvents {
  message: { frame: Frame; message: FromPage; contextId: number };
  resized: void;
  /** An address that the page may have opened outside itself. */
  opens: string;
  /** Its window is to close, and the page has asked for a word in that. */
  leaving: void;
  /** There is something to look at. */
  painted: void;
}

interface DocumentRequest {
  frameId: string;
  url: string;
  isRedirect: boolean;
}

export class Page extends Emitter<OwnEvents> implements PlatformPage {
  readonly mainFrame: Frame;
  readonly frames: FrameTree;
  processId: number | null = null;
  /** Runs before a message that was sent with a button held. */
  locatePointer: (place: HeldPointer) => Promise<void> = async () => {};
  title = '';
  /** By an order from here. */
  isReloading = false;
  private readonly keys = new Keys(this);
  private readonly largeReplies = new LargeReplies();
  private rules = REFUSE_EVERYTHING;
  private destroyed = false;
  /** Settles when the next document will run its scripts. The page takes these in their order, so the last one stands for all. */
  prepared: Promise<unknown> = Promise.resolve();
  /** One after the other, in the order they were sent. */
  private messages: Promise<void> = Promise.resolve();
  /** Addresses the host itself has asked for: these pass no rule. */
  private ownLoads: string[] = [];
  private lastCrash = -Infinity;
  private shownLoader = '';
  private loadedLoader = '';

  private readonly handle = handleEvent<PageProtocolEvents>({
    'Page.frameNavigated': (event) => this.navigated(event),
    'Page.loadEventFired': () => this.loaded(),
    'Page.frameResized': () => this.emit('resized'),
    'Page.javascriptDialogOpening': ({ type }) => void (type === 'beforeunload' && this.emit('leaving')),
    'Page.windowOpen': ({ url }) => void (this.allows((rules) => rules.openWindow(toHostUrl(url))) && this.emit('opens', url)),
    'Page.lifecycleEvent': ({ frameId, name }) =>
      frameId === this.mainFrame.id && name === 'firstPaint' && this.shownLoader && this.emit('painted'),
    'Runtime.bindingCalled': (event) => this.called(event),
  });

  constructor(
    private readonly browser: Browser,
    readonly targetId: string,
    readonly sessionId: string,
    private readonly script: PageScript,
  ) {
    super();
    this.mainFrame = new Frame(targetId, null);
    this.frames = new FrameTree(this.mainFrame);
    browser.listen(sessionId, (event) => this.receive(event));
    // The window was opened with an address that nothing answers yet.
    this.order('Page.stopLoading');
    this.order('Page.enable');
    this.order('Page.setLifecycleEventsEnabled', { enabled: true });
    this.order('Runtime.enable');
    this.order('Runtime.addBinding', { name: script.binding });
    this.runFirst(script.source);
  }

  isDestroyed(): boolean {
    return this.destroyed;
  }

  async load(url: string): Promise<void> {
    const address = toPageUrl(url);
    this.ownLoads.push(address);
    const { loaderId, errorText } = await this.ask<{ loaderId?: string; errorText?: string }>('Page.navigate', { url: address });
    // Without the address, which may hold a secret.
    if (errorText) throw new Error(`A page could not be loaded: ${errorText}`);
    if (loaderId && this.loadedLoader !== loaderId) await this.waitForLoad();
  }

  reload(): void {
    this.ownLoads.push(toPageUrl(this.mainFrame.url));
    this.isReloading = true;
    this.order('Page.reload');
  }

  /** After the end of its process the browser would show a page of its own, which has no window buttons. */
  recover(): void {
    const isAgain = performance.now() - this.lastCrash < STEADY_MS;
    this.lastCrash = performance.now();
    console.error('The page’s process has ended; it is loaded again');
    setTimeout(() => this.destroyed || this.reload(), isAgain ? STEADY_MS : 0);
  }

  send(channel: string, ...values: unknown[]): void {
    this.post({ kind: 'notice', channel, values });
  }

  post(message: ToPage, contextId = this.frames.mainContextId): void {
    if (contextId === null) return;
    const text = JSON.stringify(message);
    // Replies may overtake each other; notices must not.
    if (message.kind !== 'reply' || text.length <= LONGEST_TEXT) this.deliver(text, contextId);
    else void this.postPacked(message.id, writeLargeReply(message), contextId);
  }

  private async postPacked(id: number, text: string, contextId: number): Promise<void> {
    const packed = await promisify(gzip)(text, { level: 1 });
    // The development server's page could fetch nothing from here.
    const canFetch = isPageUrl(toPageUrl(this.frames.frameOfContext(contextId)?.url ?? ''));
    if (packed.length > LONGEST_TEXT && canFetch)
      this.post({ kind: 'large-reply', id, path: this.largeReplies.keep(packed, contextId) }, contextId);
    else this.deliver(PACKED + packed.toString('base64'), contextId);
  }

  /** What waits under an address for the document that a frame shows. */
  takeReply(url: string, frameId: string): SchemeReply | null {
    return this.largeReplies.take(url.slice(pageOrigin.length), (contextId) => this.frames.frameOfContext(contextId)?.id === frameId);
  }

  /** Reaches the page's own script before any other script of a document runs. */
  postFirst(message: ToPage): void {
    const values = [this.script.answers, JSON.stringify(message)].map((value) => JSON.stringify(value));
    this.runFirst(`(${DELIVER})(${values.join()})`);
  }

  /** In every document from the next one on. */
  private runFirst(source: string): void {
    this.prepared = this.ask('Page.addScriptToEvaluateOnNewDocument', { source }).catch(() => {});
  }

  private deliver(text: string, contextId: number): void {
    const values = [this.script.answers, text].map((value) => ({ value }));
    this.order('Runtime.callFunctionOn', { functionDeclaration: DELIVER, arguments: values, executionContextId: contextId });
  }

  /** The browser keeps no zoom for this page, so a factor is a matter of its own style. */
  setZoomFactor(factor: number): void {
    const zoom = JSON.stringify(factor === 1 ? '' : String(factor));
    this.order('Runtime.evaluate', { expression: `document.documentElement.style.zoom = ${zoom}` });
  }

  /** A painted page is on the screen two frames later, and its words once their font is there. */
  async showsFrame(): Promise<void> {
    const expression = 'document.fonts.ready.then(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))))';
    await this.ask('Runtime.evaluate', { expression, awaitPromise: true }).catch(() => {});
  }

  /** As if it were closed by itself. */
  async tellEnd(): Promise<void> {
    await this.ask('Runtime.evaluate', { expression: "void dispatchEvent(new Event('pagehide'))" }).catch(() => {});
  }

  setRules(rules: PageRules): void {
    this.rules = rules;
  }

  claimKeys(keys: ClaimedKey[]): void {
    this.keys.claim(keys);
  }

  replaceMisspelling(text: string): void {
    this.post({ kind: 'replace-word', text });
  }

  edit(command: EditCommand): void {
    this.keys.order(command);
  }

  toggleDeveloperTools(): void {
    new DeveloperTools(this.browser, this).toggle().catch(warnOfTools);
  }

  inspectCentre(): void {
    new DeveloperTools(this.browser, this).inspectCentre().catch(warnOfTools);
  }

  ask<Result = unknown>(method: string, params?: object): Promise<Result> {
    return this.browser.send<Result>(method, params, this.sessionId);
  }

  /** For orders whose failure only means that the page has gone or moved on. */
  order(method: string, params?: object): void {
    this.browser.order(method, params, this.sessionId);
  }

  admits({ frameId, url, isRedirect }: DocumentRequest): boolean {
    const isMainFrame = frameId === this.mainFrame.id;
    if (isMainFrame && !isRedirect && this.takeOwnLoad(url)) return true;
    const frame = this.frames.get(frameId) ?? this.mainFrame;
    const navigation: Navigation = { page: this, frame, isMainFrame, url: toHostUrl(url) };
    if (isRedirect) return this.allows((rules) => rules.redirect(navigation));
    const isEmbedded = !isMainFrame && frame.url === '';
    return this.allows((rules) => (isEmbedded ? rules.embed(navigation.url) : rules.navigate(navigation)));
  }

  destroy(): void {
    if (this.destroyed) return;
    this.destroyed = true;
    this.frames.destroy();
    this.emit('destroyed');
  }

  private allows(ask: (rules: PageRules) => boolean): boolean {
    try {
      return ask(this.rules);
    } catch (error) {
      console.error('A page rule failed, so the page stays where it is:', error);
      return false;
    }
  }

  private takeOwnLoad(url: string): boolean {
    const index = this.ownLoads.findIndex((own) => withoutFragment(own) === withoutFragment(url));
    if (index < 0) return false;
    this.ownLoads.splice(0, index + 1);
    return true;
  }

  private waitForLoad(): Promise<void> {
    return new Promise((resolve, reject) => {
      const stops = [
        this.once('loaded', () => settle(resolve)),
        this.once('destroyed', () => settle(() => reject(new Error('The page has closed')))),
      ];
      const settle = (finish: () => void): void => {
        stops.forEach((stop) => stop());
        finish();
      };
    });
  }

  private receive(event: ProtocolEvent): void {
    this.frames.receive(event);
    this.handle(event);
  }

  private navigated({ frame }: PageProtocolEvents['Page.frameNavigated']): void {
    if (frame.id !== this.mainFrame.id) return;
    this.isReloading = false;
    this.shownLoader = frame.unreachableUrl ? '' : frame.loaderId;
    this.emit('navigating', { page: this, frame: this.mainFrame, isMainFrame: true, url: this.mainFrame.url });
  }

  private loaded(): void {
    if (!this.shownLoader) return;
    this.loadedLoader = this.shownLoader;
    this.emit('loaded');
  }

  /** The browser names the script context that called, and so the frame: nothing the message says about itself counts. */
  private called({ name, payload, executionContextId }: PageProtocolEvents['Runtime.bindingCalled']): void {
    const frame = this.frames.frameOfContext(executionContextId);
    const message = name === this.script.binding && frame ? readMessage(payload) : null;
    if (!frame || !message) return;
    this.messages = this.messages.then(async () => {
      if ('pointer' in message && message.pointer) await this.locatePointer(message.pointer);
      this.emit('message', { frame, message, contextId: executionContextId });
    });
  }
}

function warnOfTools(error: Error): void {
  console.warn(`The developer tools can't be reached from here (${error.message}): press F12 in the window.`);
}

function withoutFragment(url: string): string {
  return url.split('#', 1)[0] ?? '';
}
