import { settings } from '#settings';
import type { BridgeRegistrar, Platform } from '../platform/types.ts';
import { registerPrivilegedIpcHandler } from '../security/trustedRenderer.ts';
import { ApiCookies } from './fragments/apiCookies.ts';
import { LumetoEventStreamBridge } from './fragments/eventStream/eventStreamBridge.ts';
import { LumetoProxy } from './fragments/lumetoProxy.ts';
import { requestQem } from './fragments/qemRelay.ts';
import { HttpsTransport, type LocateServer } from './fragments/transport.ts';

const ONLINE_TIMEOUT_MS = 5000;

/** All that the host and the page reach over the network, sharing one cookie jar and one way out. */
export interface Network {
  transport: HttpsTransport;
  proxy: LumetoProxy;
  eventStreams: LumetoEventStreamBridge;
}

export function createNetwork(platform: Pick<Platform, 'cookies'>, locateServer: LocateServer): Network {
  const transport = new HttpsTransport(locateServer);
  const cookies = new ApiCookies(platform.cookies);
  return { transport, proxy: new LumetoProxy(transport, cookies), eventStreams: new LumetoEventStreamBridge(transport, cookies) };
}

/** Takes the place of an earlier registration. */
export function networkIPC(
  bridge: BridgeRegistrar,
  { transport, proxy, eventStreams }: Network,
  explainOutage: () => string | null = () => null,
): void {
  for (const channel of ['network:check-online', 'network:outage', 'network:lumeto', 'network:lumeto-trust-state', 'network:qem'])
    bridge.removeHandler(channel);
  eventStreams.register(bridge);
  registerPrivilegedIpcHandler(bridge, 'network:check-online', () => checkOnline(transport));
  registerPrivilegedIpcHandler(bridge, 'network:outage', () => explainOutage() ?? '');
  registerPrivilegedIpcHandler(bridge, 'network:lumeto', (_event, options) => proxy.requestLumeto(options));
  registerPrivilegedIpcHandler(bridge, 'network:lumeto-trust-state', () => proxy.getLumetoTrustState());
  registerPrivilegedIpcHandler(bridge, 'network:qem', (_event, options) => requestQem(transport, options));
}

/** Any answer at all means that the network is there. */
export async function checkOnline(transport: HttpsTransport): Promise<boolean> {
  const request = {
    hostname: settings.connectivityHost,
    path: '/generate_204',
    headers: { Accept: 'text/plain' },
    timeout: ONLINE_TIMEOUT_MS,
  };
  return transport.requestHttps(request).then(
    () => true,
    () => false,
  );
}
