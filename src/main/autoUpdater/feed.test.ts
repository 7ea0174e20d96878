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
const PATIENCE = { answerMs: 300, silenceMs: 400, downloadMs: 1500 };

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

const never = (): void => {
  throw new Error('Nothing should be told');
};

test('a silent feed, one that only drips, and one that never ends are given up soon', async () => {
  const { feed } = await openFeed((request, reply) => {
    if (request.url === '/updates/drips.json') setInterval(() => reply.write(' '), 50).unref();
    if (request.url === '/updates/endless.json') reply.end(Buffer.alloc(1_000_000, ' '));
  });
  const begun = performance.now();
  await Promise.all(
    [
      ['silent.json', 'too slow'],
      ['drips.json', 'too slow'],
      ['endless.json', 'more than a release needs'],
    ].map(([name = '', reason]) => expect(feed.read(name)).rejects.toThrow(reason)),
  );
  expect(performance.now() - begun).toBeLessThan(PATIENCE.answerMs + 1000);
});

test('a download that stalls or takes too long ends, and the next goes on from there', async () => {
  const starts: number[] = [];
  const { feed, file } = await openFeed(async (request, reply) => {
    const start = Number(/\d+/.exec(request.headers.range ?? '')?.[0]);
    const turn = starts.push(start);
    reply.writeHead(206, { 'content-range': `bytes ${start}-${CONTENT.length - 1}/${CONTENT.length}` });
    if (turn === 1) reply.write(CONTENT.subarray(0, 16_000));
    for (let place = start; turn === 2 && !reply.destroyed; place += 1) {
      reply.write(CONTENT.subarray(place, place + 1));
      await pause(50);
    }
    if (turn === 3) reply.end(CONTENT.subarray(start));
  });
  await expect(feed.download('package', file, CONTENT.length, () => {})).rejects.toThrow('silent');
  await expect(feed.download('package', file, CONTENT.length, () => {})).rejects.toThrow('too slow');

  const told: number[] = [];
  await feed.download('package', file, CONTENT.length, (percent) => told.push(percent));
  expect(readFileSync(file).equals(CONTENT)).toBe(true);
  expect(starts).toEqual([0, 16_000, expect.any(Number)]);
  expect(starts[2]).toBeGreaterThan(16_000);
  expect(told.at(-1)).toBe(100);

  await feed.download('package', file, CONTENT.length, never);
});

test('a host that gives no parts is asked for the whole', async () => {
  let share = 10_000;
  const { feed, file } = await openFeed((_request, reply) => void reply.end(CONTENT.subarray(0, share)));
  await expect(feed.download('package', file, 100, () => {})).rejects.toThrow('longer than its description');
  await expect(feed.download('package', file, CONTENT.length, () => {})).rejects.toThrow('shorter than its description');
  share = CONTENT.length;
  await feed.download('package', file, CONTENT.length, () => {});
  expect(readFileSync(file).equals(CONTENT)).toBe(true);
});
