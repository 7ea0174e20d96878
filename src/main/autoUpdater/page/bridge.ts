/*
 * Gives the page a single frozen function for hearing the update's status. Each message arrives as
 * a string, a missing one as empty text.
 */
import type { BridgeTransport } from '#bridge/channels';

declare const bridgeTransport: BridgeTransport;

declare global {
  interface Window {
    updater?: Readonly<{ onStatus(listener: (text: string) => void): void }>;
  }
}

window.updater = Object.freeze({
  onStatus(listener: unknown) {
    if (typeof listener === 'function') bridgeTransport.on('updater:status', (text) => void listener(String(text ?? '')));
  },
});
