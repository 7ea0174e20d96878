import { fork } from 'node:child_process';
import { chmodSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type AddressInfo, type Server } from 'node:net';
import { join } from 'node:path';
import { settings } from '#settings';
import type { LocateServer } from '../ipc/fragments/transport.ts';
import type { Cookie, LocalServer } from '../platform/types.ts';
import { coversHosts, createKeyPair, keyFingerprint, type KeyPair } from './certificate.ts';

const LOOPBACK = '127.0.0.1';

export interface ApiServer {
  /** For the pages' requests. */
  local: LocalServer;
  /** For the host's own requests. */
  locateServer: LocateServer;
  /** The demo's sign-in, for the jar before the workspace loads. Nothing else waits for the server. */
  demoCookies: Promise<Cookie[]>;
}

/** The names that settings give to this computer itself; a deployment's own hosts are not among them. */
export const localHosts = [...new Set<string>(Object.values(settings))].filter((name) => name.endsWith('.localhost') && !/[@/]/.test(name) && name !== settings.pageHost);

/**
 * Starts the API server that comes with the application. Its port is open at once, and
 * requests wait there until it answers, so that the window needn't wait for it.
 */
export async function startApiServer({ appPath, userDataPath }: { appPath: string; userDataPath: string }): Promise<ApiServer | null> {
  if (!localHosts.includes(settings.apiHost)) return null;
  const folder = join(userDataPath, 'server');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const [keyPair, socket] = await Promise.all([openKeyPair(folder), openPort()]);
  const { port } = socket.address() as AddressInfo;
  const { certificate } = keyPair;
  return {
    local: { hosts: localHosts, address: LOOPBACK, port, keyFingerprint: keyFingerprint(certificate) },
    locateServer: (hostname) => (localHosts.includes(hostname) ? { address: LOOPBACK, port, certificate } : null),
    demoCookies: serve(join(appPath, 'server.js'), folder, keyPair, socket),
  };
}

/** The server ends by itself when its channel to this process closes, however this process ends. */
function serve(program: string, dataFolder: string, keyPair: KeyPair, socket: Server): Promise<Cookie[]> {
  const server = fork(program, { env: { ...process.env, LUMETO_SERVER_DATA: dataFolder } });
  // From here on the server alone accepts what arrives at the port.
  server.send(keyPair, socket, () => socket.close());
  server.once('exit', (code) => console.error(`The API server has ended with code ${code}`));
  if (process.env.LUMETO_DEMO !== '1') return Promise.resolve([]);
  return new Promise((resolve) => server.once('message', (ready: { cookies?: Cookie[] }) => resolve(ready.cookies ?? [])));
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

function openPort(): Promise<Server> {
  return new Promise((resolve, reject) => {
    const socket = createServer({ pauseOnConnect: true });
    socket.once('error', reject);
    socket.listen(0, LOOPBACK, () => resolve(socket));
  });
}
