import { isUserHash } from '#domain/usage';
import { getStored, tryStored } from '../state/storage';

const QEM_INSTALL_HASH_KEY = 'qem.installHash.v1';

const platforms: Record<string, string> = { darwin: 'mac', win32: 'win', linux: 'linux' };

export function platformName(): string {
  return platforms[window.systemInfo?.platform.toLowerCase() ?? ''] ?? 'web';
}

let hash = '';

/** Stands for this computer while nobody has signed in; random, so that it tells nothing about it. */
export function installHash(): string {
  hash ||= readInstallHash() ?? makeInstallHash();
  return hash;
}

function readInstallHash(): string | null {
  const stored = getStored(QEM_INSTALL_HASH_KEY);
  return isUserHash(stored) ? stored : null;
}

function makeInstallHash(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(32));
  const made = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
  tryStored(QEM_INSTALL_HASH_KEY, made, { makesRoom: false });
  return made;
}
