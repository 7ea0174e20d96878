import { createConnection, type Socket } from 'node:net';
import { readMessage, takeMessage, writeCall, type Call, type Message } from './message.ts';
import type { Value } from './values.ts';

interface Waiting {
  matches(message: Message): boolean;
  resolve(message: Message): void;
  reject(error: Error): void;
}

/** A connection to the user's session bus, for one conversation with one of its services. */
export class SessionBus {
  private lastSerial = 0;
  private received = Buffer.alloc(0);
  private readonly inbox: Message[] = [];
  private readonly waiting = new Set<Waiting>();
  private isClosed = false;

  private constructor(private readonly socket: Socket) {
    socket.on('data', (chunk) => {
      try {
        this.receive(chunk);
      } catch {
        // After a message that can't be read, nobody knows where the next one begins.
        socket.destroy();
      }
    });
    socket.on('close', () => this.ended());
    // The end that follows says the same.
    socket.on('error', () => {});
  }

  /** The signal closes it, whatever it is waiting for. */
  static async open(signal: AbortSignal): Promise<SessionBus> {
    const socket = createConnection({ path: busAddress(), signal });
    await signIn(socket);
    const bus = new SessionBus(socket);
    const self = 'org.freedesktop.DBus';
    await bus.call({ destination: self, path: '/org/freedesktop/DBus', interface: self, member: 'Hello' });
    return bus;
  }

  async call(call: Call): Promise<Value[]> {
    const serial = ++this.lastSerial;
    this.socket.write(writeCall(serial, call));
    const { errorName, body } = await this.next(({ replySerial }) => replySerial === serial);
    if (errorName) throw new Error(`${errorName}: ${String(body[0] ?? '')}`);
    return body;
  }

  /** The next signal of this name that a service sends to this connection, also when it has come already. */
  async signal(name: string): Promise<Value[]> {
    return (await this.next(({ signal }) => signal === name)).body;
  }

  /** Whoever still waits for something gets an error. */
  close(): void {
    this.socket.destroy();
  }

  private next(matches: Waiting['matches']): Promise<Message> {
    const index = this.inbox.findIndex(matches);
    const [message] = index < 0 ? [] : this.inbox.splice(index, 1);
    if (message) return Promise.resolve(message);
    return new Promise((resolve, reject) => {
      this.waiting.add({ matches, resolve, reject });
      if (this.isClosed) this.ended();
    });
  }

  private receive(chunk: Buffer): void {
    this.received = Buffer.concat([this.received, chunk]);
    for (let data = takeMessage(this.received); data; data = takeMessage(this.received)) {
      this.received = this.received.subarray(data.length);
      this.deliver(readMessage(data));
    }
  }

  private deliver(message: Message): void {
    const taker = [...this.waiting].find(({ matches }) => matches(message));
    if (!taker) {
      this.inbox.push(message);
      return;
    }
    this.waiting.delete(taker);
    taker.resolve(message);
  }

  private ended(): void {
    this.isClosed = true;
    for (const { reject } of this.waiting) reject(new Error('The connection to the session bus has ended'));
    this.waiting.clear();
  }
}

/** Such as "unix:path=/run/user/1000/bus" or "unix:abstract=/tmp/dbus-1,guid=…". */
function busAddress(): string {
  const { DBUS_SESSION_BUS_ADDRESS, XDG_RUNTIME_DIR } = process.env;
  const address = DBUS_SESSION_BUS_ADDRESS ?? (XDG_RUNTIME_DIR && `unix:path=${XDG_RUNTIME_DIR}/bus`) ?? '';
  const [, kind, path = ''] = /(?:^|;)unix:(?:[^;]*,)?(path|abstract)=([^,;]+)/.exec(address) ?? [];
  if (!kind) throw new Error('There is no session bus');
  return (kind === 'abstract' ? '\0' : '') + decodeURIComponent(path);
}

/** The system tells the bus who is calling; the text only has to agree. */
async function signIn(socket: Socket): Promise<void> {
  const user = Buffer.from(String(process.getuid?.() ?? 0)).toString('hex');
  const answer = await new Promise<string>((resolve, reject) => {
    socket.once('data', (data) => resolve(data.toString('latin1')));
    socket.once('error', reject);
    socket.once('close', () => reject(new Error('The session bus said nothing')));
    socket.write(`\0AUTH EXTERNAL ${user}\r\n`);
  });
  if (!answer.startsWith('OK')) {
    socket.destroy();
    throw new Error('The session bus turned Lumeto away');
  }
  socket.write('BEGIN\r\n');
}
