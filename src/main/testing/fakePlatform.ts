/*
 * Stands in for the desktop platform in tests and holds its state in memory. A platform creates
 * windows, a window owns one page, and a page owns one main frame. Many calls are kept as last
 * values or growing lists for a test to read back, and state changes that code listens for go out
 * as events. The bridge passes calls and notices to registered functions, with a sender derived
 * from a window. A test may also assign the public fields directly, but then no event goes out.
 */
import { Emitter } from '../platform/emitter.ts';
import type {
  BridgeEvent,
  BridgeRegistrar,
  ClaimedKey,
  Display,
  EditCommand,
  Menu,
  PageEvents,
  PageRules,
  PermissionRequest,
  Platform,
  PlatformEvents,
  PlatformFrame,
  PlatformPage,
  PlatformWindow,
  Rectangle,
  SchemeReply,
  SchemeRequest,
  SpellChecker,
  ThemeSource,
  Unsubscribe,
  WindowEvents,
  WindowOptions,
} from '../platform/types.ts';

/**
 * Closing a window marks its page destroyed but not this frame, so a test sets `destroyed` or
 * `detached` by hand when it wants a frame that is gone.
 */
export class FakeFrame implements PlatformFrame {
  detached = false;
  destroyed = false;
  constructor(
    public url = 'lumeto://app/',
    readonly parent: PlatformFrame | null = null,
  ) {}
  isDestroyed = (): boolean => this.destroyed;
}

export class FakePage extends Emitter<PageEvents> implements PlatformPage {
  readonly mainFrame = new FakeFrame();
  readonly processId = 4321;
  readonly sent: unknown[][] = [];
  readonly loads: string[] = [];
  readonly claimedKeys: ClaimedKey[] = [];
  /**
   * One list for edits, spelling replacements, developer tools and inspection, so that their
   * relative order can be checked too.
   */
  readonly orders: string[] = [];
  reloads = 0;
  zoomFactor = 0;
  rules: PageRules | null = null;
  destroyed = false;
  isDestroyed = (): boolean => this.destroyed;
  /**
   * Emits `loaded` before the caller gets the promise, so a listener has to be attached before the
   * call.
   */
  async load(url: string): Promise<void> {
    this.loads.push(url);
    this.emit('loaded');
  }
  reload(): void {
    this.reloads += 1;
  }
  send(...values: unknown[]): void {
    this.sent.push(values);
  }
  setZoomFactor(factor: number): void {
    this.zoomFactor = factor;
  }
  setRules(rules: PageRules): void {
    this.rules = rules;
  }
  claimKeys(keys: ClaimedKey[]): void {
    this.claimedKeys.push(...keys);
  }
  edit(command: EditCommand): void {
    this.orders.push(command);
  }
  replaceMisspelling(text: string): void {
    this.orders.push(`replace ${text}`);
  }
  toggleDeveloperTools(): void {
    this.orders.push('developer tools');
  }
  inspectCentre(): void {
    this.orders.push('inspect');
  }
}

export class FakeWindow extends Emitter<WindowEvents> implements PlatformWindow {
  readonly id = 1;
  readonly page = new FakePage();
  readonly hasSystemTitleBar = false;
  /**
   * The ordinary bounds. `getBounds` answers with the work area while the window is maximised or
   * fullscreen, and with these again afterwards.
   */
  bounds: Rectangle;
  smallest = [0, 0];
  largest = [0, 0];
  resizable = false;
  backgroundColour: string;
  icon = '';
  visible = true;
  focused = true;
  minimised = false;
  maximised = false;
  fullscreen = false;
  destroyed = false;
  private maximisable = true;
  private fullscreenable = true;

  constructor(
    options: Partial<WindowOptions> = {},
    readonly workArea: Rectangle = { x: 0, y: 0, width: 1920, height: 1040 },
  ) {
    super();
    // The corner centres the default 380 by 500 in the default work area: (1920 - 380) / 2 = 770
    // and (1040 - 500) / 2 = 270. Another size keeps the same corner.
    this.bounds = { x: 770, y: 270, width: options.width ?? 380, height: options.height ?? 500 };
    this.backgroundColour = options.backgroundColour ?? '';
  }

  isDestroyed = (): boolean => this.destroyed;
  isVisible = (): boolean => this.visible;
  isFocused = (): boolean => this.focused;
  isMinimised = (): boolean => this.minimised;
  isMaximised = (): boolean => this.maximised;
  isFullscreen = (): boolean => this.fullscreen;
  isMaximisable = (): boolean => this.maximisable;
  isFullscreenable = (): boolean => this.fullscreenable;
  getTitle = (): string => 'Lumeto';
  getBounds = (): Rectangle => (this.maximised || this.fullscreen ? this.workArea : this.bounds);
  setBounds(bounds: Rectangle): void {
    this.bounds = bounds;
    this.emit('resize');
  }
  setMinimumSize = (...size: number[]): void => void (this.smallest = size);
  setMaximumSize = (...size: number[]): void => void (this.largest = size);
  setResizable = (resizable: boolean): void => void (this.resizable = resizable);
  setMaximisable = (maximisable: boolean): void => void (this.maximisable = maximisable);
  setFullscreenable = (fullscreenable: boolean): void => void (this.fullscreenable = fullscreenable);
  /**
   * The state changes before the event, because a listener such as the fullscreen watch reads
   * `isFullscreen()` while it is being told.
   */
  setFullscreen(fullscreen: boolean): void {
    this.fullscreen = fullscreen;
    this.emit(fullscreen ? 'enter-fullscreen' : 'leave-fullscreen');
  }
  setBackgroundColour = (colour: string): void => void (this.backgroundColour = colour);
  setIcon = (file: string): void => void (this.icon = file);
  setSystemButtonsVisible = (): void => {};
  show = (): void => void (this.visible = true);
  focus = (): void => void (this.focused = true);
  minimise = (): void => void (this.minimised = true);
  restore = (): void => void (this.minimised = false);
  maximise(): void {
    this.maximised = true;
    this.emit('maximise');
  }
  unmaximise(): void {
    this.maximised = false;
    this.emit('unmaximise');
  }
  /**
   * `closing` goes out while the window still counts as alive, and `closed` only once it and its
   * page report destroyed, so a `closed` listener no longer finds it in the platform's
   * `windows()`. A `closing` listener can't stop the close.
   */
  close(): void {
    this.emit('closing');
    this.destroyed = true;
    this.page.destroyed = true;
    this.emit('closed');
  }
  giveWay = (): void => this.close();
}

export class FakeBridge implements BridgeRegistrar {
  private readonly handlers = new Map<string, (event: BridgeEvent, ...values: unknown[]) => unknown>();
  /**
   * An event carries one payload, hence sender and values travel together as an object and are
   * spread again in `on`.
   */
  private readonly listeners = new Emitter<Record<string, { event: BridgeEvent; values: unknown[] }>>();

  handle(channel: string, handler: (event: BridgeEvent, ...values: unknown[]) => unknown): void {
    // One handler for a channel: a second registration fails until `removeHandler` has freed the
    // name.
    if (this.handlers.has(channel)) throw new Error(`${channel} has a handler already`);
    this.handlers.set(channel, handler);
  }
  removeHandler = (channel: string): void => void this.handlers.delete(channel);
  on = (channel: string, listener: (event: BridgeEvent, ...values: unknown[]) => void): Unsubscribe =>
    this.listeners.on(channel, ({ event, values }) => listener(event, ...values));

  /** A call as the window's own page makes it, unless another sender is named. */
  async invoke(sender: FakeWindow | BridgeEvent, channel: string, ...values: unknown[]): Promise<unknown> {
    const handler = this.handlers.get(channel);
    // Inside an async method this becomes a rejected promise, as does whatever the handler throws.
    if (!handler) throw new Error(`${channel} has no handler`);
    return handler(eventFrom(sender), ...values);
  }
  notify(sender: FakeWindow | BridgeEvent, channel: string, ...values: unknown[]): void {
    this.listeners.emit(channel, { event: eventFrom(sender), values });
  }
}

/**
 * A window stands for its own page and main frame. A ready-made event passes through untouched,
 * which lets a test name a foreign page or a subframe.
 */
function eventFrom(sender: FakeWindow | BridgeEvent): BridgeEvent {
  return sender instanceof FakeWindow ? { page: sender.page, frame: sender.page.mainFrame } : sender;
}

class FakeTheme extends Emitter<{ updated: void }> {
  source: ThemeSource = 'system';
  isSystemDark = false;
  get isDark(): boolean {
    // An explicit source wins over the system: with 'light' the answer is false even if
    // `isSystemDark` is true. Assigning `isSystemDark` emits nothing, so a test emits `updated`
    // itself where listeners matter.
    return this.source === 'system' ? this.isSystemDark : this.source === 'dark';
  }
  setSource(source: ThemeSource): void {
    this.source = source;
    this.emit('updated');
  }
}

class FakeSpellChecker implements SpellChecker {
  availableLanguages = ['en-GB'];
  isEnabled = false;
  languages: string[] = [];
  readonly ownWords: string[] = [];
  enable = (): void => void (this.isEnabled = true);
  setLanguages = (languages: string[]): void => void (this.languages = languages);
  addWord = (word: string): void => void this.ownWords.push(word);
}

export class FakePlatform extends Emitter<PlatformEvents> implements Platform {
  isPackaged = true;
  appPath = '';
  userDataPath = '';
  readonly version = '1.2.3';
  readonly shellVersion = '156';
  readonly theme = new FakeTheme();
  readonly spellChecker = new FakeSpellChecker();
  readonly bridge = new FakeBridge();
  /**
   * Keeps closed windows too; `windows()` leaves those out.
   */
  readonly openWindows: FakeWindow[] = [];
  readonly exitCodes: number[] = [];
  readonly restarts: string[] = [];
  readonly cookies = { get: async () => [], set: async () => {}, remove: async () => {} };
  readonly windowChrome = null;
  passwordPicker: Platform['passwordPicker'] = null;
  permissionRule: (request: PermissionRequest) => boolean = () => false;
  schemeHandler: ((request: SchemeRequest) => Promise<SchemeReply>) | null = null;
  menus: Menu[] | null = null;
  isFirstInstance = true;
  cursor = { x: 0, y: 0 };
  displays: Display[] = [
    { bounds: { x: 0, y: 0, width: 1920, height: 1080 }, workArea: { x: 0, y: 0, width: 1920, height: 1040 }, primary: true },
  ];
  /**
   * Read at each call, so a test may assign new `displays` or another `cursor` after construction.
   */
  readonly screen = { displays: () => this.displays, cursor: () => this.cursor, pressed: () => this.cursor };

  windows = (): FakeWindow[] => this.openWindows.filter((window) => !window.destroyed);
  requestSingleInstance = async (): Promise<boolean> => this.isFirstInstance;
  start = async (): Promise<void> => {};
  async createWindow(options: WindowOptions): Promise<FakeWindow> {
    const window = new FakeWindow(options);
    // Listed before the event, so that a `page-created` listener can already find the window
    // through `windows()`.
    this.openWindows.push(window);
    this.emit('page-created', window.page);
    return window;
  }
  serveScheme = (handler: (request: SchemeRequest) => Promise<SchemeReply>): void => void (this.schemeHandler = handler);
  setPermissionRule = (rule: (request: PermissionRequest) => boolean): void => void (this.permissionRule = rule);
  registerSchemeClient = (): void => {};
  setMenu = (menus: Menu[] | null): void => void (this.menus = menus);
  openExternal = async (): Promise<void> => {};
  machineId = async (): Promise<string> => 'machine';
  userFolder = async (name: string): Promise<string> => `/nobody/${name}`;
  chooseFile: Platform['chooseFile'] = async () => null;
  readonly failures: string[] = [];
  tellFailure = (reason: string): void => void this.failures.push(reason);
  /**
   * Only notes the exit code, 0 when none is given. No window closes and no `before-quit` goes
   * out, so a test emits that itself.
   */
  quit = (exitCode = 0): void => void this.exitCodes.push(exitCode);
  restart = (program: string): void => void this.restarts.push(program);
}
