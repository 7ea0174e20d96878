import { mkdirSync, readFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { settings } from '#settings';
import type { LocateServer } from '../ipc/fragments/transport.ts';
import type { Cookie, LocalServer, Platform } from '../platform/types.ts';
import { replaceFile } from '../utils/replaceFile.ts';
import { Installation } from '../autoUpdater/installation.ts';
import { createKeyPair, isUsable, keyFingerprint, type KeyPair } from './certificate.ts';
import { LOOPBACK, openPort, ServerProcess } from './serverProcess.ts';

const NOT_READY = 'Lumeto is still getting ready: please wait a moment.';

export interface ApiServer {
  /** For the pages' requests. */
  local: LocalServer;
  /** For the host's own requests. */
  locateServer: LocateServer;
  /** Why the network seems to be away although it isn't: the page's check of it ends at this server. Null where it goes further. */
  explainOutage(): string | null;
  /** For whoever will need it soon; the first that asks it for something does the same. */
  wake(): void;
  /** The demo's sign-in, for the jar before the workspace loads. Nothing else waits for the server. */
  demoCookies: Promise<Cookie[]>;
}

/** The names that settings give to this computer itself; a deployment's own hosts are not among them. */
const localHosts = [...new Set<string>(Object.values(settings).flat())].filter(
  (name) => name.endsWith('.localhost') && !/[@/]/.test(name) && name !== settings.pageHost,
);

/**
 * Makes the API server that comes with the application ready to start. Its port is open at once, and requests
 * wait there until it answers: the window needn't wait for it, nor share the computer with it before anybody needs it.
 */
export async function startApiServer(platform: Pick<Platform, 'appPath' | 'userDataPath' | 'on'>): Promise<ApiServer | null> {
  if (!localHosts.includes(settings.apiHost)) return null;
  const folder = join(platform.userDataPath, 'server');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const [keyPair, socket] = await Promise.all([openKeyPair(folder), openPort(0)]);
  const { port } = socket.address() as AddressInfo;
  const { certificate } = keyPair;
  const { hasGoneBack } = Installation.find(platform.appPath) ?? {};
  const server = new ServerProcess(join(platform.appPath, 'server.js'), folder, keyPair, port, hasGoneBack);
  platform.on('before-quit', () => server.leave());
  const isDemo = process.env.LUMETO_DEMO === '1';
  let wake = (): void => {};
  const wanted = new Promise<void>((resolve) => {
    wake = resolve;
    socket.once('connection', () => resolve());
  });
  if (isDemo) wake();
  const started = server.start(socket, wanted);
  return {
    local: { hosts: localHosts, address: LOOPBACK, port, keyFingerprint: keyFingerprint(certificate) },
    locateServer: (hostname) => (localHosts.includes(hostname) ? { address: LOOPBACK, port, certificate } : null),
    explainOutage: () => (localHosts.includes(settings.connectivityHost) ? (server.trouble ?? NOT_READY) : server.trouble),
    wake,
    demoCookies: isDemo ? started : Promise.resolve([]),
  };
}

async function openKeyPair(folder: string): Promise<KeyPair> {
  const file = join(folder, 'identity.json');
  const known = readKeyPair(file);
  if (known) return known;
  const created = await createKeyPair(localHosts);
  try {
    replaceFile(file, JSON.stringify(created));
  } catch (error) {
    console.warn('The server’s key lasts for this start only:', error);
  }
  return created;
}

/** Null when there is none, or none that works. */
function readKeyPair(file: string): KeyPair | null {
  try {
    const keyPair = JSON.parse(readFileSync(file, 'utf8')) as KeyPair;
    return isUsable(keyPair, localHosts) ? keyPair : null;
  } catch {
    return null;
  }
}
