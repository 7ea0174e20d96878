import { ContractClient } from '#core/service/contractClient';
import type { NotificationEntry } from '#domain/notifications';

/** The user's notification history on the server. */
export class NotificationService extends ContractClient {
  getHistory(cursor = '') {
    return this.ask('GET /api/notifications', { query: { before: cursor || undefined }, cache: 'no-store' });
  }

  save(entry: NotificationEntry) {
    const { id, title, message, eyebrow, tone, sourceKey, destination } = entry;
    const body = { id, title, message, eyebrow, tone, ...(sourceKey && { sourceKey }), ...(destination && { destination }) };
    return this.ask('POST /api/notifications', { body });
  }

  markRead(ids: string[]) {
    return this.ask('POST /api/notifications/read', { body: { ids } });
  }

  clearOlder(through: string, keepIds: string[]) {
    return this.ask('POST /api/notifications/clear', { body: { through, keepIds } });
  }
}
