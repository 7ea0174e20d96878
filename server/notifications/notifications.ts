import {
  longestNotificationTexts,
  notificationDestinations,
  notificationTones,
  type NotificationDestination,
  type NotificationEntry,
  type NotificationTone,
} from '#domain/notifications';
import type { Field } from '#server/core/context';
import type { Store } from '#server/core/database';
import { isTextList, textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';

const PAGE_SIZE = 50;
const MOST_IDS = 100;

/** The user's history of notifications, the same on every device. */
export const notifications: Field = {
  name: 'notifications',
  migrations: [
    {
      name: 'notifications-1',
      // Cleared entries stay, so that what they told of isn't told again.
      sql: `CREATE TABLE notifications (
              sequence INTEGER PRIMARY KEY AUTOINCREMENT,
              user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
              id TEXT NOT NULL,
              created_at TEXT NOT NULL,
              eyebrow TEXT NOT NULL,
              title TEXT NOT NULL,
              message TEXT NOT NULL,
              tone TEXT NOT NULL,
              source_key TEXT NOT NULL,
              destination TEXT NOT NULL,
              unread INTEGER NOT NULL DEFAULT 1,
              cleared INTEGER NOT NULL DEFAULT 0,
              UNIQUE (user_id, id)
            ) STRICT;
            CREATE UNIQUE INDEX notifications_by_source ON notifications (user_id, source_key) WHERE source_key <> '';`,
    },
  ],
  routes(routes, { store, now }) {
    routes.read('GET /api/notifications', ({ user, query }) => {
      const rows = store
        .prepare(
          `SELECT * FROM notifications WHERE user_id = ? AND cleared = 0 AND sequence < ifnull(?, 9e18)
           ORDER BY sequence DESC LIMIT ?`,
        )
        .all(user.id, parseSequence(query.get('before')), PAGE_SIZE + 1) as Row[];
      const entries = rows.slice(0, PAGE_SIZE).map(toNotification);
      const nextCursor = rows.length > PAGE_SIZE ? (entries.at(-1)?.sequence ?? '') : '';
      return { entries, nextCursor, unreadCount: countUnread(store, user.id), clearedCount: countCleared(store, user.id) };
    });

    routes.write('POST /api/notifications', ({ user, body }, raise) => {
      const entry = parseEntry(body);
      const known = store
        .prepare("SELECT * FROM notifications WHERE user_id = @user AND (id = @id OR (source_key <> '' AND source_key = @sourceKey))")
        .get({ user: user.id, id: entry.id, sourceKey: entry.sourceKey }) as Row | undefined;
      if (known?.cleared) return { created: false };
      // The same id again means that the first answer was lost.
      if (known) return { created: known.id === entry.id, entry: toNotification(known) };
      const row = addNotification(store, user.id, now(), entry);
      raise('notifications');
      return { created: true, entry: toNotification(row) };
    });

    routes.write('POST /api/notifications/read', ({ user, body }, raise) => {
      const { changes } = store
        .prepare('UPDATE notifications SET unread = 0 WHERE user_id = ? AND unread = 1 AND id IN (SELECT value FROM json_each(?))')
        .run(user.id, JSON.stringify(parseIds(body.ids, MOST_IDS)));
      if (changes > 0) raise('notifications');
      return { unreadCount: countUnread(store, user.id) };
    });

    routes.write('POST /api/notifications/clear', ({ user, body }, raise) => {
      const through = parseSequence(textOf(body.through));
      if (through === null) throw new Refusal('Nothing was chosen to clear.');
      const { changes } = store
        .prepare(
          `UPDATE notifications SET cleared = 1
           WHERE user_id = ? AND sequence <= ? AND unread = 0 AND cleared = 0 AND id NOT IN (SELECT value FROM json_each(?))`,
        )
        .run(user.id, through, JSON.stringify(parseIds(body.keepIds)));
      if (changes > 0) raise('notifications');
      const kept = store
        .prepare('SELECT id FROM notifications WHERE user_id = ? AND sequence <= ? AND cleared = 0 ORDER BY sequence')
        .pluck();
      return { keptIds: kept.all(user.id, through) as string[] };
    });
  },
};

/** Belongs into a transaction that raises `notifications`. */
export function addNotification(store: Store, userId: number, at: Date, entry: NewEntry): Row {
  return store
    .prepare(
      `INSERT INTO notifications (user_id, id, created_at, eyebrow, title, message, tone, source_key, destination)
       VALUES (@userId, @id, @createdAt, @eyebrow, @title, @message, @tone, @sourceKey, @destination) RETURNING *`,
    )
    .get({ ...entry, userId, createdAt: at.toISOString() }) as Row;
}

interface Row {
  sequence: number;
  id: string;
  created_at: string;
  eyebrow: string;
  title: string;
  message: string;
  tone: NotificationTone;
  source_key: string;
  destination: NotificationDestination | '';
  unread: number;
  cleared: number;
}

function toNotification(row: Row): NotificationEntry {
  const { id, eyebrow, title, message, tone, destination } = row;
  return {
    id,
    createdAt: row.created_at,
    eyebrow,
    title,
    message,
    tone,
    unread: row.unread === 1,
    sourceKey: row.source_key,
    destination,
    sequence: String(row.sequence),
  };
}

type NewEntry = Pick<NotificationEntry, 'id' | 'eyebrow' | 'title' | 'message' | 'tone' | 'sourceKey' | 'destination'>;

function parseEntry(body: Record<string, unknown>): NewEntry {
  const text = (field: keyof typeof longestNotificationTexts): string => {
    const value = textOf(body[field]);
    if (value.length > longestNotificationTexts[field]) throw new Refusal(`The ${field} of this notification is too long.`);
    return value;
  };
  const entry = {
    id: text('id'),
    eyebrow: text('eyebrow'),
    title: text('title'),
    message: text('message'),
    sourceKey: text('sourceKey'),
  };
  const tone = notificationTones.find((known) => known === body.tone);
  const destination = notificationDestinations.find((known) => known === body.destination) ?? '';
  if (entry.id === '') throw new Refusal('A notification needs an id.');
  if (!tone) throw new Refusal('A notification is an error, a warning, a success or an info.');
  if (destination !== textOf(body.destination)) throw new Refusal('This notification leads nowhere.');
  return { ...entry, tone, destination };
}

function parseIds(value: unknown, most = Infinity): string[] {
  if (!isTextList(value) || value.length > most) throw new Refusal('These notifications could not be read.');
  return value;
}

function parseSequence(text: string | null): bigint | null {
  return text && /^\d{1,18}$/.test(text) ? BigInt(text) : null;
}

function countUnread(store: Store, userId: number): number {
  return store.prepare('SELECT count(*) FROM notifications WHERE user_id = ? AND unread = 1 AND cleared = 0').pluck().get(userId) as number;
}

function countCleared(store: Store, userId: number): number {
  return store.prepare('SELECT count(*) FROM notifications WHERE user_id = ? AND cleared = 1').pluck().get(userId) as number;
}
