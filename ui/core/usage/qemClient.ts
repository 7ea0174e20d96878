import { isRecord } from '#domain/json';
import { isUserHash, safeEventName, sanitiseProperties, type QemEvent } from '#domain/usage';
import { appVersion } from '../appVersion';
import { ListenerRegistry } from '../elements/listeners';
import { EventBus } from '../eventBus';
import { addressOf } from '../service/address';
import { UserState } from '../state/userState';
import { describeClick, elementKeyOf, RageClicks } from './clicks';
import { installHash, platformName } from './identity';
import { QemTransport } from './qemTransport';
import { reportNavigation } from './topics';
import { UsageDelivery, type FlushOptions } from './usageDelivery';
import { UsageQueue } from './usageQueue';
import { UsageSession } from './usageSession';

declare module '#core/eventBus' {
  interface Topics {
    'Account:Deleted': void;
  }
}

const QEM_ENABLED: boolean = true;
const QEM_BATCH_URL = addressOf('POST /qem/events/batch');
const QEM_FLUSH_INTERVAL_MS = 15_000;

const queue = new UsageQueue();
const transport = new QemTransport(QEM_BATCH_URL);
const delivery = new UsageDelivery(queue, transport, describeSender);
const rageClicks = new RageClicks();

let enabled = QEM_ENABLED;
/** Empty while nobody has signed in; the installation's then takes its place. */
let userIdHash = '';
/** Null until the client has booted; nothing is captured before. */
let session: UsageSession | null = null;

function boot(): void {
  if (session) return;
  session = new UsageSession(capture);
  if (!enabled) queue.clear();
  watchPage(session);
  EventBus.subscribe('Login:Success', handleLoginSuccess);
  EventBus.subscribe('Account:Deleted', disable);
  reportNavigation(QemClient);
  capture('app_opened', { source: 'system' });
  capture('session_started', { source: 'system' });
  setInterval(() => void flush(), QEM_FLUSH_INTERVAL_MS);
}

/** Queues one event; false when nothing is to be told, or not under this name. */
function capture(eventName: string, properties: Record<string, unknown> = {}): boolean {
  const event_name = safeEventName(eventName);
  if (!enabled || !session || !event_name) return false;
  const data_mode = properties.data_mode || (UserState.BANKS.CONNECTED.length ? 'bank' : 'manual');
  const { app_version, environment, platform, session_id, user_id_hash } = describeSender();
  queue.add({
    app_version,
    container: session.currentContainer,
    environment,
    event_id: crypto.randomUUID(),
    event_name,
    platform,
    properties: sanitiseProperties({ ...properties, data_mode }),
    screen: session.currentContainer,
    session_id,
    timestamp: new Date().toISOString(),
    user_id_hash,
  });
  return true;
}

function describeSender() {
  return {
    app_version: appVersion,
    environment: 'production',
    platform: platformName(),
    session_id: session?.sessionId ?? '',
    user_id_hash: userIdHash || installHash(),
  };
}

async function flush(options?: FlushOptions): Promise<boolean> {
  if (enabled) return delivery.flush(options);
  queue.clear();
  return false;
}

function setContainer(name: string, properties?: Record<string, unknown>): void {
  session?.setContainer(name, properties);
}

function enable(): void {
  enabled = QEM_ENABLED;
}

function disable(): void {
  enabled = false;
  userIdHash = '';
  transport.clearToken();
  queue.clear();
}

/** Settles once nothing about the account is on its way or waiting any more. */
async function prepareForAccountDeletion(): Promise<void> {
  disable();
  await delivery.settled();
  queue.clear();
}

function handleLoginSuccess(payload: unknown): void {
  const login = isRecord(payload) ? payload : {};
  transport.clearToken();
  enable();
  identify(String(login.telemetryUserHash || login.qemUserIdHash || '').trim());
  if ([login.firstLogin, login.isFirstLogin, login.first_login, login.is_first_login].includes(true))
    capture('first_login', { source: 'system' });
  setContainer('main_account');
}

/** What this session told before the sign-in is the user's as well. */
function identify(hash: string): void {
  userIdHash = isUserHash(hash) ? hash.toLowerCase() : '';
  if (!userIdHash) return;
  const isAnonymous = (event: QemEvent) => event.session_id === session?.sessionId && event.user_id_hash === installHash();
  queue.change((event) => (isAnonymous(event) ? { ...event, user_id_hash: userIdHash } : event));
}

function watchPage(current: UsageSession): void {
  const { onEventDo } = ListenerRegistry;
  const endIdle = () => current.endIdle();
  onEventDo(window, 'pagehide', 'usage:session', endSession, { capture: true });
  onEventDo(document, 'visibilitychange', 'usage:idle', () => {
    if (!document.hidden) return current.endIdle();
    current.startIdle();
    void flush({ keepalive: true });
  });
  onEventDo(document, 'click', 'usage:click', handleClick, { capture: true, passive: true });
  onEventDo(document, 'pointerdown', 'usage:idle', endIdle, { passive: true });
  onEventDo(document, 'keydown', 'usage:idle', endIdle, { passive: true });
}

/** A request may not get out any more, so the last events are saved first. */
function endSession(): void {
  session?.end();
  queue.save();
  transport.isPageLeaving = true;
  void flush({ keepalive: true, priorityEventNames: ['session_ended', 'app_closed'] });
}

function handleClick(event: MouseEvent): void {
  if (!enabled || !session || !(event.target instanceof Element)) return;
  const elementKey = elementKeyOf(event.target);
  const click = describeClick(event, elementKey);
  capture('screen_click', click);
  if (elementKey) capture('element_click', click);
  const place = { elementKey, screen: session.currentContainer, time: Date.now(), x: event.clientX, y: event.clientY };
  if (rageClicks.add(place)) capture('rage_click_detected', { click_type: 'rage', element_key: elementKey, source: 'system' });
}

/**
 * Tells the maker how the workspace is used: which areas, for how long, where
 * people click in vain. Never what stands there: see `sanitiseProperties`.
 */
export const QemClient = {
  boot,
  capture,
  flush,
  setContainer,
  /** The user's settings hold no choice about usage events, so the build's holds. */
  syncPreferenceFromUser: enable,
  enable,
  disable,
  prepareForAccountDeletion,
  isEnabledByConfig: () => QEM_ENABLED,
};
