import type { BridgeTransport, HostNotice, HostNotices, InvokeChannel, InvokeChannels, PageNotice } from './channels.ts';

/** The transport, typed by the table of channels. */
export interface HostConnection {
  invoke<Channel extends InvokeChannel>(
    channel: Channel,
    ...values: Parameters<InvokeChannels[Channel]>
  ): Promise<ReturnType<InvokeChannels[Channel]>>;
  send<Notice extends HostNotice>(notice: Notice, ...values: Parameters<HostNotices[Notice]>): void;
  /** The notice's one value arrives unchecked. */
  on(notice: PageNotice, listener: (value: unknown) => void): () => void;
}

export function connectHost(transport: BridgeTransport): HostConnection {
  return {
    invoke: <Channel extends InvokeChannel>(channel: Channel, ...values: Parameters<InvokeChannels[Channel]>) =>
      transport.invoke(channel, ...values) as Promise<ReturnType<InvokeChannels[Channel]>>,
    send: (notice, ...values) => transport.send(notice, ...values),
    on: (notice, listener) => transport.on(notice, (value) => listener(value)),
  };
}
