import type { NotificationEntry } from '../notifications';
import { form, type RouteTable } from './route';

interface HistoryPage {
  entries: NotificationEntry[];
  /** Empty at the end. */
  nextCursor: string;
  unreadCount: number;
  /** Changes whenever entries were cleared, on any device. */
  clearedCount: number;
}

type NewEntry = Pick<NotificationEntry, 'id' | 'eyebrow' | 'title' | 'message' | 'tone'> &
  Partial<Pick<NotificationEntry, 'sourceKey' | 'destination'>>;

export const notifications = {
  'GET /api/notifications': { query: form<{ before?: string }>(), answers: form<HistoryPage>() },
  /** Without an entry the user has cleared it before. */
  'POST /api/notifications': { body: form<NewEntry>(), answers: form<{ created: boolean; entry?: NotificationEntry }>() },
  'POST /api/notifications/read': { body: form<{ ids: string[] }>(), answers: form<{ unreadCount: number }>() },
  'POST /api/notifications/clear': { body: form<{ through: string; keepIds: string[] }>(), answers: form<{ keptIds: string[] }>() },
} satisfies RouteTable;
