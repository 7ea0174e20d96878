import { createHash } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';

const LONGEST_SOCKET_PATH = 100;
const ANSWER_MS = 2000;
const LONGEST_TURN_MS = 5000;

/**
 * The first instance listens where every later one looks. Answers a function that stops
 * listening, or null when another instance runs and has taken the command line.
 */
export async function claimSingleInstance(
  folder: string,
  values: string[],
  onLaunch: (values: string[]) => void,
): Promise<(() => void) | null> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const address = instanceAddress(folder);
  const server = createServer((socket) => {
    let text = '';
    socket.setEncoding('utf8');
    socket.on('error', () => {});
    socket.on('data', (part: string) => {
      text += part;
      if (!text.endsWith('\n')) return;
      socket.end('taken\n');
      onLaunch(readValues(text));
    });
  });
  const release = await takeTurn(join(folder, 'instance.lock'));
  try {
    for (;;) {
      if (await listens(server, address)) return () => server.close();
      if (await handOver(address, values)) return null;
      // Left behind by an instance that was killed.
      if (process.platform !== 'win32') rmSync(address, { force: true });
    }
  } finally {
    release();
  }
}

/** Two launches at once must not take each other's fresh socket for a stale one. */
async function takeTurn(lock: string): Promise<() => void> {
  const givenUp = Date.now() + LONGEST_TURN_MS;
  for (;;) {
    try {
      mkdirSync(lock);
      return () => rmSync(lock, { recursive: true, force: true });
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
      if (Date.now() > givenUp) rmSync(lock, { recursive: true, force: true });
      else await pause(20);
    }
  }
}

function instanceAddress(folder: string): string {
  const name = `lumeto-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  const socket = join(folder, 'instance.sock');
  return socket.length <= LONGEST_SOCKET_PATH ? socket : join(tmpdir(), `${name}.sock`);
}

function listens(server: Server, address: string): Promise<boolean> {
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) => (error.code === 'EADDRINUSE' ? resolve(false) : reject(error)));
    server.listen(address, () => resolve(true));
  });
}

function handOver(address: string, values: string[]): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address, () => socket.write(`${JSON.stringify(values)}\n`));
    socket.setTimeout(ANSWER_MS, () => socket.destroy());
    socket.once('data', () => socket.end());
    socket.once('error', () => resolve(false));
    // One that accepts but is too busy to answer is running all the same.
    socket.once('close', () => resolve(true));
  });
}

function readValues(text: string): string[] {
  try {
    const values: unknown = JSON.parse(text);
    return Array.isArray(values) ? values.filter((value) => typeof value === 'string') : [];
  } catch {
    return [];
  }
}
