import type { Topic } from '#core/eventBus';
import type { ReplyTo } from '#core/service/contractClient';
import { normaliseConnectionId } from '#core/state/bankConnections';
import type { ConnectionStatus } from '#domain/banks';

export interface ConnectionError {
  title: string;
  message: string;
  action?: { event: Topic; label: string };
}

/** A request that the user answers on the bank's page. */
export interface BankRequest {
  connectionId: string;
  link: string;
  status: string;
}

const records = ['detail', 'message', 'summary', 'error', 'reason', 'title', 'text'] as const;

/** The words in whatever the aggregator gives as a reason. */
export function getErrorText(value: unknown): string {
  if (value === undefined || value === null) return '';
  if (Array.isArray(value)) return value.map(getErrorText).filter(Boolean).join(' ');
  if (typeof value !== 'object')
    return String(value)
      .replaceAll(/\[object(?: Object)?\]/g, '')
      .replaceAll(/\s+/g, ' ')
      .trim();
  const name = records.find((field) => (value as Record<string, unknown>)[field] !== undefined);
  return name ? getErrorText((value as Record<string, unknown>)[name]) : '';
}

/** What the server has started, or why nothing has. */
export function readBankRequest(reply: ReplyTo<'POST /goCardless/createRequisition'> | null): BankRequest | ConnectionError {
  if (!reply) return { title: 'Connection Failed', message: 'The secure bank connection could not be started. Try again.' };
  const { success, status, error, message } = reply;
  if (success === false || status === 'failed' || error) {
    const words = getErrorText((error as { detail?: unknown } | undefined)?.detail) || message;
    // Lumeto's own server may have refused, on a full disk say.
    const isBankDown = status === 'failed' || error || !message;
    return {
      title: isBankDown ? 'Institution Down' : 'Connection Failed',
      message: words || 'Institution is down or under maintenance. Try again later.',
    };
  }
  const connectionId = normaliseConnectionId(reply.connectionId);
  const link = String(reply.link ?? '').trim();
  if (!connectionId || !URL.canParse(link) || new URL(link).protocol !== 'https:')
    return {
      title: 'Connection Tracking Unavailable',
      message: 'The connection request could not be tracked safely. Open Settings to continue or cancel it.',
      action: { event: 'LinkedBank:OpenSettingsConnection', label: 'Open Settings' },
    };
  return { connectionId, link: new URL(link).href, status: status || 'pending' };
}

/** For everybody who has looked away: the dialog closes with its last word. */
export function describeOutcome(status: Exclude<ConnectionStatus, 'connected'>, name: string): ConnectionError {
  const outcomes: Record<typeof status, ConnectionError> = {
    cancelled: { title: 'Bank Not Linked', message: `${name}: the request was declined or cancelled. You can connect again at any time.` },
    expired: { title: 'Request Expired', message: `${name}: the request ran out before it was approved. Connect again to get a new link.` },
    failed: { title: 'Connection Failed', message: `${name} could not confirm the connection. Try again later.` },
    missing: { title: 'Connection Lost', message: `${name}: the request is no longer known. Connect again to get a new link.` },
  };
  return outcomes[status];
}
