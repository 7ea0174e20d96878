/** Records that cross the bridge between the workspace page and the host. */

export type AppearancePreference = 'light' | 'dark' | 'system';

export interface AppearanceState {
  preference: AppearancePreference;
  /** What the desktop shows right now; with "system" it follows the operating system. */
  theme: 'light' | 'dark';
}

export interface ResizeOptions {
  animate?: boolean;
  height?: number;
  isLogin?: boolean;
  width?: number;
}

export interface LumetoRequestOptions {
  url: string;
  method?: string;
  headers?: Record<string, string> | null;
  body?: string | null;
}

export interface LumetoProxyReply {
  body: string;
  /** The same of a long reply, line by line: its reader needn't stand still for the whole text. */
  lines?: readonly string[];
  /** 0 when no status was received. */
  statusCode: number;
  statusMessage: string;
  /** Empty text for a header that the reply lacked. */
  headers: { etag: string; 'retry-after': string };
}

/** Which sign-in cookies the host holds; their values never leave it. */
export interface LumetoTrustState {
  hasAuth: boolean;
  hasTrustToken: boolean;
  hasTrustUser: boolean;
}

export interface LumetoStreamStartOptions {
  streamId: string;
  url: string;
}

export interface LumetoStreamEvent {
  data: string;
  event: string;
  lastEventId: string;
  streamId: string;
}

export interface LumetoStreamState {
  state: 'open' | 'retrying';
  /** 200 when open; while retrying the refusal's status, or 0. */
  statusCode: number;
  streamId: string;
}

export interface LumetoEventStreamHandle {
  readonly close: () => void;
  /** Never fails; `started` is false whatever went wrong. */
  readonly ready: Promise<{ readonly started: boolean }>;
}

export interface QemRequestOptions {
  url: string;
  method?: string;
  headers?: Record<string, string> | null;
  body?: string | null;
}

export interface QemProxyReply {
  body: string;
  statusCode: number;
  statusMessage: string;
}

export type PasswordAutoFillResult =
  | { status: 'success'; username: string; password: string }
  | { status: 'cancelled' | 'unavailable' | 'busy' | 'failed' };

export type BulkImportCsvResult = { cancelled: true } | { error: string } | { file: { name: string; size: number; text: string } };

export type ContextMenuAction = 'copy' | 'cut' | 'paste' | 'redo' | 'reload' | 'selectAll' | 'undo';

export interface SpellingContext {
  misspelledWord: string;
  suggestions: string[];
}

export interface ContextMenuOpenPayload {
  isEditable: boolean;
  spelling: SpellingContext | null;
  x: number;
  y: number;
}

export interface SpellingActionPayload {
  action: 'addToDictionary' | 'replace';
  suggestion?: string;
}

export type ToolbarAction = 'about' | 'bugReport' | 'documentation' | 'help' | 'logout' | 'monthlyReport' | 'recentChanges' | 'settings';

export type ShortcutAction = 'restEasyEntry';

export type StateFlagKey = 'auth.onboarded';

/** Left behind by an update that changed the version, until its release notes were seen. */
export interface PendingChangelogUpdate {
  fromVersion: string;
  installedByUpdater: true;
  platform: string;
  recordedAt: string;
  toVersion: string;
}
