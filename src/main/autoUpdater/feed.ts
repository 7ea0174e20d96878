import { once } from 'node:events';
import { open } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import type { HttpsTransport } from '../ipc/fragments/transport.ts';

/** Somebody waits at a closed door. */
const PATIENCE = {
  answerMs: 4000,
  /** A download that brings nothing for so long has stalled. */
  silenceMs: 6000,
  /** What a slow line has not brought by then comes at the next start. */
  downloadMs: 60_000,
};
const LONGEST_DESCRIPTION = 64 * 1024;

/** A folder of a host, with the description of its newest release and the package beside it. */
export class Feed {
  constructor(
    private readonly transport: HttpsTransport,
    private readonly hostname: string,
    private readonly folder: string,
    private readonly patience = PATIENCE,
  ) {}

  /** Null where the host has no such file. */
  read(name: string): Promise<string | null> {
    return this.ask(name, {}, this.patience.answerMs, async (reply) => {
      if (reply.statusCode === 404) return null;
      requireFile(reply);
      let text = '';
      for await (const part of reply.setEncoding('utf8')) {
        text += part;
        if (text.length > LONGEST_DESCRIPTION) throw new Error('The feed says more than a release needs');
      }
      return text;
    });
  }

  /** Goes on where an earlier download has ended, if the host can. */
  async download(name: string, file: string, size: number, onProgress: (percent: number) => void): Promise<void> {
    const target = await open(file, 'a', 0o600);
    try {
      let { size: received } = await target.stat();
      if (received >= size) return;
      await this.ask(name, { Range: `bytes=${received}-` }, this.patience.downloadMs, async (reply) => {
        const isRest = reply.statusCode === 206 && reply.headers['content-range']?.startsWith(`bytes ${received}-`);
        if (!isRest) {
          requireFile(reply);
          await target.truncate();
          received = 0;
        }
        for await (const chunk of reply as AsyncIterable<Buffer>) {
          received += chunk.length;
          if (received > size) throw new Error('The package is longer than its description says');
          await target.appendFile(chunk);
          onProgress((received / size) * 100);
        }
      });
      if (received < size) throw new Error('The package is shorter than its description says');
    } finally {
      await target.close();
    }
  }

  private async ask<Answer>(
    name: string,
    headers: Record<string, string>,
    longestMs: number,
    read: (reply: IncomingMessage) => Promise<Answer>,
  ): Promise<Answer> {
    const { hostname, patience } = this;
    const request = this.transport.open({ hostname, path: this.folder + name, headers, timeout: patience.silenceMs });
    let reply: IncomingMessage | undefined;
    // Whoever waits for the reply, or reads it, gets the reason.
    const giveUp = (reason: string): void => void (reply ?? request).destroy(new Error(reason));
    const limit = setTimeout(giveUp, longestMs, 'The feed is too slow');
    request.on('timeout', () => giveUp('The feed has fallen silent'));
    request.on('error', () => {});
    request.end();
    try {
      [reply] = (await once(request, 'response')) as [IncomingMessage];
      return await read(reply);
    } finally {
      clearTimeout(limit);
      request.destroy();
    }
  }
}

function requireFile({ statusCode }: IncomingMessage): void {
  if (statusCode !== 200) throw new Error(`The feed answers with status ${statusCode}`);
}
