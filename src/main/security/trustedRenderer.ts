import type { HostNotice, HostNotices, InvokeChannel, InvokeChannels, Unchecked } from '#bridge/channels';
import { settings } from '#settings';
import type {
  BridgeEvent,
  BridgeRegistrar,
  Navigation,
  PermissionRequest,
  Platform,
  PlatformFrame,
  PlatformPage,
  PlatformWindow,
} from '../platform/types.ts';

const PRODUCTION_RENDERER_PROTOCOL = `${settings.scheme}:`;
const PRODUCTION_RENDERER_HOSTNAME = 'app';
const TRUSTED_IPC_ERROR_MESSAGE = 'IPC request was rejected.';

type DevelopmentOrigin = Readonly<Pick<URL, 'protocol' | 'hostname' | 'port' | 'pathname' | 'search'>>;

let isPackagedBuild = true;
let developmentOrigin: DevelopmentOrigin | null = null;
let trustedWindow: PlatformWindow | null = null;
const securedPages = new WeakSet<PlatformPage>();

export function configureTrustedRenderer(options: { developmentUrl?: string; isPackaged: boolean }): void {
  isPackagedBuild = options.isPackaged === true;
  developmentOrigin = null;
  if (isPackagedBuild) return;
  const url = parseUrl(options.developmentUrl ?? '');
  if (!url || !['http:', 'https:'].includes(url.protocol) || !url.hostname || hasCredentials(url)) {
    throw new Error('Development renderer configuration is invalid.');
  }
  const { protocol, hostname, port, pathname, search } = url;
  developmentOrigin = Object.freeze({ protocol, hostname, port, pathname, search });
}

export function setTrustedRendererWindow(window: PlatformWindow | null): void {
  trustedWindow = window;
}

export function clearTrustedRendererWindow(window?: PlatformWindow): void {
  if (!window || window === trustedWindow) trustedWindow = null;
}

export function getTrustedRendererWindow(): PlatformWindow | null {
  return isLive(trustedWindow) && isLive(trustedWindow.page) ? trustedWindow : null;
}

export function isStructurallyTrustedLumetoUrl(value: unknown): boolean {
  const url = parseUrl(value);
  return (
    url !== null &&
    url.protocol === PRODUCTION_RENDERER_PROTOCOL &&
    url.hostname === PRODUCTION_RENDERER_HOSTNAME &&
    url.port === '' &&
    !hasCredentials(url)
  );
}

export function isTrustedRendererUrl(value: unknown): boolean {
  if (isPackagedBuild) return isStructurallyTrustedLumetoUrl(value);
  const url = parseUrl(value);
  return (
    url !== null &&
    developmentOrigin !== null &&
    !hasCredentials(url) &&
    url.protocol === developmentOrigin.protocol &&
    url.hostname === developmentOrigin.hostname &&
    url.port === developmentOrigin.port
  );
}

function isTrustedRendererEntryUrl(value: unknown): boolean {
  const url = parseUrl(value);
  if (!url || !isTrustedRendererUrl(value)) return false;
  if (isPackagedBuild) return ['', '/', '/index.html'].includes(url.pathname) && url.search === '';
  return url.pathname === developmentOrigin?.pathname && url.search === developmentOrigin.search;
}

function areSameUrls(left: unknown, right: unknown): boolean {
  const url = parseUrl(left);
  return url !== null && url.href === parseUrl(right)?.href;
}

/** Evaluated anew at every call, so a handler may ask again after a wait. */
export function isTrustedIpcSender(event: BridgeEvent): boolean {
  try {
    const window = getTrustedRendererWindow();
    return (
      window !== null && event.page === window.page && isWorkspaceFrame(event.page, event.frame) && isTrustedRendererUrl(event.frame.url)
    );
  } catch {
    return false;
  }
}

type PrivilegedHandler<Channel extends InvokeChannel> = (
  event: BridgeEvent,
  ...values: Unchecked<Parameters<InvokeChannels[Channel]>>
) => ReturnType<InvokeChannels[Channel]> | Promise<ReturnType<InvokeChannels[Channel]>>;

type PrivilegedListener<Notice extends HostNotice> = (event: BridgeEvent, ...values: Unchecked<Parameters<HostNotices[Notice]>>) => void;

/** With its sibling below the only way a bridge channel is offered. */
export function registerPrivilegedIpcHandler<Channel extends InvokeChannel>(
  registrar: BridgeRegistrar,
  channel: Channel,
  handler: PrivilegedHandler<Channel>,
): void {
  registrar.handle(channel, async (event, ...values) => {
    if (!isTrustedIpcSender(event)) throw new Error(TRUSTED_IPC_ERROR_MESSAGE);
    return handler(event, ...(values as Unchecked<Parameters<InvokeChannels[Channel]>>));
  });
}

export function registerPrivilegedIpcListener<Notice extends HostNotice>(
  registrar: BridgeRegistrar,
  notice: Notice,
  listener: PrivilegedListener<Notice>,
): ReturnType<BridgeRegistrar['on']> {
  return registrar.on(notice, (event, ...values) => {
    if (isTrustedIpcSender(event)) listener(event, ...(values as Unchecked<Parameters<HostNotices[Notice]>>));
  });
}

/** Gives every page its rules as it is created, before anything loads in it. */
export function installWebContentsSecurity(platform: Pick<Platform, 'on'>): void {
  platform.on('page-created', secureWebContents);
}

function secureWebContents(page: PlatformPage): boolean {
  if (securedPages.has(page)) return false;
  try {
    page.setRules({
      navigate: isEntryReload,
      redirect: () => false,
      openWindow: () => false,
      embed: () => false,
    });
  } catch (cause) {
    throw new Error('WebContents security installation failed.', { cause });
  }
  securedPages.add(page);
  return true;
}

/** The workspace may reload itself; every other move that a page starts is refused. */
function isEntryReload({ page, frame, isMainFrame, url }: Navigation): boolean {
  return (
    isMainFrame &&
    page === getTrustedRendererWindow()?.page &&
    isWorkspaceFrame(page, frame) &&
    isTrustedRendererEntryUrl(frame.url) &&
    isTrustedRendererEntryUrl(url) &&
    areSameUrls(frame.url, url)
  );
}

export function installSessionPermissionSecurity(platform: Pick<Platform, 'setPermissionRule'>): void {
  platform.setPermissionRule(isTrustedClipboardWrite);
}

function isTrustedClipboardWrite({ permission, page, isMainFrame, requestingUrl }: PermissionRequest): boolean {
  return (
    permission === 'clipboard-sanitized-write' &&
    isMainFrame === true &&
    page !== null &&
    page === getTrustedRendererWindow()?.page &&
    isWorkspaceFrame(page, page.mainFrame) &&
    isTrustedRendererUrl(page.mainFrame.url) &&
    isTrustedRendererUrl(requestingUrl)
  );
}

function isWorkspaceFrame(page: PlatformPage, frame: PlatformFrame): boolean {
  return isLive(page) && isLive(frame) && !frame.detached && frame === page.mainFrame && frame.parent === null;
}

function isLive<Thing extends { isDestroyed(): boolean }>(thing: Thing | null): thing is Thing {
  try {
    return thing !== null && thing.isDestroyed() === false;
  } catch {
    return false;
  }
}

function parseUrl(value: unknown): URL | null {
  return typeof value === 'string' && URL.canParse(value) ? new URL(value) : null;
}

function hasCredentials(url: URL): boolean {
  return url.username !== '' || url.password !== '';
}
