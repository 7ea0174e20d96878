/*
 * Runs the portal dialog against a small server that plays the session bus on a socket in a
 * temporary folder. It looks for words in what arrives and replies with recorded bytes: the
 * sign-in gets an OK, Hello the greeting, OpenFile its reply and then the user's answer. Tests set
 * `answer` before they open the dialog, and find what was sent in `asked` and the server's end of
 * the connection in `caller`.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, type Server, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { portalDialog } from './portalDialog.ts';

/** What a session bus and a desktop really said. */
const GREETING = Buffer.from(
  'bAIBAQoAAAABAAAAPQAAAAYBcwAFAAAAOjEuMjEAAAAFAXUAAQAAAAgBZwABcwAABwFzABQAAABvcmcuZnJlZWRlc2t0b3AuREJ1cwAAAAAFAAAAOjEuMjEAbAQBAQoAAA' +
    'ACAAAAjQAAAAEBbwAVAAAAL29yZy9mcmVlZGVza3RvcC9EQnVzAAAAAgFzABQAAABvcmcuZnJlZWRlc2t0b3AuREJ1cwAAAAADAXMADAAAAE5hbWVBY3F1aXJlZAAAAAAG' +
    'AXMABQAAADoxLjIxAAAACAFnAAFzAAAHAXMAFAAAAG9yZy5mcmVlZGVza3RvcC5EQnVzAAAAAAUAAAA6MS4yMQA=',
  'base64',
);
const OPENED = Buffer.from(
  'bAIBATMAAACSAAAALQAAAAYBcwAFAAAAOjEuMjEAAAAIAWcAAW8AAAUBdQACAAAABwFzAAQAAAA6MS40AAAAAC4AAAAvb3JnL2ZyZWVkZXNrdG9wL3BvcnRhbC9kZXNrdG' +
    '9wL3JlcXVlc3QvMV8yMS90AA==',
  'base64',
);
const ANSWER = Buffer.from(
  'bAQBAawAAACTAAAApQAAAAEBbwAuAAAAL29yZy9mcmVlZGVza3RvcC9wb3J0YWwvZGVza3RvcC9yZXF1ZXN0LzFfMjEvdAAAAgFzAB4AAABvcmcuZnJlZWRlc2t0b3AucG' +
    '9ydGFsLlJlcXVlc3QAAAYBcwAFAAAAOjEuMjEAAAAIAWcABnVhe3N2fQAAAAAAAwFzAAgAAABSZXNwb25zZQAAAAAAAAAABwFzAAQAAAA6MS40AAAAAAAAAACkAAAABwAA' +
    'AGNob2ljZXMABWEoc3MpAAAAAAAADgAAAGN1cnJlbnRfZmlsdGVyAAgoc2EodXMpKQAAAAAJAAAAQ1NWIGZpbGVzAAAAFwAAAAAAAAAAAAAADgAAACouW2NDXVtzU11bdl' +
    'ZdAAAEAAAAdXJpcwACYXMAAAAAKAAAACMAAABmaWxlOi8vL2hvbWUvdXNlci9iYW5rJTIwJUMzJUJDLmNzdgA=',
  'base64',
);
/**
 * Counted back from the end of the answer, this leads to the first number of its body, the
 * outcome.
 */
const ANSWER_BODY_BYTES = 172;

const choice = { title: 'Choose CSV file', confirmLabel: 'Open CSV', folder: '/home/user', kind: { name: 'CSV files', extension: 'csv' } };

let folder: string;
let bus: Server;
let caller: Socket;
let asked: string;
let answer: Buffer | null;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'lumeto-bus-'));
  asked = '';
  // A fresh copy for each test, since one of them writes into it.
  answer = Buffer.from(ANSWER);
  bus = createServer((socket) => {
    caller = socket;
    // Whoever goes may leave something unread.
    socket.on('error', () => {});
    socket.on('data', (data) => {
      // Gives each byte one character, so that texts can be found between binary numbers.
      asked += data.toString('latin1');
      if (data.includes('AUTH')) socket.write('OK 1234\r\n');
      if (data.includes('Hello')) socket.write(GREETING);
      if (!data.includes('OpenFile')) return;
      // The first 100 bytes of the answer come together with the reply and the rest 20 ms later,
      // so the connection has to hold on to half a message. Without an answer the dialog just
      // stays open.
      socket.write(Buffer.concat([OPENED, answer?.subarray(0, 100) ?? Buffer.alloc(0)]));
      setTimeout(() => answer && socket.write(answer.subarray(100)), 20);
    });
  });
  await new Promise<void>((resolve) => bus.listen(join(folder, 'bus'), resolve));
  // The part after the comma must not end up in the path.
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', `unix:path=${folder}/bus,guid=12`);
});
afterEach(() => {
  vi.unstubAllEnvs();
  bus.close();
  rmSync(folder, { recursive: true });
});

/**
 * As no version is asked for, OpenFile is the second call after Hello, and the recorded reply
 * carries that serial.
 */
const open = (signal = new AbortController().signal) => portalDialog({ opensFolder: false })({ ...choice, signal });

test("asks the desktop in the application's own words, and reads the file it names", async () => {
  expect(await open()).toBe('/home/user/bank ü.csv');
  for (const text of ['Choose CSV file', 'Open CSV', '*.[cC][sS][vV]', '/home/user\0']) expect(asked).toContain(text);
});

test('tells a closed dialog from a desktop that has none', async () => {
  // Turns the outcome from 0, chosen, into 1, closed by the user.
  answer?.writeUInt32LE(1, ANSWER.length - ANSWER_BODY_BYTES);
  expect(await open()).toBeNull();
  // From here on the server hangs up before the sign-in is answered.
  bus.removeAllListeners('connection').on('connection', (socket) => socket.destroy());
  await expect(open()).rejects.toThrow();
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', '');
  await expect(open()).rejects.toThrow('There is no session bus');
});

test('takes its dialog along when it goes', async () => {
  answer = null;
  const going = new AbortController();
  const opened = open(going.signal);
  // The abort has to wait for the call: during the sign-in it would fail with other words.
  await vi.waitFor(() => expect(asked).toContain('OpenFile'));
  going.abort();
  await expect(opened).rejects.toThrow('ended');
  // The server must see the connection go too, because that is what closes the dialog.
  await vi.waitFor(() => expect(caller.destroyed).toBe(true));
});
