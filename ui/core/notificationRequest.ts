import type { NotificationTone } from '#domain/notifications';
import type { Topic } from './eventBus';

/** What any part of the workspace emits to tell the user something: a toast, kept in the history. */
export interface NotificationRequest {
  tone?: NotificationTone;
  eyebrow?: string;
  title?: string;
  message?: string;
  /** Names the condition reported, "<kind>:<id>[:<more>]": the user hears of it once. */
  sourceKey?: string;
  /** Where the entry leads, see the notification container; an action may name it as well. */
  destination?: string;
  action?: { event: Topic; label?: string };
  /** Milliseconds; 0 keeps the toast until it is dismissed. */
  duration?: number;
}

declare module '#core/eventBus' {
  interface Topics {
    'Notification:Show': NotificationRequest;
  }
}
