import { requireStateFlagKey, requireStateFlagValue } from '#bridge/checks/stateFlags';
import type { Platform } from '../platform/types.ts';
import { registerPrivilegedIpcHandler } from '../security/trustedRenderer.ts';
import type { SettingsStore } from '../utils/settingsStore.ts';

/** Flags of the installation, which outlive a sign-out. */
export function stateFlags({ bridge }: Pick<Platform, 'bridge'>, store: SettingsStore): void {
  registerPrivilegedIpcHandler(bridge, 'get-state-flags', (_event, key) => Boolean(store.get(requireStateFlagKey(key))));
  registerPrivilegedIpcHandler(bridge, 'set-state-flags', (_event, key, value) => {
    const flag = requireStateFlagValue(value);
    store.set(requireStateFlagKey(key), flag);
  });
}
