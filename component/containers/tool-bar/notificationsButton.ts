import type { NotificationHistoryState } from '#containers/notification/notificationRecords';
import { UiElement } from '#core/elements/element';
import { EventBus, type Remover } from '#core/eventBus';

/** Says how much is unread, and opens the history. */
export class NotificationsButton {
  #unsubscribe: Remover | null = null;

  onInit(): void {
    this.#unsubscribe = EventBus.subscribe('Notification:HistoryChanged', (state) => this.#show(state));
    UiElement.onEvent('openNotifications', 'click', 'ToolBar:notifications', () => EventBus.emit('Notification:ToggleHistory'));
    EventBus.emit('Notification:RequestHistory');
  }

  onDestroy(): void {
    this.#unsubscribe?.();
  }

  #show({ unreadCount, open }: NotificationHistoryState): void {
    const button = document.getElementById('openNotifications');
    if (!button) return;
    button.ariaLabel = unreadCount > 0 ? `Notifications, ${unreadCount} unread` : 'Notifications';
    button.ariaExpanded = String(open);
    button.dataset.unread = String(unreadCount > 0);
  }
}
