import { EventBus } from '../eventBus';
import '../notificationRequest';

export function showTransactionWarning(title: string, message: string): void {
  EventBus.emit('Notification:Show', { eyebrow: 'Transaction', title, message, tone: 'warning' });
}
