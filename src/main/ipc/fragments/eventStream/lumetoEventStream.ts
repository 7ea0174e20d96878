/*
 * Holds one page's server-sent event connection and renews it whenever it ends. `start` sees a
 * connection through to its end, and `handleDisconnect` then sets the timer that calls `start`
 * again, so attempts follow one another. Closing is final: the `closed` flag stops the cycle after
 * each wait and silences the notices to the page.
 */
import type { ClientRequest, IncomingMessage } from 'node:http';
import type { LumetoStreamStartOptions, LumetoStreamState } from '#bridge/records';
import { appOrigin } from '#settings';
import type { PlatformPage } from '../../../platform/types.ts';
import { notifyPage } from '../../notifyPage.ts';
import type { ApiCookies } from '../apiCookies.ts';
import type { HttpsTransport } from '../transport.ts';
import { EventStreamReader, type StreamBlock } from './framing.ts';

const STREAM_TIMEOUT_MS = 45_000;
const STREAM_RECONNECT_DELAY_MS = 5000;
const STREAM_RECONNECT_MAX_DELAY_MS = 60_000;
const REFUSED_STATUSES = [401, 403, 429];

/** One page's stream of change notices: connects, forwards, and connects again until it is closed. */
export class LumetoEventStream {
  readonly path: string;
  private closed = false;
  private reconnectAttempt = 0;
  private reconnectDelayMs = STREAM_RECONNECT_DELAY_MS;
  private reconnectTimer: NodeJS.Timeout | undefined;
  private request: ClientRequest | undefined;

  constructor(
    readonly page: PlatformPage,
    private readonly options: LumetoStreamStartOptions,
    private readonly transport: HttpsTransport,
    private readonly cookies: ApiCookies,
  ) {
    this.path = new URL(options.url).pathname;
  }

  get streamId(): string {
    return this.options.streamId;
  }

  async start(): Promise<void> {
    // Any failure of the attempt, be it the cookies, the network, a timeout or a full buffer,
    // becomes status 0 and leads to a retry.
    const status = await this.connect().catch(() => 0);
    if (!this.closed) this.handleDisconnect(status);
  }

  close(): void {
    this.closed = true;
    clearTimeout(this.reconnectTimer);
    this.request?.destroy();
  }

  /** Resolves when the connection is over, with the status of a refusal or 0. */
  private async connect(): Promise<number> {
    const cookie = await this.cookies.getLumetoCookieHeader(this.options.url);
    // `close` may have been called while the cookies were read, when there was no new request to
    // destroy. Without this check a connection would open that nothing ends.
    if (this.closed) return 0;
    const response = await this.open(cookie);
    const contentType = (response.headers['content-type'] ?? '').split(';')[0]!.trim().toLowerCase();
    if (response.statusCode !== 200 || contentType !== 'text/event-stream') {
      // Discards the body, since an unread response would hold on to its socket.
      response.resume();
      return response.statusCode ?? 0;
    }

    // Only an accepted connection resets the back-off. A `retry` from the previous connection is
    // forgotten here too.
    this.reconnectAttempt = 0;
    this.reconnectDelayMs = STREAM_RECONNECT_DELAY_MS;
    this.sendState('open', 200);
    const reader = new EventStreamReader();
    // An error thrown by the reader leaves the loop, which destroys the response, and so the
    // connection ends.
    for await (const chunk of response as AsyncIterable<Buffer>) reader.handleChunk(chunk).forEach((event) => this.sendEvent(event));
    return 0;
  }

  private open(cookie: string): Promise<IncomingMessage> {
    const request = this.transport.open({
      hostname: new URL(this.options.url).hostname,
      path: this.path,
      headers: {
        Accept: 'text/event-stream',
        'Accept-Encoding': 'identity',
        'Cache-Control': 'no-cache',
        Origin: appOrigin,
        ...(cookie ? { Cookie: cookie } : {}),
      },
      timeout: STREAM_TIMEOUT_MS,
    });
    this.request = request;
    // Node only reports the silence; the request has to be destroyed for the connection to end.
    request.on('timeout', () => request.destroy(new Error('Lumeto stream timed out')));
    // Once the response has arrived a later error no longer changes the promise, but the listener
    // still keeps it from being thrown as unhandled.
    return new Promise((resolve, reject) => request.on('response', resolve).on('error', reject).end());
  }

  private handleDisconnect(status: number): void {
    // The attempt is counted after this, so the first failure waits the base delay. A base of
    // 12,000 gives 12, 24 and 48 seconds, then 60 instead of 96.
    const backOff = Math.min(this.reconnectDelayMs * 2 ** Math.min(this.reconnectAttempt, 4), STREAM_RECONNECT_MAX_DELAY_MS);
    const delay = REFUSED_STATUSES.includes(status) ? STREAM_RECONNECT_MAX_DELAY_MS : backOff;
    this.reconnectAttempt += 1;
    this.sendState('retrying', status);
    // A waiting reconnect doesn't keep the process alive.
    this.reconnectTimer = setTimeout(() => void this.start(), delay).unref();
  }

  private sendEvent({ event, data, id, retry }: StreamBlock): void {
    // Comes before pings are dropped, because a ping may carry the new delay too.
    if (retry !== null) this.reconnectDelayMs = Math.min(Math.max(retry, STREAM_RECONNECT_DELAY_MS), STREAM_RECONNECT_MAX_DELAY_MS);
    if (event === 'ping' || !this.reachesPage()) return;
    notifyPage(this.page, 'network:lumeto-stream:event', { data, event, lastEventId: id, streamId: this.streamId });
  }

  private sendState(state: LumetoStreamState['state'], statusCode: number): void {
    if (this.reachesPage()) notifyPage(this.page, 'network:lumeto-stream:state', { state, statusCode, streamId: this.streamId });
  }

  private reachesPage(): boolean {
    return !this.closed && !this.page.isDestroyed();
  }
}
