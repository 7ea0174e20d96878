import { EventBus } from '#core/eventBus';

const eyebrow = 'Onboarding';

export function warn(title: string, message: string): void {
  EventBus.emit('Notification:Show', { eyebrow, title, message, tone: 'warning' });
}

/** What was warned about is done: it neither stays on the screen nor waits as news in the workspace. */
export function settleWarnings(): void {
  EventBus.emit('Notification:DismissToast');
  for (const entry of EventBus.get('Notification:HistoryChanged')?.entries ?? [])
    if (entry.unread && entry.eyebrow === eyebrow) EventBus.emit('Notification:DismissEntry', entry.id);
}
