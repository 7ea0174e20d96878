/*
 * Runs the feed against a test server whose replies are slow, broken off, endless or of the wrong
 * length. The server and its folder last for one test, while each call of `open` makes a new feed,
 * so several downloads can share one partial file as they would across starts. Shortening one
 * limit at a time shows which of them ended the request.
 */
import { randomBytes } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { HttpsTransport } from '../ipc/fragments/transport.ts';
import { startHttpsServer } from '../testing/httpsServer.ts';
import { Feed } from './feed.ts';

const CONTENT = randomBytes(40_000);
/**
 * Long enough that no limit ends a request by accident; a test shortens just the one it is about.
 */
const PATIENCE = { answerMs: 10_000, silenceMs: 10_000, downloadMs: 10_000 };

/** Opens the same feed as often as wanted, each time with a patience of its own. */
async function serve(answer: (request: IncomingMessage, reply: ServerResponse) => void) {
  const server = await startHttpsServer('api.example.org', answer);
  const folder = mkdtempSync(join(tmpdir(), 'lumeto-feed-'));
  onTestFinished(async () => {
    await server.close();
    rmSync(folder, { recursive: true });
  });
  const transport = new HttpsTransport(server.locateServer);
  return {
    file: join(folder, 'package'),
    open: (patience: Partial<typeof PATIENCE> = {}) => new Feed(transport, 'api.example.org', '/updates/', { ...PATIENCE, ...patience }),
  };
}

/**
 * Serves as progress callback where no byte may arrive, so a single report fails the download.
 */
const never = (): void => {
  throw new Error('Nothing should be told');
};

test('a silent feed, one that only drips, and one that never ends are given up soon', async () => {
  const { open } = await serve((request, reply) => {
    // A byte every 50 ms keeps the line from falling silent, so only the limit for the whole
    // answer can end this. The body is blank because it is never parsed.
    if (request.url === '/updates/drips.json') setInterval(() => reply.write(' '), 50).unref();
    // A million characters are far above the 64 * 1024 that a description may have.
    if (request.url === '/updates/endless.json') reply.end(Buffer.alloc(1_000_000, ' '));
  });
  await expect(open({ answerMs: 300 }).read('silent.json')).rejects.toThrow('too slow');
  await expect(open({ answerMs: 300 }).read('drips.json')).rejects.toThrow('too slow');
  await expect(open().read('endless.json')).rejects.toThrow('more than a release needs');
});

test('a download that stalls or takes too long ends, and the next goes on from there', async () => {
  const starts: number[] = [];
  let manner: 'stalls' | 'drips' | 'flows' = 'stalls';
  const { open, file } = await serve((request, reply) => {
    // Reads the first number of a header such as `bytes=16000-`, which is where the client wants
    // to go on.
    const start = Number(/\d+/.exec(request.headers.range ?? '')?.[0]);
    let place = start;
    starts.push(start);
    reply.writeHead(206, { 'content-range': `bytes ${start}-${CONTENT.length - 1}/${CONTENT.length}` });
    // 16,000 of 40,000 bytes, and then nothing: the reply stays open until the client's silence
    // limit ends it.
    if (manner === 'stalls') reply.write(CONTENT.subarray(0, 16_000));
    if (manner === 'drips') setInterval(() => reply.write(CONTENT.subarray(place, (place += 1))), 50).unref();
    if (manner === 'flows') reply.end(CONTENT.subarray(start));
  });
  await expect(open({ silenceMs: 1000 }).download('package', file, CONTENT.length, () => {})).rejects.toThrow('silent');
  // What the stalled download left behind, and so where the next one must start.
  const { size } = statSync(file);
  manner = 'drips';
  await expect(open({ downloadMs: 500 }).download('package', file, CONTENT.length, () => {})).rejects.toThrow('too slow');

  manner = 'flows';
  const told: number[] = [];
  await open().download('package', file, CONTENT.length, (percent) => told.push(percent));
  expect(readFileSync(file).equals(CONTENT)).toBe(true);
  // The third start is left out, as it depends on how many bytes dripped in.
  expect(starts.slice(0, 2)).toEqual([0, size]);
  expect(told.at(-1)).toBe(100);

  // The file already has its full size, so the download returns before it asks the server.
  await open().download('package', file, CONTENT.length, never);
});

test('a host that gives no parts is asked for the whole', async () => {
  let share = 10_000;
  // Ignores the range and answers with status 200, so the client must empty its file and begin
  // again.
  const { open, file } = await serve((_request, reply) => void reply.end(CONTENT.subarray(0, share)));
  const feed = open();
  // The surplus is noticed before the chunk is written, so the file stays empty here.
  await expect(feed.download('package', file, 100, () => {})).rejects.toThrow('longer than its description');
  await expect(feed.download('package', file, CONTENT.length, () => {})).rejects.toThrow('shorter than its description');
  share = CONTENT.length;
  // 10,000 bytes lie there from the short reply. Were they kept, the whole package would be
  // appended to them and come out too long.
  await feed.download('package', file, CONTENT.length, () => {});
  expect(readFileSync(file).equals(CONTENT)).toBe(true);
});
