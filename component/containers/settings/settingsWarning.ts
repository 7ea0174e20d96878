import { EventBus } from '#core/eventBus';
import '#core/notificationRequest';
import type { NotificationTone } from '#domain/notifications';

/** Tells the user what keeps something in the panel from happening. */
export function showSettingsWarning(title: string, message: string, tone: NotificationTone = 'warning'): void {
  EventBus.emit('Notification:Show', { eyebrow: 'Settings', title, message, tone });
}
