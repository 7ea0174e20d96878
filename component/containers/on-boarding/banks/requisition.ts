import type { ReplyTo } from '#core/service/contractClient';
import { normaliseConnectionId } from '#core/state/bankConnections';

/** A request for a bank's consent, which the user answers at the link. */
export interface Requisition {
  connectionId: string;
  link: string;
  status: string;
}

function detailOf(error: unknown): string {
  const detail = typeof error === 'object' && error !== null && 'detail' in error ? error.detail : '';
  return typeof detail === 'string' ? detail.trim() : '';
}

/** What the server has started, or the text that says why nothing has. */
export function readRequisition(reply: ReplyTo<'POST /goCardless/createRequisition'>): Requisition | string {
  const { success, status, error, message } = reply;
  if (status === 'failed' || error) return detailOf(error) || 'This bank is unavailable. Try again later.';
  // Lumeto's own server has refused, on a full disk say: that is no fault of the bank.
  if (!success && message) return message;
  const link = String(reply.link ?? '').trim();
  if (!URL.canParse(link) || new URL(link).protocol !== 'https:') return 'The bank returned an invalid secure URL.';
  const connectionId = normaliseConnectionId(reply.connectionId);
  if (!connectionId) return 'The connection request could not be tracked safely. Manage it in Settings.';
  return { connectionId, link, status: String(status ?? '') || 'pending' };
}
