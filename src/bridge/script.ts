import { createBridge, type HostSystem } from './bridge.ts';
import type { BridgeTransport } from './channels.ts';
import { connectHost } from './connection.ts';

/** Names of the function that the desktop runs this script in; the page never sees them. */
declare const bridgeTransport: BridgeTransport;
declare const hostSystem: HostSystem;

const bridge = createBridge(connectHost(bridgeTransport), hostSystem, () => navigator.userActivation.isActive);

for (const [name, members] of Object.entries(bridge)) {
  Object.defineProperty(globalThis, name, { value: Object.freeze(members), enumerable: true });
}
