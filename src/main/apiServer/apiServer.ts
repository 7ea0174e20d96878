import { chmodSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { settings } from '#settings';
import type { LocateServer } from '../ipc/fragments/transport.ts';
import type { Cookie, LocalServer, Platform } from '../platform/types.ts';
import { coversHosts, createKeyPair, keyFingerprint, type KeyPair } from './certificate.ts';
import { LOOPBACK, openPort, ServerProcess } from './serverProcess.ts';

/** The browser takes longest to start, so it is sent off before the server. */
const BROWSER_FIRST_MS = 100;

export interface ApiServer {
  /** For the pages' requests. */
  local: LocalServer;
  /** For the host's own requests. */
  locateServer: LocateServer;
  /** The demo's sign-in, for the jar before the workspace loads. Nothing else waits for the server. */
  demoCookies: Promise<Cookie[]>;
}

/** The names that settings give to this computer itself; a deployment's own hosts are not among them. */
const localHosts = [...new Set<string>(Object.values(settings))].filter(
  (name) => name.endsWith('.localhost') && !/[@/]/.test(name) && name !== settings.pageHost,
);

/**
 * Starts the API server that comes with the application. Its port is open at once, and
 * requests wait there until it answers, so that the window needn't wait for it.
 */
export async function startApiServer(platform: Pick<Platform, 'appPath' | 'userDataPath' | 'on'>): Promise<ApiServer | null> {
  if (!localHosts.includes(settings.apiHost)) return null;
  const folder = join(platform.userDataPath, 'server');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const [keyPair, socket] = await Promise.all([openKeyPair(folder), openPort(0)]);
  const { port } = socket.address() as AddressInfo;
  const { certificate } = keyPair;
  const server = new ServerProcess(join(platform.appPath, 'server.js'), folder, keyPair, port);
  platform.on('before-quit', () => server.leave());
  const isDemo = process.env.LUMETO_DEMO === '1';
  const demoCookies = isDemo ? server.start(socket) : Promise.resolve([]);
  if (!isDemo) setTimeout(() => void server.start(socket), BROWSER_FIRST_MS);
  return {
    local: { hosts: localHosts, address: LOOPBACK, port, keyFingerprint: keyFingerprint(certificate) },
    locateServer: (hostname) => (localHosts.includes(hostname) ? { address: LOOPBACK, port, certificate } : null),
    demoCookies,
  };
}

async function openKeyPair(folder: string): Promise<KeyPair> {
  const file = join(folder, 'identity.json');
  const known = readKeyPair(file);
  if (known && coversHosts(known.certificate, localHosts)) return known;
  const created = await createKeyPair(localHosts);
  writeFileSync(file, JSON.stringify(created), { mode: 0o600 });
  chmodSync(file, 0o600);
  return created;
}

function readKeyPair(file: string): KeyPair | null {
  try {
    const { key, certificate } = JSON.parse(readFileSync(file, 'utf8')) as Partial<KeyPair>;
    return key && certificate ? { key, certificate } : null;
  } catch {
    return null;
  }
}
