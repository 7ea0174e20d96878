import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, statSync } from 'node:fs';
import https from 'node:https';
import { createServer, type AddressInfo } from 'node:net';
import { join } from 'node:path';
import { build } from 'vite';
import { expect, onTestFinished, test } from 'vitest';
import { settings } from '#settings';
import { createKeyPair } from '../src/main/apiServer/certificate';

test('the server listens on the port it is handed, keeps its files private, and ends with the application', async () => {
  const folder = mkdtempSync(join(import.meta.dirname, '../node_modules/.server-test-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  await build({
    configFile: false,
    logLevel: 'error',
    build: { ssr: join(import.meta.dirname, '../server/main.ts'), outDir: folder, target: 'node20' },
  });

  const identity = await createKeyPair([settings.apiHost]);
  const port = createServer().listen(0, '127.0.0.1');
  await once(port, 'listening');
  const { port: number } = port.address() as AddressInfo;
  const server = fork(join(folder, 'main.js'), { env: { ...process.env, LUMETO_SERVER_DATA: folder } });
  server.send(identity);
  expect(await once(server, 'message')).toContainEqual({ ready: true, cookies: [] });
  server.send('port', port, () => port.close());
  const [reply] = await once(
    https.get({ host: '127.0.0.1', port: number, path: '/generate_204', servername: settings.apiHost, ca: identity.certificate }),
    'response',
  );
  expect(reply.statusCode).toBe(204);
  for (const file of ['lumeto.db', 'secret.key']) expect(statSync(join(folder, file)).mode & 0o077).toBe(0);

  server.disconnect();
  expect(await once(server, 'exit')).toContain(0);
});
