import { ApiClient, type Answer } from '#core/service/apiClient';
import { Endpoints } from '#core/service/endpoints';
import type { NotificationEntry } from '#domain/notifications';

const path = '/api/notifications';
const headers = { 'Content-Type': 'application/json' };

interface HistoryPage {
  entries: unknown[];
  nextCursor: string;
  unreadCount: number;
  /** Changes whenever entries were cleared, on any device. */
  clearedCount: number;
}

/** The user's notification history on the server. */
export class NotificationService extends ApiClient {
  getHistory(cursor = ''): Promise<Answer<HistoryPage>> {
    const query = cursor && `?before=${encodeURIComponent(cursor)}`;
    return this.fetcher(Endpoints.URL(path + query), { cache: 'no-store' });
  }

  save(entry: NotificationEntry): Promise<Answer<{ entry: unknown; created: boolean }>> {
    const { id, title, message, eyebrow, tone, sourceKey, destination } = entry;
    return this.post('', { id, title, message, eyebrow, tone, ...(sourceKey && { sourceKey }), ...(destination && { destination }) });
  }

  markRead(ids: string[]): Promise<Answer<{ unreadCount: number }>> {
    return this.post('/read', { ids });
  }

  clearOlder(through: string, keepIds: string[]): Promise<Answer<{ keptIds: string[] }>> {
    return this.post('/clear', { through, keepIds });
  }

  private post<Fields>(action: string, body: object): Promise<Answer<Fields>> {
    return this.fetcher(Endpoints.URL(path + action), { method: 'POST', headers, body: JSON.stringify(body) });
  }
}
