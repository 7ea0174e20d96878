import { randomUUID } from 'node:crypto';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, test, vi } from 'vitest';
import { openTestApp } from '#server/testing/testApp';
import { apiOrigin, settings } from '#settings';
import { createKeyPair } from '../src/main/apiServer/certificate';
import { createNetwork, networkIPC } from '../src/main/ipc/network';
import { setTrustedRendererWindow } from '../src/main/security/trustedRenderer';
import { FakeBridge, FakeWindow } from '../src/main/testing/fakePlatform';
import { MemoryJar } from '../src/main/testing/memoryJar';

afterEach(() => setTrustedRendererWindow(null));

test('a page signs up, hears of its own change, and stays out once it has signed out', async () => {
  const { key, certificate } = await createKeyPair([settings.apiHost]);
  const { server } = openTestApp({ https: { key, cert: certificate } });
  await server.listen({ host: '127.0.0.1', port: 0 });
  const { port } = server.server.address() as AddressInfo;

  const bridge = new FakeBridge();
  const window = new FakeWindow();
  setTrustedRendererWindow(window);
  networkIPC(
    bridge,
    createNetwork({ cookies: new MemoryJar() }, () => ({ address: '127.0.0.1', port, certificate })),
  );
  const ask = async (method: string, path: string, body?: object, csrfToken = '') => {
    const options = {
      url: apiOrigin + path,
      method,
      body: body && JSON.stringify(body),
      headers: { 'Content-Type': 'application/json', 'X-CSRF-Token': csrfToken },
    };
    return JSON.parse(((await bridge.invoke(window, 'network:lumeto', options)) as { body: string }).body);
  };
  const received = (kind: string) =>
    window.page.sent.map(([, notice]) => notice).find((notice) => (notice as { event?: string }).event === kind);

  const signedUp = await ask('POST', '/create', { username: 'Ada', email: 'ada@example.org', password: 'Countess1815', hwid: 'machine-1' });
  expect(signedUp).toMatchObject({ success: true, username: 'Ada' });
  expect(await bridge.invoke(window, 'network:lumeto-trust-state')).toMatchObject({ hasAuth: true });

  await bridge.invoke(window, 'network:lumeto-stream:start', { streamId: randomUUID(), url: `${apiOrigin}/api/events` });
  await vi.waitFor(() => expect(received('resources-snapshot')).toBeDefined());
  const saved = await ask('POST', '/insert/config', { feature_flag: { deskAppearance: 'dark' } }, signedUp.csrfToken);
  expect(saved).toMatchObject({ success: true });
  await vi.waitFor(() => expect(received('resources-changed')).toMatchObject({ data: expect.stringContaining('"config"') }));

  expect(await ask('POST', '/delete/logout', { hwid: 'machine-1' }, 'stale')).toMatchObject({ success: true });
  expect(await bridge.invoke(window, 'network:lumeto-trust-state')).toEqual({ hasAuth: false, hasTrustToken: false, hasTrustUser: false });
  expect(await ask('GET', '/account')).toEqual({ success: false, message: 'Unauthorized' });
  window.page.emit('destroyed');
});
