import { once } from 'node:events';
import { open, type FileHandle } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { readResponse, type HttpsTransport } from '../ipc/fragments/transport.ts';

const PATIENCE = {
  /** Somebody waits at a closed door: a feed that has said nothing by then is asked again at the next start. */
  answerMs: 4000,
  /** A slow line brings this much in that time; what brings less has stalled. */
  paceBytes: 32 * 1024,
  paceMs: 6000,
};

interface Question {
  reply: Promise<IncomingMessage>;
  /** Whoever waits for the reply, or reads it, gets the reason. */
  end(reason: string): void;
}

/** A folder of a host, with the description of its newest release and the package beside it. */
export class Feed {
  constructor(
    private readonly transport: HttpsTransport,
    private readonly hostname: string,
    private readonly folder: string,
    private readonly patience = PATIENCE,
  ) {}

  /** Null where the host has no such file. */
  async read(name: string): Promise<string | null> {
    const question = this.ask(name);
    const limit = setTimeout(() => question.end('The feed does not answer'), this.patience.answerMs);
    try {
      const { statusCode, body } = await readResponse(await question.reply);
      if (statusCode === 404) return null;
      if (statusCode !== 200) throw new Error(`The feed answers with status ${statusCode}`);
      return body;
    } finally {
      clearTimeout(limit);
    }
  }

  /** Goes on where an earlier download has ended, if the host can. */
  async download(name: string, file: string, size: number, onProgress: (percent: number) => void): Promise<void> {
    const target = await open(file, 'a');
    try {
      const { size: present } = await target.stat();
      if (present === size) return;
      if (present > size) await target.truncate();
      await this.fetchRest(name, target, present > size ? 0 : present, size, onProgress);
    } catch (error) {
      // A full disk has better uses for half a package.
      if ((error as NodeJS.ErrnoException).code === 'ENOSPC') await target.truncate();
      throw error;
    } finally {
      await target.close();
    }
  }

  private async fetchRest(
    name: string,
    target: FileHandle,
    present: number,
    size: number,
    onProgress: (percent: number) => void,
  ): Promise<void> {
    const question = this.ask(name, present > 0 ? { Range: `bytes=${present}-` } : {});
    let received = present;
    let lastReceived = present;
    const pace = setInterval(() => {
      if (received - lastReceived < this.patience.paceBytes) question.end('The download has stalled');
      lastReceived = received;
    }, this.patience.paceMs);
    try {
      const reply = await question.reply;
      const isRest = reply.statusCode === 206 && reply.headers['content-range']?.startsWith(`bytes ${present}-`);
      if (!isRest && reply.statusCode !== 200) throw new Error(`The feed answers with status ${reply.statusCode}`);
      if (!isRest) {
        await target.truncate();
        received = lastReceived = 0;
      }
      for await (const chunk of reply as AsyncIterable<Buffer>) {
        received += chunk.length;
        if (received > size) throw new Error('The package is longer than its description says');
        await target.appendFile(chunk);
        onProgress((received / size) * 100);
      }
      if (received < size) throw new Error('The package is shorter than its description says');
    } finally {
      clearInterval(pace);
      question.end('Nobody listens any more');
    }
  }

  private ask(name: string, headers: Record<string, string> = {}): Question {
    const request = this.transport.open({ hostname: this.hostname, path: this.folder + name, headers });
    let answered: IncomingMessage | undefined;
    request.on('error', () => {});
    request.end();
    return {
      reply: once(request, 'response').then(([reply]) => (answered = reply as IncomingMessage)),
      end: (reason) => void (answered ?? request).destroy(new Error(reason)),
    };
  }
}
