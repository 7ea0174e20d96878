import type { Platform } from '../platform/types.ts';
import { registerPrivilegedIpcHandler } from '../security/trustedRenderer.ts';

export function hwid(platform: Pick<Platform, 'bridge' | 'machineId'>): void {
  registerPrivilegedIpcHandler(platform.bridge, 'generate-hwid', () => platform.machineId());
}
