import { EventBus } from '#core/eventBus';
import { sendChange } from '#core/state/fresh';
import { clearBootstrapCaches } from '#core/state/storage';
import type { ApiReply } from '#domain/reply';
import type { ResourceName } from '#domain/resources';
import { lostReply, type OrLost } from '#core/service/lostAnswer';

/** The outcome of a change; the reason why there is none is the server's own, or that no answer came. */
type LoanChange<Reply extends ApiReply> = OrLost<Partial<Reply> & ApiReply>;

export function showLoanWarning(title: string, message: string): void {
  EventBus.emit('Notification:Show', { eyebrow: 'Loans', title, message, tone: 'warning' });
}

/** Changes agreements, which rows of the ledger can't show ahead: the server works out everything that follows. */
export async function changeLoans<Reply extends ApiReply>(
  send: () => Promise<Reply>,
  resources: readonly ResourceName[] = ['loans'],
  source = 'loan_change',
): Promise<LoanChange<Reply>> {
  const hydrate = (resourceVersions: ApiReply['resourceVersions'] | null) =>
    EventBus.emit('Realtime:HydrateRequested', { resourceVersions, resources, source });
  try {
    const reply = await sendChange(resources, send);
    if (reply?.success === true) hydrate(reply.resourceVersions ?? null);
    return reply ?? { success: false };
  } catch (failure) {
    console.warn('A change of loans got no answer', failure);
    clearBootstrapCaches();
    hydrate(null);
    return lostReply as LoanChange<Reply>;
  }
}
