import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import https from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createKeyPair } from './certificate.ts';
import { LOOPBACK, openPort, ServerProcess } from './serverProcess.ts';

/** Speaks as the API server does, after a start that takes its time. */
const PROGRAM = `
const https = require('node:https');
const { Server } = require('node:net');
process.once('message', ({ key, certificate }) => setTimeout(() => {
  const server = https.createServer({ key, cert: certificate }, (request, reply) => {
    if (request.url === '/fail') process.exit(1);
    reply.end(String(process.pid));
  });
  process.on('message', (_kind, handle) => (handle instanceof Server ? server.listen(handle) : server.emit('connection', handle)));
  process.send({ ready: true });
}, 400));
process.once('disconnect', () => process.exit());
`;

test('who asks while the server starts gets an answer, also after it has failed', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lumeto-server-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const program = join(folder, 'server.cjs');
  writeFileSync(program, PROGRAM);
  const keyPair = await createKeyPair(['api.example.org']);
  const socket = await openPort(0);
  const { port } = socket.address() as AddressInfo;
  const ask = (path: string) =>
    new Promise<string>((resolve, reject) => {
      const options = { host: LOOPBACK, port, path, ca: keyPair.certificate, servername: 'api.example.org', agent: false, timeout: 10_000 };
      const request = https.get(options, (reply) => void reply.toArray().then((parts) => resolve(parts.join('')), reject));
      request.on('timeout', () => request.destroy(new Error('Nobody answers')));
      request.on('error', reject);
    });

  const server = new ServerProcess(program, folder, keyPair, port);
  await server.start(socket);
  const answers = await Promise.all([ask('/'), ask('/'), pause(200).then(() => ask('/'))]);
  expect(new Set(answers).size).toBe(1);

  await expect(ask('/fail')).rejects.toThrow();
  await pause(150);
  expect(await ask('/')).not.toBe(answers[0]);
  server.leave();
  await ask('/fail').catch(() => {});
});

test('the reason for a server that gives up is known until one stays', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lumeto-server-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [program, obstacle] = [join(folder, 'server.cjs'), join(folder, 'obstacle')];
  writeFileSync(
    program,
    `process.once('message', ({ isSuspect }) => {
      setTimeout(process.exit, 3000);
      if (!require('node:fs').existsSync(${JSON.stringify(obstacle)})) return process.send({ ready: true });
      process.send({ trouble: 'Damaged' + (isSuspect ? ', as before' : ''), isDamage: true }, () => process.exit(1));
    });
    process.once('disconnect', () => process.exit());`,
  );
  const silent = vi.spyOn(console, 'error').mockReturnValue();
  writeFileSync(obstacle, '');
  const socket = await openPort(0);
  const { port } = socket.address() as AddressInfo;
  const server = new ServerProcess(program, folder, await createKeyPair(['api.example.org']), port);
  await server.start(socket);
  await expect.poll(() => server.trouble).toBe('Damaged, as before');
  rmSync(obstacle);
  await expect.poll(() => server.trouble).toBeNull();
  server.leave();
  silent.mockRestore();
});
