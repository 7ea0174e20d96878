import type {
  AppearancePreference,
  AppearanceState,
  BulkImportCsvResult,
  ContextMenuAction,
  ContextMenuOpenPayload,
  LumetoEventStreamHandle,
  LumetoProxyReply,
  LumetoRequestOptions,
  LumetoStreamEvent,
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

type Unsubscribe = () => void;

export type DeliveredStreamEvent = Readonly<Omit<LumetoStreamEvent, 'streamId'>>;
export type DeliveredStreamState = Readonly<Omit<LumetoStreamState, 'streamId'>>;

export interface NetworkBridge {
  checkOnline(): Promise<boolean>;
  explainOutage(): Promise<string>;
  lumetoRequest(options: LumetoRequestOptions): Promise<LumetoProxyReply>;
  lumetoTrustState(): Promise<LumetoTrustState>;
  openLumetoEventStream(
    url: string,
    onEvent: (event: DeliveredStreamEvent) => void,
    onState?: (state: DeliveredStreamState) => void,
  ): LumetoEventStreamHandle;
  qemRequest(options: QemRequestOptions): Promise<QemProxyReply>;
}

/**
 * The objects that the bridge script places on the workspace page. A bad
 * argument throws at the call, before anything is sent.
 */
export interface LumetoBridge {
  appMenu: {
    onToolbarAction(handler: (action: ToolbarAction) => void): Unsubscribe;
  };
  appShortcuts: {
    onAction(handler: (action: ShortcutAction) => void): Unsubscribe;
  };
  appearance: {
    get(): Promise<AppearanceState>;
    set(preference: AppearancePreference): Promise<AppearanceState>;
    onChanged(callback: (state: AppearanceState) => void): Unsubscribe;
  };
  bulkImportCsv: {
    /** Old files are read as those of the region. */
    open(region: string | null): Promise<BulkImportCsvResult>;
  };
  changelogUpdate: {
    getPending(version: string): Promise<PendingChangelogUpdate | null>;
    markSeen(version: string): Promise<boolean>;
  };
  contextMenu: {
    action(name: ContextMenuAction): Promise<boolean>;
    onOpen(handler: (payload: ContextMenuOpenPayload) => void): Unsubscribe;
    spellingAction(payload: SpellingActionPayload): Promise<boolean>;
  };
  externalUrl: {
    openExternalUrl(url: string): Promise<void>;
    openMerchantWebsite(merchantKey: string): Promise<boolean>;
    openSupportEmail(): Promise<boolean>;
  };
  hwid: {
    gen(): Promise<string>;
  };
  network: NetworkBridge;
  passwordAutoFill: {
    getState(): Promise<{ available: boolean }>;
    request(): Promise<PasswordAutoFillResult>;
  };
  resizeWindow: {
    resizeWindow(options?: ResizeOptions): Promise<void>;
  };
  reviewLink: {
    onOpen(handler: () => void): Unsubscribe;
    takePending(): Promise<boolean>;
  };
  stateFlags: {
    getStateFlag(key: StateFlagKey): Promise<boolean>;
    setStateFlag(key: StateFlagKey, value: boolean): Promise<void>;
  };
  systemInfo: {
    readonly arch: string;
    readonly platform: string;
    getAppVersion(): Promise<string>;
    /** True where the system keeps its own bar above the window, buttons included. */
    hasSystemTitleBar(): Promise<boolean>;
    /** The computer has slept. */
    onWake(handler: () => void): Unsubscribe;
  };
  win: {
    close(): Promise<boolean>;
    endDrag(): void;
    enterFullscreen(): Promise<boolean>;
    exitFullscreen(): Promise<boolean>;
    max(): Promise<boolean>;
    min(): Promise<boolean>;
    moveDrag(): void;
    onFullscreenChange(handler: (isFullscreen: boolean) => void): Unsubscribe;
    onMaximisedChange(handler: (isMaximised: boolean) => void): Unsubscribe;
    startDrag(): Promise<boolean>;
  };
}
