import type { Topic } from '#core/eventBus';
import type { NotificationRequest } from '#core/notificationRequest';
import { isRecord } from '#domain/json';
import {
  longestNotificationTexts as longest,
  notificationDestinations,
  notificationTones,
  type NotificationDestination,
  type NotificationEntry,
  type NotificationTone,
} from '#domain/notifications';

/** Where entries may lead: each key with the topic that opens the place. */
export const destinations: Record<NotificationDestination, Topic> = {
  connections: 'LinkedBank:RenewAccess',
  reconciliation: 'BankSync:OpenReview',
  'bank-recovery': 'LinkedBank:OpenRecovery',
  'brokerage-capital': 'BrokerageCapital:Review',
  'main-account': 'InputLedger:CorrectMainAccount',
  'amount-owed': 'AmountsOwed:Open',
  'opening-balance': 'Transaction:EditOpening',
};

const defaultDuration = 5200;

/** A request made complete: what a toast shows. */
export interface ToastRequest {
  /** The history entry that the toast stands for, if any. */
  id?: string;
  tone: NotificationTone;
  eyebrow: string;
  title: string;
  message: string;
  sourceKey?: string;
  destination?: NotificationDestination | '';
  /** The topic that the button emits; without one there is no button. */
  actionEvent: Topic | '';
  actionLabel: string;
  /** Milliseconds; 0 stays until it is dismissed. */
  duration: number;
}

/** What an action hands over to the place it leads to. */
interface SourceIds {
  /** A brokerage or bank. */
  place?: string;
  connectionId?: string;
  accountId?: string;
  bankImportId?: string;
  activity?: 'bank' | 'brokerage';
}

export interface NotificationHistoryState {
  entries: readonly NotificationEntry[];
  unreadCount: number;
  open: boolean;
  /** Leads to the next older page; empty when there is none. */
  nextCursor: string;
  loading: boolean;
  historyLoaded: boolean;
  syncError: string;
  clearing: boolean;
}

declare module '#core/eventBus' {
  interface Topics {
    'Notification:Toast': ToastRequest;
    'Notification:HistoryChanged': NotificationHistoryState;
    'Notification:HistoryVisibility': boolean;
    'Notification:DismissEntry': string;
    'Notification:OpenEntry': string;
    'Notification:ClearOlder': string[];
    'Notification:RequestHistory': void;
    'Notification:Refresh': void;
    'Notification:LoadMore': void;
    'Notification:ToggleHistory': void;
    'Notification:OpenHistory': void;
    'Notification:CloseHistory': void;
    'Notification:DismissToast': void;
    'BankSync:OpenReview': SourceIds | undefined;
    'BrokerageCapital:Review': SourceIds;
    'AmountsOwed:Open': SourceIds | undefined;
    'InputLedger:CorrectMainAccount': SourceIds | undefined;
    'Transaction:EditOpening': SourceIds;
    'LinkedBank:OpenRecovery': SourceIds;
    'LinkedBank:RenewAccess': SourceIds;
  }
}

function readText(value: unknown): string {
  return String(value ?? '').trim();
}

function readTone(value: unknown): NotificationTone {
  return notificationTones.find((tone) => tone === readText(value).toLowerCase()) ?? 'warning';
}

/** A destination may be named itself or by the topic of the action. */
function readDestination(named: unknown, topic = ''): NotificationDestination | '' {
  return notificationDestinations.find((key) => key === named || destinations[key] === topic) ?? '';
}

export function normalisePayload(payload: unknown): ToastRequest {
  const request: Partial<Record<keyof NotificationRequest, unknown>> = isRecord(payload) ? payload : {};
  const action = isRecord(request.action) ? request.action : {};
  const tone = readTone(request.tone);
  const actionEvent = readText(action.event) as Topic | '';
  const isDuration = typeof request.duration === 'number' && Number.isFinite(request.duration) && request.duration >= 0;
  return {
    tone,
    eyebrow: (readText(request.eyebrow) || tone).slice(0, longest.eyebrow),
    title: (readText(request.title) || 'Check this setting').slice(0, longest.title),
    message: (readText(request.message) || 'This action needs your attention before it can continue.').slice(0, longest.message),
    sourceKey: readText(request.sourceKey).slice(0, longest.sourceKey),
    destination: readDestination(request.destination, actionEvent),
    actionEvent,
    actionLabel: readText(action.label) || 'Continue',
    duration: isDuration ? (request.duration as number) : defaultDuration,
  };
}

/** An entry as the server tells it; null when it is none. */
export function readServerEntry(value: unknown): NotificationEntry | null {
  if (!isRecord(value) || !readText(value.id) || !/^\d+$/.test(readText(value.sequence))) return null;
  return {
    id: readText(value.id),
    createdAt: readText(value.createdAt),
    tone: readTone(value.tone),
    eyebrow: readText(value.eyebrow),
    title: readText(value.title),
    message: readText(value.message),
    unread: value.unread === true,
    sourceKey: readText(value.sourceKey),
    destination: readDestination(value.destination),
    sequence: readText(value.sequence),
  };
}

/** Unsaved entries first, then the server's; both newest first. */
export function compareEntries(a: NotificationEntry, b: NotificationEntry): number {
  if (!a.sequence || !b.sequence) {
    if (a.sequence || b.sequence) return a.sequence ? 1 : -1;
    return Date.parse(b.createdAt) - Date.parse(a.createdAt);
  }
  const [first, second] = [BigInt(a.sequence), BigInt(b.sequence)];
  if (first === second) return 0;
  return first < second ? 1 : -1;
}

/** The id inside "<kind>:<id>[:<more>]", which the places that entries lead to ask for. */
export function sourceIds(sourceKey = ''): SourceIds {
  const id = sourceKey.split(':')[1] || undefined;
  return { connectionId: id, accountId: id, place: id };
}
