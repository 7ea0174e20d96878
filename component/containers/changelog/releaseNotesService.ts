import { ContractClient } from '#core/service/contractClient';

const longestWaitMs = 15_000;

/** Asks for the release notes, which are the same for everybody. */
export class ReleaseNotesService extends ContractClient {
  getReleases() {
    const signal = AbortSignal.timeout(longestWaitMs);
    // The host's way to the server can't be told to stop, so nobody waits for it.
    const abandoned = new Promise<never>((_resolve, reject) => signal.addEventListener('abort', () => reject(signal.reason)));
    const headers = { Accept: 'application/json' };
    return Promise.race([abandoned, this.ask('GET /api/content/whats-new', { withAuth: false, cache: 'no-cache', headers, signal })]);
  }
}
