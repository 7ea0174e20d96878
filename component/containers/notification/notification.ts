import { Modal } from '#containers/shared-ui/modal';
import { Container } from '#core/containers/container';
import { EventBus, type Remover } from '#core/eventBus';
import { getStored } from '#core/state/storage';
import type { NotificationEntry } from '#domain/notifications';
import { destinations, normalisePayload, readServerEntry, sourceIds } from './notificationRecords';
import { NotificationService } from './notificationService';
import { NotificationStore } from './notificationStore';

const syncFailure = 'Notifications could not sync. Retry when connected.';
const clearFailure = 'Notifications could not be cleared. Try again when connected.';
const readBatchSize = 100;

/** Another user has signed in while a request was under way. */
class Overtaken extends Error {}

/**
 * Takes every `Notification:Show`, has it shown as a toast and keeps it in the user's history on the server. Its
 * whole state stands on the bus as `Notification:HistoryChanged`.
 */
export class Notification extends Container {
  static override readonly containerId = 'Notification';

  private readonly service = new NotificationService();
  private store = new NotificationStore('');
  private historyOpen = false;
  private removers: Remover[] = [];

  private readonly refresh = () => void this.synchronise();

  override onInit(): void {
    this.resetAccount();
    this.removers = [
      EventBus.subscribe('Notification:Show', (request) => this.show(request)),
      EventBus.subscribe('Notification:RequestHistory', () => this.publish()),
      EventBus.subscribe('Notification:Refresh', () => this.synchronise()),
      EventBus.subscribe('Notification:LoadMore', () => this.synchronise({ older: true })),
      EventBus.subscribe('Notification:DismissEntry', (id) => this.dismissEntry(id)),
      EventBus.subscribe('Notification:OpenEntry', (id) => this.openEntry(id)),
      EventBus.subscribe('Notification:ClearOlder', (keepIds) => this.clearOlder(keepIds)),
      EventBus.subscribe('Notification:HistoryVisibility', (isOpen) => this.setHistoryOpen(isOpen)),
      EventBus.subscribe('Login:Success', this.refresh),
    ];
    window.addEventListener('focus', this.refresh);
    window.addEventListener('online', this.refresh);
    this.refresh();
  }

  override onDestroy(): void {
    this.store = new NotificationStore('');
    for (const remove of this.removers) remove();
    window.removeEventListener('focus', this.refresh);
    window.removeEventListener('online', this.refresh);
  }

  private getUserId(): string {
    return getStored('userId')?.trim() ?? '';
  }

  private resetAccount(): void {
    this.store = new NotificationStore(this.getUserId());
    EventBus.emit('Notification:CloseHistory');
    EventBus.emit('Notification:DismissToast');
    this.publish();
  }

  private isCurrent(store: NotificationStore): boolean {
    return store === this.store && store.userId === this.getUserId();
  }

  private followAccount(): NotificationStore {
    if (!this.isCurrent(this.store)) this.resetAccount();
    return this.store;
  }

  private publish(): void {
    EventBus.set('Notification:HistoryChanged', this.store.snapshot(this.historyOpen));
  }

  private show(payload: unknown): void {
    const store = this.followAccount();
    const toast = normalisePayload(payload);
    const { tone, eyebrow, title, message, sourceKey = '', destination = '' } = toast;
    if (sourceKey && store.sourceKeys.has(sourceKey)) return;

    const id = crypto.randomUUID();
    const createdAt = new Date().toISOString();
    store.add({ id, createdAt, tone, eyebrow, title, message, sourceKey, destination, unread: true }, toast);
    if (!sourceKey && !this.historyOpen) EventBus.emit('Notification:Toast', { ...toast, id });
    this.publish();
    if (this.historyOpen) store.queueRead();
    this.refresh();
  }

  private setHistoryOpen(isOpen: boolean): void {
    this.historyOpen = isOpen;
    if (isOpen) {
      this.store.queueRead();
      this.refresh();
    }
    this.publish();
  }

  private dismissEntry(id: string): void {
    const isDismissed = (entry: NotificationEntry) => entry.id === id;
    if (!this.store.entries.some(isDismissed)) return;
    this.store.queueRead(isDismissed);
    this.publish();
    this.refresh();
  }

  private openEntry(id: string): void {
    const entry = this.store.entries.find((one) => one.id === id);
    if (!entry?.destination) return;
    this.dismissEntry(id);
    EventBus.emit('Notification:CloseHistory');
    Modal.clearTheWay();
    EventBus.emit(destinations[entry.destination], sourceIds(entry.sourceKey));
  }

  /** Waits for a request; what comes after it must not run for a user who has left meanwhile. */
  private async settle<Reply>(store: NotificationStore, request: Promise<Reply>): Promise<Reply> {
    const reply = await request;
    if (!this.isCurrent(store)) throw new Overtaken();
    return reply;
  }

  /** Saves what is new, reads one page of the history and reports what was read: one run at a time. */
  private async synchronise({ older = false } = {}): Promise<void> {
    const store = this.followAccount();
    if (!store.userId) return;
    if (store.loading || store.clearing) {
      store.refreshAgain = true;
      return;
    }
    store.loading = true;
    store.syncError = '';
    this.publish();

    let isConnected = true;
    try {
      const isSaved = await this.savePending(store);
      if (await this.readHistory(store, older)) await this.sendReadMarks(store);
      if (!isSaved) store.syncError = syncFailure;
    } catch {
      isConnected = false;
      store.syncError = syncFailure;
    }
    store.loading = false;
    if (!this.isCurrent(store)) return;
    this.publish();
    const isWanted = store.refreshAgain && isConnected;
    store.refreshAgain = false;
    if (isWanted) await this.synchronise();
  }

  /** False when the server refused an entry. It waits for the next run and holds up none of the others. */
  private async savePending(store: NotificationStore): Promise<boolean> {
    let isSaved = true;
    for (const entry of store.pending.values()) {
      const reply = await this.settle(store, this.service.save(entry));
      const saved = readServerEntry(reply?.entry);
      if (reply?.success !== true || (!saved && reply.created !== false)) {
        isSaved = false;
        continue;
      }
      const toast = store.replaceSaved(entry.id, saved);
      if (toast && saved && reply.created === true && !this.historyOpen) EventBus.emit('Notification:Toast', { ...toast, id: saved.id });
    }
    return isSaved;
  }

  /** False when the history turns out to have been cleared on another device while older pages were read. */
  private async readHistory(store: NotificationStore, isOlder: boolean): Promise<boolean> {
    const reply = await this.settle(store, this.service.getHistory(isOlder ? store.nextCursor : ''));
    if (reply?.success !== true || !Array.isArray(reply.entries)) throw new Error(reply?.message);

    const clearedCount = Number(reply.clearedCount) || 0;
    if (store.clearedCount !== null && store.clearedCount !== clearedCount) {
      store.forgetHistory((entry) => store.pending.has(entry.id));
      store.refreshAgain ||= isOlder;
      if (isOlder) return false;
    }
    store.clearedCount = clearedCount;
    const entries = reply.entries.map(readServerEntry).filter((entry) => entry !== null);
    store.addPage(entries, { isOlder, nextCursor: String(reply.nextCursor ?? ''), unreadCount: Number(reply.unreadCount) || 0 });
    this.publish();
    if (this.historyOpen) store.queueRead();
    return true;
  }

  private async sendReadMarks(store: NotificationStore): Promise<void> {
    const ids = store.confirmableReadIds();
    for (let start = 0; start < ids.length; start += readBatchSize) {
      const batch = ids.slice(start, start + readBatchSize);
      const reply = await this.settle(store, this.service.markRead(batch));
      if (reply?.success !== true) throw new Error(reply?.message);
      for (const id of batch) store.readIds.delete(id);
      store.serverUnreadCount = Number(reply.unreadCount) || 0;
    }
  }

  /** Clears what the user has read, but for the entries that the panel still shows as new. */
  private async clearOlder(keepIds: readonly string[] = []): Promise<void> {
    const { store } = this;
    if (store.loading || store.clearing || !this.isCurrent(store)) return;
    if (store.readIds.size > 0) {
      await this.synchronise();
      if (!this.isCurrent(store) || store.syncError || store.loading) return;
    }
    const newest = store.entries.find((entry) => entry.sequence && !entry.unread && !keepIds.includes(entry.id))?.sequence;
    if (!newest) return;
    const isCovered = (entry: NotificationEntry) => Boolean(entry.sequence) && BigInt(entry.sequence!) <= BigInt(newest);

    store.clearing = true;
    store.syncError = '';
    this.publish();
    try {
      const keptIds = store.entries.filter((entry) => keepIds.includes(entry.id) && isCovered(entry)).map((entry) => entry.id);
      const reply = await this.settle(store, this.service.clearOlder(newest, keptIds));
      if (reply?.success !== true) throw new Error(reply?.message);
      const stays = new Set([...keepIds, ...(reply.keptIds ?? [])]);
      store.forgetHistory((entry) => entry.unread || stays.has(entry.id) || !isCovered(entry));
    } catch {
      store.syncError = clearFailure;
    }
    store.clearing = false;
    if (!this.isCurrent(store)) return;
    this.publish();
    if (!store.syncError) await this.synchronise();
  }
}
