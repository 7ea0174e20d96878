import { normaliseLumetoStreamEvent, normaliseLumetoStreamState, normaliseLumetoStreamUrl } from './checks/eventStream.ts';
import type { HostConnection } from './connection.ts';
import type { LumetoEventStreamHandle } from './records.ts';
import type { NetworkBridge } from './surface.ts';

export function createEventStreamOpener(host: HostConnection): NetworkBridge['openLumetoEventStream'] {
  return (url, onEvent, onState = () => {}) => {
    if (typeof onEvent !== 'function' || typeof onState !== 'function') throw new Error('Lumeto stream callbacks are required');
    const streamId = crypto.randomUUID();
    const streamUrl = normaliseLumetoStreamUrl(url);
    let isClosed = false;

    const stopEvents = host.on('network:lumeto-stream:event', (payload) => {
      const event = normaliseLumetoStreamEvent(payload, streamId);
      if (event && !isClosed) onEvent(event);
    });
    const stopStates = host.on('network:lumeto-stream:state', (payload) => {
      const state = normaliseLumetoStreamState(payload, streamId);
      if (state && !isClosed) onState(state);
    });
    const ready = host.invoke('network:lumeto-stream:start', { streamId, url: streamUrl }).then(
      (reply) => Object.freeze({ started: reply?.started === true }),
      () => Object.freeze({ started: false }),
    );

    const close = (): void => {
      if (isClosed) return;
      isClosed = true;
      stopEvents();
      stopStates();
      host.send('network:lumeto-stream:stop', streamId);
    };
    return Object.freeze({ close, ready }) satisfies LumetoEventStreamHandle;
  };
}
