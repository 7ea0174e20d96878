/*
 * Starts and ends event streams at the request of pages. A start call closes the page's earlier
 * stream on the same path, checks the limit and then leaves the new stream to run and reconnect by
 * itself. Streams leave the shared set only through `closeWhere`, so one that is waiting to
 * reconnect still counts towards the limit.
 */
import { validateStreamOptions } from '#bridge/checks/eventStream';
import type { BridgeRegistrar, PlatformPage, Unsubscribe } from '../../../platform/types.ts';
import { registerPrivilegedIpcHandler, registerPrivilegedIpcListener } from '../../../security/trustedRenderer.ts';
import type { ApiCookies } from '../apiCookies.ts';
import type { HttpsTransport } from '../transport.ts';
import { LumetoEventStream } from './lumetoEventStream.ts';

const MAX_LUMETO_STREAMS_PER_RENDERER = 2;

/** The open event streams of all pages. */
export class LumetoEventStreamBridge {
  private readonly activeStreams = new Set<LumetoEventStream>();
  /**
   * Pages that already have a `destroyed` listener, so that repeated starts don't add more. Being
   * weak, the set doesn't keep a page in memory.
   */
  private readonly trackedSenders = new WeakSet<PlatformPage>();
  private stopListening: Unsubscribe = () => {};

  constructor(
    private readonly transport: HttpsTransport,
    private readonly cookies: ApiCookies,
  ) {}

  /** Takes the place of an earlier registration, whose streams end. */
  register(bridge: BridgeRegistrar): void {
    bridge.removeHandler('network:lumeto-stream:start');
    this.stopListening();
    this.closeWhere(() => true);
    registerPrivilegedIpcHandler(bridge, 'network:lumeto-stream:start', ({ page }, options = {}) => this.start(page, options));
    this.stopListening = registerPrivilegedIpcListener(bridge, 'network:lumeto-stream:stop', ({ page }, id) => this.stop(page, id));
  }

  private start(page: PlatformPage, value: unknown): { started: boolean } {
    const options = validateStreamOptions(value);
    const path = new URL(options.url).pathname;
    // A reloaded page can't end the stream it had before: its next one takes the place.
    this.closeWhere((stream) => stream.page === page && stream.path === path);
    // Counted after the stream on the same path has gone. With streams on paths A and B, a new
    // start on A finds one left and succeeds, while a start on C finds two and throws.
    if ([...this.activeStreams].filter((stream) => stream.page === page).length >= MAX_LUMETO_STREAMS_PER_RENDERER)
      throw new Error('Lumeto stream limit exceeded');

    const stream = new LumetoEventStream(page, options, this.transport, this.cookies);
    this.activeStreams.add(stream);
    this.trackSender(page);
    // Not awaited, since it settles only when the first connection is over. The answer below
    // therefore doesn't say that the server has accepted.
    void stream.start();
    return { started: true };
  }

  private stop(page: PlatformPage, value: unknown): void {
    this.closeWhere((stream) => stream.page === page && stream.streamId === value);
  }

  private trackSender(page: PlatformPage): void {
    if (this.trackedSenders.has(page)) return;
    this.trackedSenders.add(page);
    page.once('destroyed', () => this.closeWhere((stream) => stream.page === page));
  }

  private closeWhere(matches: (stream: LumetoEventStream) => boolean): void {
    for (const stream of [...this.activeStreams].filter(matches)) {
      this.activeStreams.delete(stream);
      stream.close();
    }
  }
}
