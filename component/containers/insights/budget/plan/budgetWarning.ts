import { EventBus } from '#core/eventBus';
import '#core/notificationRequest';
import { UNCONFIRMED } from '#core/service/lostAnswer';
import type { Saved } from './budgetPlan';

export function showBudgetWarning(title: string, message: string): void {
  EventBus.emit('Notification:Show', { eyebrow: 'Budget', title, message, tone: 'warning' });
}

export function warnNotSaved(title: string, { code, message, isLost }: Saved, otherwise: string): void {
  // A plan that was never read refuses its saves itself, and says so.
  if (code !== 'NOT_LOADED') showBudgetWarning(isLost ? UNCONFIRMED : title, message ?? otherwise);
}
