import { closeBehindTab } from '#containers/shared-ui/dialogKeyboard';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { UiEvents } from '#core/elements/uiEvents';
import { write } from '#core/elements/write';
import { EventBus, type Remover } from '#core/eventBus';
import type { NotificationEntry } from '#domain/notifications';
import type { NotificationHistoryState } from '../notificationRecords';
import { NotificationTemplates } from './notificationTemplates';

/** Both open the panel themselves, so a click on them is no click elsewhere. */
const openers = '#openNotifications, #notificationToastHistory';
const loadingText = 'Loading notifications…';

/** The side panel with everything that the user was told. */
export class NotificationHistory extends Container {
  static override readonly containerId = 'NotificationHistory';

  private isOpen = false;
  private state: NotificationHistoryState | undefined;
  private entries: readonly NotificationEntry[] = [];
  /** A burst of notifications is drawn once. */
  private nextDrawing: number | null = null;
  /** While open: what the user had not read when it opened, and what has come since. */
  private readonly newEntryIds = new Set<string>();
  private returnFocus: Element | null = null;
  /** The button that had the focus when it was disabled or hidden. */
  private waitingButton = '';
  private subscriptions: Remover[] = [];

  private get panel(): HTMLElement | null {
    return document.getElementById('notificationHistory');
  }

  override onInit(): void {
    this.subscriptions = [
      EventBus.subscribe('Notification:HistoryChanged', (state) => this.follow(state)),
      EventBus.subscribe('Notification:ToggleHistory', () => (this.isOpen ? this.close() : this.open())),
      EventBus.subscribe('Notification:OpenHistory', () => this.open()),
      // An entry that leads somewhere closes the panel under the focus, which would be nowhere then.
      EventBus.subscribe('Notification:CloseHistory', () => this.close(this.panel?.contains(document.activeElement))),
    ];
    UiEvents.onClick('#closeNotificationHistory', () => this.close());
    UiEvents.onClick('#loadOlderNotifications', () => EventBus.emit('Notification:LoadMore'));
    UiEvents.onClick('#retryNotificationHistory', () => EventBus.emit('Notification:Refresh'));
    UiEvents.onClick('#clearOlderNotifications', () => EventBus.emit('Notification:ClearOlder', [...this.newEntryIds]));
    UiEvents.onClick('#notificationHistory [data-notification-id]', (_event, button) =>
      EventBus.emit('Notification:OpenEntry', button.dataset.notificationId ?? ''),
    );
    UiElement.onEventDo(document, 'click', 'NotificationHistory:outside', (event) => this.closeFromOutside(event));
    // Ahead of whatever lies below, which may close at the same key and lose what is being typed.
    UiElement.onEventDo(document, 'keydown', 'NotificationHistory:escape', (event) => this.closeByKey(event), { capture: true });
    UiElement.onEventDo(document, 'keydown', 'NotificationHistory:tab', (event) => {
      if (this.isOpen && this.panel) closeBehindTab(this.panel, event, () => this.close());
    });
    this.follow(EventBus.get('Notification:HistoryChanged'));
  }

  override onDestroy(): void {
    this.close(false);
    for (const unsubscribe of this.subscriptions) unsubscribe();
    if (this.nextDrawing !== null) cancelAnimationFrame(this.nextDrawing);
    UiElement.offEventDo(document, 'click', 'NotificationHistory:outside');
    UiElement.offEventDo(document, 'keydown', 'NotificationHistory:escape');
    UiElement.offEventDo(document, 'keydown', 'NotificationHistory:tab');
  }

  private open(): void {
    const { panel } = this;
    if (this.isOpen || !panel) return;
    this.returnFocus = document.activeElement;
    for (const { id } of this.entries.filter((entry) => entry.unread)) this.newEntryIds.add(id);
    this.isOpen = true;
    panel.inert = false;
    panel.ariaHidden = 'false';
    panel.dataset.state = 'open';
    EventBus.emit('Notification:DismissToast');
    EventBus.emit('Notification:HistoryVisibility', true);
    this.render();
    UiElement.getId('notificationHistoryScroll').scrollTop(0);
    UiElement.getId('closeNotificationHistory').focus();
  }

  private close(movesFocus = true): void {
    const { panel } = this;
    if (!this.isOpen || !panel) return;
    this.isOpen = false;
    const target = document.getElementById('openNotifications') ?? this.returnFocus;
    if (movesFocus && target instanceof HTMLElement) target.focus();
    panel.inert = true;
    panel.ariaHidden = 'true';
    panel.dataset.state = 'closed';
    this.newEntryIds.clear();
    EventBus.emit('Notification:HistoryVisibility', false);
  }

  private closeFromOutside({ target }: MouseEvent): void {
    // A click may have taken its own target out of the page, as "Clear All" does.
    if (!(target instanceof Element) || !target.isConnected) return;
    if (!this.panel?.contains(target) && !target.closest(openers)) this.close(false);
  }

  private closeByKey(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || !this.isOpen) return;
    event.preventDefault();
    event.stopPropagation();
    this.close();
  }

  private follow(state?: NotificationHistoryState): void {
    if (!state) return;
    if (this.isOpen && state.entries !== this.entries) {
      const known = new Set(this.entries.map(({ id }) => id));
      for (const { id, unread } of state.entries) if (unread && !known.has(id)) this.newEntryIds.add(id);
    }
    this.state = state;
    this.entries = state.entries;
    this.nextDrawing ??= requestAnimationFrame(() => this.render());
  }

  private render(): void {
    const { state } = this;
    if (this.nextDrawing !== null) cancelAnimationFrame(this.nextDrawing);
    this.nextDrawing = null;
    if (!state) return;
    const focused = document.activeElement;
    const hadFocus = this.isOpen && Boolean(this.panel?.contains(focused));
    const isNew = ({ id, unread }: NotificationEntry) => (this.isOpen ? this.newEntryIds.has(id) : unread);
    const older = state.entries.filter((entry) => !isNew(entry));
    this.renderEntries(state.entries.filter(isNew), older);
    this.renderStatus(state);
    const clearAll = document.getElementById('clearOlderNotifications') as HTMLButtonElement | null;
    if (clearAll) clearAll.disabled = state.clearing || state.loading;
    if (hadFocus) this.keepFocus(focused as HTMLElement);
    if (!state.loading && !state.clearing) this.waitingButton = '';
  }

  /** Whoever works by keyboard stays in the panel when their button is off or gone, and finds it again after a request. */
  private keepFocus(focused: HTMLElement): void {
    const isUsable = (element?: Element | null) => element?.isConnected === true && !element.matches(':disabled, [hidden]');
    const list = document.getElementById('notificationHistoryScroll');
    if (focused !== list && isUsable(focused)) return;
    if (focused !== list) this.waitingButton = focused.id;
    const heir = document.getElementById(this.waitingButton);
    (isUsable(heir) ? heir : list)?.focus({ preventScroll: true });
  }

  private renderEntries(newEntries: NotificationEntry[], olderEntries: NotificationEntry[]): void {
    write('notificationHistoryEntries', NotificationTemplates.groups(newEntries, olderEntries));
  }

  private renderStatus({ entries, historyLoaded, loading, nextCursor, syncError }: NotificationHistoryState): void {
    const isEmpty = entries.length === 0;
    const isFirstLoad = !historyLoaded && (loading || (isEmpty && !syncError));
    const status = isFirstLoad ? loadingText : syncError;
    const show = (id: string, isShown: boolean) => {
      const element = document.getElementById(id);
      if (element) element.hidden = !isShown;
    };
    show('notificationHistoryStatus', status !== '');
    show('retryNotificationHistory', syncError !== '' && !loading);
    show('notificationHistoryEmpty', historyLoaded && status === '' && isEmpty);
    show('loadOlderNotifications', nextCursor !== '');
    UiElement.getId('notificationHistoryStatusMessage').text(status);

    const count = `${entries.length} ${entries.length === 1 ? 'notification' : 'notifications'}`;
    const title = document.getElementById('notificationHistoryTitle');
    const text = !historyLoaded && isEmpty ? 'Notifications' : count;
    if (title && title.textContent !== text) title.textContent = text;
    const loadOlder = document.getElementById('loadOlderNotifications') as HTMLButtonElement | null;
    if (loadOlder) loadOlder.disabled = loading;
  }
}
