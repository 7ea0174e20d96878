import { randomBytes } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { HttpsTransport } from '../ipc/fragments/transport.ts';
import { startHttpsServer } from '../testing/httpsServer.ts';
import { Feed } from './feed.ts';

const CONTENT = randomBytes(40_000);
const PATIENCE = { answerMs: 300, paceBytes: 1000, paceMs: 300 };

async function openFeed(answer: (request: IncomingMessage, reply: ServerResponse) => void): Promise<{ feed: Feed; file: string }> {
  const server = await startHttpsServer('api.example.org', answer);
  const folder = mkdtempSync(join(tmpdir(), 'lumeto-feed-'));
  onTestFinished(async () => {
    await server.close();
    rmSync(folder, { recursive: true });
  });
  const transport = new HttpsTransport(server.locateServer);
  return { feed: new Feed(transport, 'api.example.org', '/updates/', PATIENCE), file: join(folder, 'package') };
}

/** The first bytes at once, then pieces with a pause before each. */
async function trickle(reply: ServerResponse, start: number, pieceBytes: number, pauseMs: number): Promise<void> {
  for (let place = start; place < CONTENT.length && !reply.destroyed; place += pieceBytes) {
    reply.write(CONTENT.subarray(place, place + pieceBytes));
    await pause(pauseMs);
  }
  reply.end();
}

const never = (): void => {
  throw new Error('Nothing should be told');
};

test('a silent feed, and one that only drips, are given up soon', async () => {
  const { feed } = await openFeed((request, reply) => {
    if (request.url === '/updates/drips.json') setInterval(() => reply.write(' '), 50).unref();
  });
  const begun = performance.now();
  await Promise.all(['silent.json', 'drips.json'].map((name) => expect(feed.read(name)).rejects.toThrow('The feed does not answer')));
  expect(performance.now() - begun).toBeLessThan(PATIENCE.answerMs + 1000);
});

test('a slow download goes on, a stalled one ends, and the next goes on from there', async () => {
  const ranges: unknown[] = [];
  const { feed, file } = await openFeed((request, reply) => {
    ranges.push(request.headers.range);
    const start = Number(/\d+/.exec(request.headers.range ?? '0')?.[0]);
    reply.writeHead(start ? 206 : 200, { 'content-range': `bytes ${start}-${CONTENT.length - 1}/${CONTENT.length}` });
    if (start) void trickle(reply, start, 4000, 150);
    else reply.write(CONTENT.subarray(0, 16_000));
  });
  await expect(feed.download('package', file, CONTENT.length, () => {})).rejects.toThrow('The download has stalled');

  const told: number[] = [];
  await feed.download('package', file, CONTENT.length, (percent) => told.push(percent));
  expect(readFileSync(file).equals(CONTENT)).toBe(true);
  expect(ranges).toEqual([undefined, 'bytes=16000-']);
  expect([told[0], told.at(-1)]).toEqual([50, 100]);

  await feed.download('package', file, CONTENT.length, never);
});

test('a host that gives no parts is asked for the whole', async () => {
  let share = 10_000;
  const { feed, file } = await openFeed((_request, reply) => void reply.end(CONTENT.subarray(0, share)));
  await expect(feed.download('package', file, CONTENT.length, () => {})).rejects.toThrow('shorter than its description');
  share = CONTENT.length;
  await feed.download('package', file, CONTENT.length, () => {});
  expect(readFileSync(file).equals(CONTENT)).toBe(true);
  await expect(feed.download('package', file, 100, () => {})).rejects.toThrow('longer than its description');
});
