import https from 'node:https';
import type { AddressInfo } from 'node:net';
import { expect, test, vi } from 'vitest';
import { isUsable, createKeyPair } from './certificate.ts';

test('A server with this key is trusted for its own host names alone', async () => {
  const { key, certificate } = await createKeyPair(['api.example.localhost', 'example.localhost']);
  const server = https.createServer({ key, cert: certificate }, (_request, response) => response.end('here'));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  const ask = (servername: string, ca?: string) =>
    new Promise<string>((resolve, reject) => {
      const request = https.get({ host: '127.0.0.1', port, servername, ca, agent: false }, (response) => {
        response.setEncoding('utf8').on('data', resolve);
      });
      request.on('error', (error: NodeJS.ErrnoException) => reject(new Error(error.code)));
    });

  await expect(ask('api.example.localhost', certificate)).resolves.toBe('here');
  await expect(ask('bank.example.localhost', certificate)).rejects.toThrow('ERR_TLS_CERT_ALTNAME_INVALID');
  await expect(ask('api.example.localhost')).rejects.toThrow('DEPTH_ZERO_SELF_SIGNED_CERT');
  vi.useFakeTimers({ toFake: ['Date'] });
  for (const year of ['1971', '2026', '2099']) {
    vi.setSystemTime(new Date(year));
    expect(isUsable({ key, certificate }, ['example.localhost']), `with the clock in ${year}`).toBe(true);
  }
  vi.useRealTimers();
  expect(isUsable({ key, certificate }, ['example.localhost', 'other.localhost'])).toBe(false);
  server.close();
});
