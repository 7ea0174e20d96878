import { expect, test } from 'vitest';
import { openTestApp } from '#server/testing/testApp';
import { openDemoUser } from './demoUser';

test('the demo signs itself in, on the first computer that asks', async () => {
  const app = openTestApp();
  const cookie = (openDemoUser(app.context) as { name: string; value: string }[]).map(({ name, value }) => `${name}=${value}`).join('; ');
  const resume = async (hwid: string) =>
    (await app.server.inject({ method: 'POST', url: '/auth', payload: { hwid, isTrustedCookieResume: true }, headers: { cookie } })).json();
  expect(await resume('machine-1')).toMatchObject({ success: true, username: 'Demo', hasOnboarded: true, hasSeenIntro: true });
  expect(await resume('machine-2')).toMatchObject({ success: false });
});
