import { EventBus } from '#core/eventBus';
import '#core/notificationRequest';

export function showBudgetWarning(title: string, message: string): void {
  EventBus.emit('Notification:Show', { eyebrow: 'Budget', title, message, tone: 'warning' });
}
