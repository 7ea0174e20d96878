import { expect, test } from 'vitest';
import { BrokerageLinks } from '#server/brokerage/links';
import { BrokerageSandbox } from '#server/brokerage/sandbox/sandbox';
import { happen } from '#server/brokerage/sandbox/staging';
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

test('a dividend at the demo’s brokerage is one activity, and no second one makes up for it', async () => {
  const { context } = openTestApp();
  openDemoUser(context);
  const sandbox = new BrokerageSandbox(context);
  const portal = context.store.prepare('SELECT portal_id FROM brokerage_links').pluck().get() as string;
  const paid = sandbox.accounts(portal).map((account) => happen(account, 'dividend', 2500, context.now()));
  sandbox.keep(portal, paid);
  await new BrokerageLinks(context, sandbox).readLinked();
  expect(context.store.prepare("SELECT type, pence FROM brokerage_activities WHERE state = 'open'").raw().all()).toEqual([
    ['dividend', 2500],
  ]);
});
