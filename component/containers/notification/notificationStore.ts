import type { NotificationEntry } from '#domain/notifications';
import { type NotificationHistoryState, type ToastRequest, compareEntries } from './notificationRecords';

/** One user's notifications as this page knows them. Another user gets another store. */
export class NotificationStore {
  /** In display order. */
  entries: readonly NotificationEntry[] = [];
  /** Not saved on the server yet, in the order they were made. */
  readonly pending = new Map<string, NotificationEntry>();
  readonly sourceKeys = new Set<string>();
  /** Read by the user, while the server has not confirmed it. */
  readonly readIds = new Set<string>();
  private readonly heldToasts = new Map<string, ToastRequest>();
  private readonly fetchedHistoryIds = new Set<string>();

  serverUnreadCount = 0;
  clearedCount: number | null = null;
  nextCursor = '';
  historyLoaded = false;
  loading = false;
  clearing = false;
  refreshAgain = false;
  syncError = '';

  constructor(readonly userId: string) {}

  /**
   * Takes a new notification. One with a source waits outside the list, together with its toast, until the server
   * has said whether the user knows of it already.
   */
  add(entry: NotificationEntry, toast: ToastRequest): void {
    this.pending.set(entry.id, entry);
    if (entry.sourceKey) {
      this.sourceKeys.add(entry.sourceKey);
      this.heldToasts.set(entry.id, toast);
    } else {
      this.entries = [entry, ...this.entries];
    }
  }

  /** Puts the server's copy in place of the own one; gives the toast that waited for it. */
  replaceSaved(id: string, saved: NotificationEntry | null): ToastRequest | undefined {
    const toast = this.heldToasts.get(id);
    this.pending.delete(id);
    this.heldToasts.delete(id);
    this.entries = this.entries.filter((entry) => entry.id !== id);
    if (saved) this.merge([saved]);
    return toast;
  }

  merge(incoming: readonly NotificationEntry[]): void {
    const byId = new Map(this.entries.map((entry) => [entry.id, entry]));
    for (const entry of incoming) {
      if (entry.sourceKey) this.sourceKeys.add(entry.sourceKey);
      byId.set(entry.id, { ...entry, unread: entry.unread && !this.readIds.has(entry.id) });
    }
    this.entries = [...byId.values()].sort(compareEntries);
  }

  /** Takes one page of the history, with the cursor that leads on from it. */
  addPage(
    page: readonly NotificationEntry[],
    { isOlder, nextCursor, unreadCount }: { isOlder: boolean; nextCursor: string; unreadCount: number },
  ): void {
    this.merge(page);
    this.serverUnreadCount = unreadCount;
    // A newest page that overlaps what is known must not lead back to where the user has been.
    const overlaps = page.some((entry) => this.fetchedHistoryIds.has(entry.id));
    if (isOlder || !this.historyLoaded || (!overlaps && nextCursor)) this.nextCursor = nextCursor;
    for (const { id } of page) this.fetchedHistoryIds.add(id);
    this.historyLoaded = true;
    if (unreadCount === 0) this.entries = this.entries.map((entry) => (entry.sequence ? { ...entry, unread: false } : entry));
  }

  /** The history was cleared, so what was fetched of it no longer leads anywhere. */
  forgetHistory(isKept: (entry: NotificationEntry) => boolean): void {
    this.entries = this.entries.filter(isKept);
    this.fetchedHistoryIds.clear();
    this.historyLoaded = false;
    this.nextCursor = '';
  }

  /** Marks these entries read, all of them unless told which. */
  queueRead(isChosen: (entry: NotificationEntry) => boolean = () => true): void {
    this.entries = this.entries.map((entry) => {
      if (!entry.unread || !isChosen(entry)) return entry;
      this.readIds.add(entry.id);
      return { ...entry, unread: false };
    });
  }

  /** Read marks that the server can take: it must know the entries first. */
  confirmableReadIds(): string[] {
    return [...this.readIds].filter((id) => !this.pending.has(id));
  }

  snapshot(open: boolean): NotificationHistoryState {
    const { entries, nextCursor, loading, historyLoaded, syncError, clearing } = this;
    const unsaved = entries.filter((entry) => entry.unread && !entry.sequence).length;
    const saved = Math.max(0, this.serverUnreadCount - this.confirmableReadIds().length);
    return { entries, unreadCount: saved + unsaved, open, nextCursor, loading, historyLoaded, syncError, clearing };
  }
}
