import type { ContextMenuAction, LumetoTrustState, ResizeOptions, SpellingActionPayload, StateFlagKey } from '#bridge/records';
import type { LumetoBridge } from '#bridge/surface';
import { parseJson } from '#domain/json';
import { sessionStore } from './state/storage';

export type { ContextMenuAction, ContextMenuOpenPayload, SpellingContext } from '#bridge/records';

/**
 * A member of a bridge object, ready to be called; undefined where the page
 * runs without the host or with an older one. Looked up afresh at every call.
 */
export function bindBridge<O extends keyof LumetoBridge, M extends keyof LumetoBridge[O]>(
  object: O,
  member: M,
): LumetoBridge[O][M] | undefined {
  const owner: LumetoBridge[O] | undefined = (window as Partial<LumetoBridge>)[object];
  const found = owner?.[member];
  return typeof found === 'function' ? found.bind(owner) : undefined;
}

export async function isOnline({ trustNavigatorState = true } = {}): Promise<boolean> {
  if (trustNavigatorState && !navigator.onLine) return false;
  const checkOnline = bindBridge('network', 'checkOnline');
  if (!checkOnline) return navigator.onLine;
  try {
    return Boolean(await checkOnline());
  } catch {
    return false;
  }
}

/** Whether "No Connection" covers the page, and takes all its keys and clicks. */
export const isOffline = (): boolean => document.body.dataset.network_status === 'offline';

/** Why `isOnline` fails, in words for the user; empty where the network itself must be away. */
export async function explainOutage(): Promise<string> {
  return (await bindBridge('network', 'explainOutage')?.().catch(() => '')) || '';
}

/** Which sign-in cookies the host holds. */
export async function readTrustState(): Promise<LumetoTrustState> {
  let state: LumetoTrustState | undefined;
  try {
    state = await bindBridge('network', 'lumetoTrustState')?.();
  } catch {
    // Nothing is known, so nothing is trusted.
  }
  return {
    hasAuth: Boolean(state?.hasAuth),
    hasTrustToken: Boolean(state?.hasTrustToken),
    hasTrustUser: Boolean(state?.hasTrustUser),
  };
}

export async function requestContextMenuAction(action: ContextMenuAction): Promise<boolean> {
  const perform = bindBridge('contextMenu', 'action');
  if (perform) return Boolean(await perform(action));
  if (action !== 'reload') return false;
  window.location.reload();
  return true;
}

export async function requestSpellingAction(payload: SpellingActionPayload): Promise<boolean> {
  return Boolean(await bindBridge('contextMenu', 'spellingAction')?.(payload));
}

/** False without the host: then nothing else draws a window's buttons. */
export async function hasSystemTitleBar(): Promise<boolean> {
  return Boolean(await bindBridge('systemInfo', 'hasSystemTitleBar')?.());
}

export async function startWindowDrag(): Promise<boolean> {
  return Boolean(await bindBridge('win', 'startDrag')?.());
}

export function moveWindowDrag(): void {
  bindBridge('win', 'moveDrag')?.();
}

export function endWindowDrag(): void {
  bindBridge('win', 'endDrag')?.();
}

/** Rejects when the host refuses the address. */
export async function openExternalLink(address: string): Promise<boolean | void> {
  const open = bindBridge('externalUrl', 'openExternalUrl');
  if (open) return open(address);
  const trimmed = address.trim();
  if (!/^https?:\/\//i.test(trimmed)) return false;
  window.open(trimmed, '_blank', 'noopener,noreferrer');
  return true;
}

/** The host knows the merchants' addresses; the fallback serves a page without the host. */
export async function openMerchantSite(merchantKey: string, fallbackAddress: string): Promise<boolean> {
  try {
    if (!window.externalUrl) return Boolean(await openExternalLink(fallbackAddress));
    return Boolean(await bindBridge('externalUrl', 'openMerchantWebsite')?.(merchantKey));
  } catch {
    return false;
  }
}

export async function contactSupport(): Promise<boolean> {
  return Boolean(await bindBridge('externalUrl', 'openSupportEmail')?.());
}

export async function getDeviceId(): Promise<string> {
  const generate = bindBridge('hwid', 'gen');
  return generate ? generate() : 'browser-hwid';
}

function readSessionFlag(key: string): boolean | null {
  const stored = sessionStore().getItem(`stateFlag.${key}`);
  return stored === null ? null : Boolean(parseJson(stored));
}

function writeSessionFlag(key: string, value: boolean): boolean {
  try {
    sessionStore().setItem(`stateFlag.${key}`, JSON.stringify(value));
  } catch {
    // The flag then lasts until it is asked for again: without the host nothing depends on it.
  }
  return value;
}

/**
 * Reads a flag, or writes it when a value is given. The host keeps flags across
 * restarts; without it they last for the session, and one never written is null.
 */
export async function stateFlag(key: StateFlagKey, value?: boolean): Promise<boolean | null | void> {
  if (!key) return undefined;
  const read = bindBridge('stateFlags', 'getStateFlag');
  const write = bindBridge('stateFlags', 'setStateFlag');
  if (read && write) return value === undefined ? read(key) : write(key, value);
  return value === undefined ? readSessionFlag(key) : writeSessionFlag(key, Boolean(value));
}

/** Settles once the window has its size; at once without the host. */
export async function requestWindowResize(options: ResizeOptions): Promise<void> {
  await bindBridge('resizeWindow', 'resizeWindow')?.(options);
}

const windowCommands = {
  close: 'close',
  min: 'min',
  max: 'max',
  'exit-fullscreen': 'exitFullscreen',
  'enter-fullscreen': 'enterFullscreen',
} as const;

type WindowCommand = keyof typeof windowCommands;

export function controlWindow(command: WindowCommand): void {
  const member = windowCommands[command];
  if (member) void bindBridge('win', member)?.();
}
