/*
 * Opens the stream of server events and passes names, data and connection state to the listeners.
 * The host's bridge is used when it offers a stream and the address qualifies, otherwise the
 * browser's EventSource; the caller gets something to close, or null.
 */
import { settings } from '#settings';
import { bindBridge } from '../hostBridge';
import { addressOf } from '../service/address';

interface StreamListeners {
  onEvent: (name: string, data: unknown) => void;
  onConnection: (isOpen: boolean) => void;
  onSessionEnded: () => void;
}

/** The server's news, through the host where there is one. Once held, a stream reconnects by itself. */
export function openEventStream({ onEvent, onConnection, onSessionEnded }: StreamListeners): { close(): void } | null {
  const url = addressOf('GET /api/events');
  const openBridged = bindBridge('network', 'openLumetoEventStream');
  const { protocol, host } = new URL(url);
  // Only an https address on the configured API host goes through the bridge.
  if (openBridged && protocol === 'https:' && host === settings.apiHost) {
    return openBridged(
      url,
      ({ event, data }) => onEvent(event, data),
      ({ state, statusCode }) => {
        onConnection(state === 'open');
        // Only the bridge reports a status code, so only this path can tell that the session has
        // ended.
        if (statusCode === 401) onSessionEnded();
      },
    );
  }
  if (!('EventSource' in window)) return null;

  const stream = new EventSource(url, { withCredentials: true });
  stream.onopen = () => onConnection(true);
  stream.onerror = () => onConnection(false);
  // EventSource delivers named events only to listeners for that name, so a new kind of event has
  // to be added here.
  for (const name of ['resources-snapshot', 'resources-changed']) {
    stream.addEventListener(name, (event) => onEvent(name, (event as MessageEvent).data));
  }
  return stream;
}
