/**
 * What the host needs of a desktop. Host code imports these types and the one
 * `platform` object, never a browser protocol; another desktop runtime is
 * another implementation of this file.
 */

export interface Point {
  x: number;
  y: number;
}

/** Screen units, outer edge. */
export interface Rectangle extends Point {
  width: number;
  height: number;
}

export interface Display {
  bounds: Rectangle;
  workArea: Rectangle;
  primary: boolean;
}

export type Unsubscribe = () => void;

/** Events by name, each with the one value its listeners get. */
export interface Events<Map> {
  on<Name extends keyof Map>(name: Name, listener: (value: Map[Name]) => void): Unsubscribe;
  once<Name extends keyof Map>(name: Name, listener: (value: Map[Name]) => void): Unsubscribe;
}

export interface PlatformFrame {
  readonly parent: PlatformFrame | null;
  /** The address now shown, in the host's own form (`lumeto://app/…`). */
  readonly url: string;
  readonly detached: boolean;
  isDestroyed(): boolean;
}

export interface Navigation {
  page: PlatformPage;
  frame: PlatformFrame;
  isMainFrame: boolean;
  url: string;
}

/** Asked before anything happens; `true` lets it happen. A rule that throws refuses. */
export interface PageRules {
  navigate(navigation: Navigation): boolean;
  redirect(navigation: Navigation): boolean;
  /** No page opens windows of its own; `true` opens the address as `openExternal` does. */
  openWindow(url: string): boolean;
  embed(url: string): boolean;
}

export type EditCommand = 'copy' | 'cut' | 'paste' | 'redo' | 'selectAll' | 'undo';

/** Keys that the desktop takes before the page gets them. */
export interface ClaimedKey {
  /** "Control+Shift+Z": a key's value, or its place on the keyboard ("KeyR"), with exactly these modifiers held. */
  keys: string;
  press: EditCommand | (() => void);
}

/** In the page's own units. */
export interface ContextMenuRequest extends Point {
  isEditable: boolean;
  /** Empty where nothing is misspelled. */
  misspelledWord: string;
  suggestions: string[];
}

export interface PageEvents {
  /** The user asks for a menu; the system shows none of its own. */
  'context-menu': ContextMenuRequest;
  /** A document finished loading, also after a reload. */
  loaded: void;
  /** The main frame begins to show another document. */
  navigating: Navigation;
  destroyed: void;
}

export interface PlatformPage extends Events<PageEvents> {
  readonly mainFrame: PlatformFrame;
  /** Process id of the page, where the system tells it. */
  readonly processId: number | null;
  isDestroyed(): boolean;
  /** Resolves once the document has loaded. The host's own loads pass no rule. */
  load(url: string): Promise<void>;
  reload(): void;
  /** A notice to the bridge script of the main frame. */
  send(channel: string, ...values: unknown[]): void;
  setZoomFactor(factor: number): void;
  setRules(rules: PageRules): void;
  /** From the next document on; of two claims to the same keys the first holds. */
  claimKeys(keys: ClaimedKey[]): void;
  /** As its keys would: in the focused field, or with what is selected. */
  edit(command: EditCommand): void;
  /** Puts this text in place of the word that the last menu was asked for, as one step that can be undone. */
  replaceMisspelling(text: string): void;
  /** In a development run: opens or closes them. */
  toggleDeveloperTools(): void;
  /** In a development run: shows the developer tools for the element in the middle of the page. */
  inspectCentre(): void;
}

export interface WindowEvents {
  move: void;
  resize: void;
  maximise: void;
  unmaximise: void;
  'enter-fullscreen': void;
  'leave-fullscreen': void;
  /** Still alive: the last moment to read its state. */
  closing: void;
  closed: void;
}

export interface WindowOptions {
  width: number;
  height: number;
  backgroundColour: string;
  resizable?: boolean;
  /** Without the system's title bar, where the system allows it. */
  frameless?: boolean;
  /** Above the windows of every application, where the system allows it. */
  alwaysOnTop?: boolean;
  /** Asked whenever the window is to close. */
  mayClose?(): boolean;
  /** Source text of the script that runs before every document of this window. */
  bridgeScript?: string;
}

export interface PlatformWindow extends Events<WindowEvents> {
  readonly id: number;
  readonly page: PlatformPage;
  /** The system keeps its own title bar, so the workspace leaves its own buttons out. */
  readonly hasSystemTitleBar: boolean;
  isDestroyed(): boolean;
  isVisible(): boolean;
  isFocused(): boolean;
  isMinimised(): boolean;
  isMaximised(): boolean;
  isFullscreen(): boolean;
  isMaximisable(): boolean;
  isFullscreenable(): boolean;
  getTitle(): string;
  getBounds(): Rectangle;
  /** At once, without the system's own animation. */
  setBounds(bounds: Rectangle): void;
  /** Zero by zero: no limit. */
  setMinimumSize(width: number, height: number): void;
  /** Zero by zero: no limit. */
  setMaximumSize(width: number, height: number): void;
  setResizable(resizable: boolean): void;
  setMaximisable(maximisable: boolean): void;
  setFullscreenable(fullscreenable: boolean): void;
  setFullscreen(fullscreen: boolean): void;
  setBackgroundColour(colour: string): void;
  setIcon(file: string): void;
  /** macOS: the system's own close, minimise and zoom buttons. */
  setSystemButtonsVisible(visible: boolean): void;
  show(): void;
  focus(): void;
  minimise(): void;
  restore(): void;
  maximise(): void;
  unmaximise(): void;
  close(): void;
  /** Stays until the next window is created, which takes its place on the screen. */
  giveWay(): void;
}

/** A bridge message, with who sent it as the desktop itself saw it. */
export interface BridgeEvent {
  page: PlatformPage;
  frame: PlatformFrame;
}

export interface BridgeRegistrar {
  /** A second handler for a channel is an error. */
  handle(channel: string, handler: (event: BridgeEvent, ...values: unknown[]) => unknown): void;
  removeHandler(channel: string): void;
  on(channel: string, listener: (event: BridgeEvent, ...values: unknown[]) => void): Unsubscribe;
}

export interface SchemeRequest {
  url: string;
  headers: Record<string, string>;
}

export interface SchemeReply {
  status: number;
  headers: Record<string, string>;
  body: Buffer;
}

export interface PermissionRequest {
  permission: string;
  page: PlatformPage | null;
  isMainFrame: boolean;
  requestingUrl: string;
}

export interface Cookie {
  name: string;
  value: string;
  domain: string;
  path: string;
  hostOnly: boolean;
  secure: boolean;
  httpOnly: boolean;
  sameSite: 'strict' | 'lax' | 'none' | 'unspecified';
  /** Seconds since 1970; absent for a cookie that ends with the session. */
  expires?: number;
}

/** The browsing profile's own jar, shared with the page's requests. */
export interface CookieJar {
  get(url: string): Promise<Cookie[]>;
  set(cookie: Cookie): Promise<void>;
  remove(url: string, name: string): Promise<void>;
}

/** Named, given its keys and carried out by the system itself. */
type StandardItem = EditCommand | 'bringAllToFront' | 'hide' | 'hideOthers' | 'quit' | 'showAll';

export interface ChosenItem {
  label: string;
  /** As in `ClaimedKey`. */
  keys?: string;
  /** The keys are shown beside the item and still reach the page. */
  isUnclaimed?: boolean;
  choose(): void;
}

export interface Menu {
  label: string;
  items: (ChosenItem | { standard: StandardItem; label?: string } | 'separator')[];
}

export type ThemeSource = 'light' | 'dark' | 'system';

export interface Theme extends Events<{ updated: void }> {
  readonly isDark: boolean;
  setSource(source: ThemeSource): void;
}

export interface PlatformEvents {
  /** Before anything loads in the page, so that its rules hold from the start. */
  'page-created': PlatformPage;
  /** A further launch handed over its command line and ended. */
  'second-launch': string[];
  /** The system asks to open an address of the private scheme (macOS). */
  'open-url': string;
  'before-quit': void;
  resume: void;
}

/** A server on this computer that answers for some host names, over HTTPS, and is trusted by exactly its own key. */
export interface LocalServer {
  hosts: readonly string[];
  address: string;
  port: number;
  /** SHA-256 of the public key, in base64. */
  keyFingerprint: string;
}

/** Hides or shows the title bar that macOS draws over a window in fullscreen; true when it did. */
interface WindowChrome {
  setFullscreenTitlebarHidden(window: PlatformWindow, hidden: boolean): boolean;
}

/** The system's own picker of saved passwords. */
export interface PasswordPicker {
  isAvailable(): boolean;
  request(window: PlatformWindow): Promise<{ status: string; username?: unknown; password?: unknown }>;
  cancel(): void;
}

/** What the system's dialog for opening a file offers, as far as the system can show it. */
export interface FileChoice {
  title: string;
  /** Where it opens. */
  folder: string;
  kind: { name: string; extension: string };
}

/** Underlines misspelled words in the pages' text fields and tells the menu about them. */
export interface SpellChecker {
  /** Codes such as "en-GB". */
  readonly availableLanguages: readonly string[];
  /** Before the first window. */
  enable(): void;
  /** Before the first window; otherwise the desktop chooses by itself. */
  setLanguages(languages: string[]): void;
  /** One of the user's own: right from now on, also after a restart. */
  addWord(word: string): void;
}

export interface Platform extends Events<PlatformEvents> {
  /** False in a development run. */
  readonly isPackaged: boolean;
  /** Where the application's own files lie: `dist`, `build`, the package description. */
  readonly appPath: string;
  readonly userDataPath: string;
  /** The application's own version, as its package description has it. */
  readonly version: string;
  /** Version of what shows the windows. */
  readonly shellVersion: string;
  readonly theme: Theme;
  readonly screen: {
    displays(): Display[];
    cursor(): Point;
    /** Where the button that is held went down. */
    pressed(): Point;
  };
  readonly bridge: BridgeRegistrar;
  readonly cookies: CookieJar;
  readonly spellChecker: SpellChecker;
  readonly windows: () => PlatformWindow[];
  /** Null where the system offers none. */
  readonly windowChrome: WindowChrome | null;
  /** Null where the system offers none. */
  readonly passwordPicker: PasswordPicker | null;

  /** True for the first instance; a later one hands over its arguments and gets false. */
  requestSingleInstance(): Promise<boolean>;
  /** Starts the desktop; nothing that shows or stores works before. Pages reach the local server by its host names. */
  start(localServer: LocalServer | null): Promise<void>;
  createWindow(options: WindowOptions): Promise<PlatformWindow>;
  /** Serves every request of the private scheme's origin. */
  serveScheme(handler: (request: SchemeRequest) => Promise<SchemeReply>): void;
  setPermissionRule(rule: (request: PermissionRequest) => boolean): void;
  registerSchemeClient(scheme: string): void;
  /** The application's menu bar, for windows created afterwards; null: none. Where the system shows none, its keys still work. */
  setMenu(menu: Menu[] | null): void;
  openExternal(url: string): Promise<void>;
  machineId(): Promise<string>;
  /** The user's own folders, whether they exist or not. */
  userFolder(name: 'documents' | 'downloads'): Promise<string>;
  /** The file's path, or null when the user closed the dialog without one. The dialog belongs to the window and goes with its page. */
  chooseFile(window: PlatformWindow, choice: FileChoice): Promise<string | null>;
  /** For a start that comes to nothing: also on the screen, where there is no terminal. */
  tellFailure(reason: string): void;
  quit(exitCode?: number): void;
  /** Quits, then runs this program of Node's with the arguments that this launch had. */
  restart(program: string): void;
}
