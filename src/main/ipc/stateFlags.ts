import type { Platform } from '../platform/types.ts';
import { registerPrivilegedIpcHandler } from '../security/trustedRenderer.ts';
import type { SettingsStore } from '../utils/settingsStore.ts';

const ALLOWED_STATE_FLAGS = ['auth.onboarded'];

/** Flags of the installation, which outlive a sign-out. */
export function stateFlags({ bridge }: Pick<Platform, 'bridge'>, store: SettingsStore): void {
  registerPrivilegedIpcHandler(bridge, 'get-state-flags', (_event, key) => Boolean(store.get(readKey(key))));
  registerPrivilegedIpcHandler(bridge, 'set-state-flags', (_event, key, value) => {
    if (typeof value !== 'boolean') throw new Error('State flag value must be boolean');
    store.set(readKey(key), value);
  });
}

function readKey(value: unknown): string {
  const key = String(value);
  if (!ALLOWED_STATE_FLAGS.includes(key)) throw new Error('State flag is not allowed');
  return key;
}
