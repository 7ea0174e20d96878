import { expect, test } from 'vitest';
import { settings } from '#settings';
import { startHttpsServer } from '../testing/httpsServer.ts';
import { HttpsTransport } from './fragments/transport.ts';
import { checkOnline } from './network.ts';

test('is online with any answer, and offline without', async () => {
  const server = await startHttpsServer(settings.connectivityHost, (_request, reply) => reply.writeHead(500).end());
  const online = new HttpsTransport(server.locateServer);
  expect(await checkOnline(online)).toBe(true);
  await server.close();
  expect(await checkOnline(online)).toBe(false);
});
