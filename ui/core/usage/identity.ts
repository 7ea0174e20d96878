import { isUserHash } from '#domain/usage';
import { getStored, tryStored } from '../state/storage';

const QEM_INSTALL_HASH_KEY = 'qem.installHash.v1';

const platforms: Record<string, string> = { darwin: 'mac', win32: 'win', linux: 'linux' };

export function platformName(): string {
  return platforms[window.systemInfo?.platform.toLowerCase() ?? ''] ?? 'web';
}

/** Stands for this computer while nobody has signed in; random, so that it tells nothing about it. */
export function installHash(): string {
  const stored = getStored(QEM_INSTALL_HASH_KEY);
  if (isUserHash(stored)) return stored;
  const bytes = crypto.getRandomValues(new Uint8Array(32));
  const hash = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
  tryStored(QEM_INSTALL_HASH_KEY, hash, { makesRoom: false });
  return hash;
}
