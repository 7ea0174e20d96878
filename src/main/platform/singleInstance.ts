import { createHash } from 'node:crypto';
import { mkdirSync, rmSync, statSync, utimesSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';

const LONGEST_SOCKET_PATH = 100;
const ANSWER_MS = 2000;
/** Longer than an answer may take; who waits for a leaving instance renews its turn. */
const LONGEST_TURN_MS = 3000;
const RETRY_MS = 50;
const TAKEN = 'taken\n';
const LEAVING = 'leaving\n';

export interface Instance {
  /** From now on a further launch waits for this one's end and takes its place. */
  leave(): void;
  end(): void;
}

/** The first instance listens where every later one looks. Null: another one runs and has taken the command line. */
export async function claimSingleInstance(
  folder: string,
  values: string[],
  onLaunch: (values: string[]) => void,
): Promise<Instance | null> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const address = instanceAddress(folder);
  let isLeaving = false;
  const server = createServer((socket) => {
    let text = '';
    socket.setEncoding('utf8');
    socket.on('error', () => {});
    socket.on('data', (part: string) => {
      text += part;
      if (!text.endsWith('\n')) return;
      socket.end(isLeaving ? LEAVING : TAKEN);
      if (!isLeaving) onLaunch(readValues(text));
    });
  });
  const lock = join(folder, 'instance.lock');
  await takeTurn(lock);
  try {
    while (!(await listens(server, address))) {
      const answer = await handOver(address, values);
      if (answer === TAKEN) return null;
      if (answer === LEAVING) {
        utimesSync(lock, new Date(), new Date());
        await pause(RETRY_MS);
      }
      // Left behind by an instance that was killed.
      else if (process.platform !== 'win32') rmSync(address, { force: true });
    }
    return { leave: () => void (isLeaving = true), end: () => void server.close() };
  } finally {
    rmSync(lock, { recursive: true, force: true });
  }
}

/** Two launches at once must not take each other's fresh socket for a stale one. */
async function takeTurn(lock: string): Promise<void> {
  for (;;) {
    try {
      mkdirSync(lock);
      return;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
      // Left behind by a launch that was killed. Its age counts, not the time waited here: another may have taken over since.
      const taken = statSync(lock, { throwIfNoEntry: false })?.mtimeMs ?? Date.now();
      if (Math.abs(Date.now() - taken) > LONGEST_TURN_MS) rmSync(lock, { recursive: true, force: true });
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

/** Null: nobody is there. One that accepts but is too busy to answer is running all the same. */
function handOver(address: string, values: string[]): Promise<string | null> {
  return new Promise((resolve) => {
    let answer = TAKEN;
    const socket = connect(address, () => socket.write(`${JSON.stringify(values)}\n`));
    socket.setEncoding('utf8');
    socket.setTimeout(ANSWER_MS, () => socket.destroy());
    socket.once('data', (text: string) => {
      answer = text;
      socket.end();
    });
    socket.once('error', () => resolve(null));
    socket.once('close', () => resolve(answer));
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
