import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { FakePlatform } from '../testing/fakePlatform.ts';
import { registerAppProtocol } from './appProtocol.ts';

const platform = new FakePlatform();

beforeAll(() => {
  platform.appPath = mkdtempSync(join(tmpdir(), 'lumeto-protocol-'));
  for (const folder of ['dist/..hidden', 'dist/assets/video']) mkdirSync(join(platform.appPath, folder), { recursive: true });
  for (const file of ['secret.txt', 'dist/index.html', 'dist/..hidden/file.txt', 'dist/assets/video/my intro.webm']) {
    writeFileSync(join(platform.appPath, file), `content of ${file}`);
  }
  registerAppProtocol(platform);
});

afterAll(() => rmSync(platform.appPath, { recursive: true }));

const request = async (url: string, headers = {}) => {
  const reply = await platform.schemeHandler?.({ url, headers });
  return reply && [reply.status, reply.headers['content-type'], reply.body.toString()];
};

test.each(['lumeto://app', 'lumeto://app/', 'lumeto://app/index.html?query#fragment'])('serves the workspace at %s', async (url) => {
  expect(await request(url)).toEqual([200, 'text/html; charset=utf-8', 'content of dist/index.html']);
});

test('serves a part of a video', async () => {
  const url = 'lumeto://app/assets/video/my%20intro.webm';
  expect(await request(url, { range: 'bytes=11-14' })).toEqual([206, 'video/webm', 'dist']);
  expect(await request(url)).toEqual([200, 'video/webm', 'content of dist/assets/video/my intro.webm']);
});

test.each(['lumeto://app/..%2fsecret.txt', 'lumeto://app/..hidden/file.txt', 'lumeto://other/index.html', 'lumeto://app:80/'])(
  'finds nothing at %s',
  async (url) => {
    expect(await request(url)).toEqual([404, 'text/plain', 'Not found']);
  },
);

test('fails for a file that is missing and for an address that cannot be read', async () => {
  await expect(request('lumeto://app/missing.js')).rejects.toThrow('ENOENT');
  await expect(request('lumeto://app/%')).rejects.toThrow('URI');
});
