import { isTourActive } from '#core/service/tourGate';
import { UserState } from '#core/state/userState';
import type { ConnectionError } from './requestOutcome';

/** Requests whose end the user has brought about or read of. */
export const knownEnds = new Set<string>();

/** Tells of requests that end unseen: the dialog follows the latest one alone, and none from before a restart. */
export class AwaitedRequests {
  private names = new Map<string, string>();

  constructor(
    private readonly isWatched: (connectionId: string) => boolean,
    private readonly tell: (error: ConnectionError) => void,
  ) {}

  /** Call it whenever the lists have been read anew. */
  follow(): void {
    if (isTourActive()) return;
    const { CONNECTED, PENDING, ATTENTION } = UserState.BANKS;
    const present = new Set([...CONNECTED, ...PENDING, ...ATTENTION].map(({ connectionId }) => connectionId));
    for (const [id, name] of this.names)
      if (!present.has(id) && !knownEnds.has(id) && !this.isWatched(id))
        this.tell({
          title: 'Bank Not Linked',
          message: `${name}: the request was declined or cancelled, or has run out. You can connect again at any time.`,
        });
    this.names = new Map(PENDING.map(({ connectionId, name }) => [connectionId, name || 'Your bank']));
  }
}
