/*
 * Checks that the reader finds the same events however the bytes are cut into chunks, and that the
 * limits on event data and on the buffer hold to the byte.
 */
import { expect, test } from 'vitest';
import { EventStreamReader, parseEvent } from './framing.ts';

/**
 * Mixes both line endings with a comment, an unknown kind and a block without a kind, which all
 * yield nothing. In the last block the nine-digit `retry` and the `id` with a NUL are ignored, and
 * only one of the two blanks is removed.
 */
const text = [
  ': welcome\r\n\r\n',
  'event: resources-changed\r\nid: 7\r\ndata: {"name":\r\ndata:"Café €5 🎉"}\r\n\r\n',
  'event: ping\nretry: 1000\ndata\n\n',
  'event: news\ndata: dropped\n\n',
  'data: no kind\nretry: 9000\n\n',
  'event: resources-snapshot\ndata:  two blanks\nretry: 123456789\nid: a\0b\n\n',
].join('');

const events = [
  { event: 'resources-changed', data: '{"name":\n"Café €5 🎉"}', id: '7', retry: null },
  { event: 'ping', data: '', id: '', retry: 1000 },
  { event: 'resources-snapshot', data: ' two blanks', id: '', retry: null },
];

test('reads the same events wherever the chunks are cut', () => {
  const bytes = Buffer.from(text);
  // The small sizes cut through `€`, `🎉` and the line ends between blocks.
  for (const size of [1, 2, 3, 7, 64, bytes.length]) {
    const reader = new EventStreamReader();
    const read = [];
    for (let at = 0; at < bytes.length; at += size) read.push(...reader.handleChunk(bytes.subarray(at, at + size)));
    expect(read, `chunks of ${size}`).toEqual(events);
  }
});

test('takes 16 KiB of data and not a byte more', () => {
  // `é` takes two bytes, so 16,384 bytes are 8192 characters, and the added `x` makes 16,385.
  const block = (bytes: number) => `event: resources-changed\ndata: ${'é'.repeat(bytes / 2)}`;
  expect(parseEvent(block(16_384))?.data).toHaveLength(8192);
  expect(parseEvent(`${block(16_384)}x`)).toBeNull();
});

test('gives up on a chunk that fills the buffer, even with events that are complete', () => {
  const ping = 'event: ping\n\n';
  // A ping has 13 bytes. 5042 of them make 65,546, which is too many; the first 65,536 bytes hold
  // 5041 whole ones.
  const burst = Buffer.from(ping.repeat(Math.ceil(65_537 / ping.length)));
  expect(new EventStreamReader().handleChunk(burst.subarray(0, 65_536))).toHaveLength(Math.floor(65_536 / ping.length));
  expect(() => new EventStreamReader().handleChunk(burst)).toThrow('Lumeto stream buffer exceeded');
});
