import type {
  AppearancePreference,
  AppearanceState,
  BulkImportCsvResult,
  ContextMenuAction,
  ContextMenuOpenPayload,
  LumetoProxyReply,
  LumetoRequestOptions,
  LumetoStreamEvent,
  LumetoStreamStartOptions,
  LumetoStreamState,
  LumetoTrustState,
  PasswordAutoFillResult,
  PendingChangelogUpdate,
  QemProxyReply,
  QemRequestOptions,
  ResizeOptions,
  ShortcutAction,
  SpellingActionPayload,
  StateFlagKey,
  ToolbarAction,
} from './records.ts';

/** The page asks, the host answers once: arguments and reply of each channel. */
export interface InvokeChannels {
  'app:get-version': () => string;
  'appearance:get': () => AppearanceState;
  'appearance:set': (preference: AppearancePreference) => AppearanceState;
  'bulk-import:open-csv': (region: string | null) => BulkImportCsvResult;
  'changelog:mark-seen': (version: string) => boolean;
  'changelog:pending-update': (version: string) => PendingChangelogUpdate | null;
  'context-menu:action': (action: ContextMenuAction) => boolean;
  'context-menu:spelling-action': (payload: SpellingActionPayload) => boolean;
  'generate-hwid': () => string;
  'get-state-flags': (key: StateFlagKey) => boolean;
  'network:check-online': () => boolean;
  'network:lumeto': (options: LumetoRequestOptions) => LumetoProxyReply;
  'network:lumeto-stream:start': (options: LumetoStreamStartOptions) => { started: boolean };
  'network:lumeto-trust-state': () => LumetoTrustState;
  /** What to tell the user while the check fails; empty where only the network can be away. */
  'network:outage': () => string;
  'network:qem': (options: QemRequestOptions) => QemProxyReply;
  'open-external-url': (url: string) => void;
  'open-merchant-website': (merchantKey: string) => boolean;
  'open-support-email': () => boolean;
  'password-autofill:request': () => PasswordAutoFillResult;
  'password-autofill:state': () => { available: boolean };
  'resize-window': (options: ResizeOptions) => void;
  'review:take-pending': () => boolean;
  'set-state-flags': (key: StateFlagKey, value: boolean) => void;
  'win:close': () => boolean;
  'win:drag:start': () => boolean;
  'win:enter-fullscreen': () => boolean;
  'win:exit-fullscreen': () => boolean;
  'win:has-title-bar': () => boolean;
  'win:max': () => boolean;
  'win:min': () => boolean;
}

/** The page tells the host something and gets nothing back. */
export interface HostNotices {
  'network:lumeto-stream:stop': (streamId: string) => void;
  'win:drag:end': () => void;
  'win:drag:move': () => void;
  'win:unwatch-fullscreen': () => void;
  'win:watch-fullscreen': () => void;
  'win:watch-maximised': () => void;
}

/** The host tells the page something: at most one value. */
export interface PageNotices {
  'app-menu:toolbar-action': (action: ToolbarAction) => void;
  'app-shortcut:action': (action: ShortcutAction) => void;
  'appearance:changed': (state: AppearanceState) => void;
  'computer:woken': () => void;
  'context-menu:open': (payload: ContextMenuOpenPayload) => void;
  'network:lumeto-stream:event': (event: LumetoStreamEvent) => void;
  'network:lumeto-stream:state': (state: LumetoStreamState) => void;
  'review:open': () => void;
  'win:fullscreen': (isFullscreen: boolean) => void;
  'win:maximised': (isMaximised: boolean) => void;
}

export type InvokeChannel = keyof InvokeChannels;
export type HostNotice = keyof HostNotices;
export type PageNotice = keyof PageNotices;

/** The same arguments as they arrive from the other side: nothing about them is known yet. */
export type Unchecked<Values extends unknown[]> = { [Index in keyof Values]: unknown };

/**
 * What the desktop gives the bridge script to reach the host with. Values are
 * copied as JSON; a failure on the host's side rejects with the host's message.
 */
export interface BridgeTransport {
  invoke(channel: string, ...values: unknown[]): Promise<unknown>;
  send(channel: string, ...values: unknown[]): void;
  on(channel: string, listener: (...values: unknown[]) => void): () => void;
}
