/*
 * Sends requests through the usage endpoints of a test app and then reads the usage_events table
 * directly, because a reply of 200 doesn't tell which events of a batch were stored. One test
 * takes a single token through good, repeated, oversized and late deliveries. The other follows
 * what two accounts send until one of them is deleted.
 */
import { expect, test } from 'vitest';
import { hashPassword } from '#server/accounts/credentials';
import { usageHash } from '#server/accounts/users';
import { openTestApp, type TestApp } from '#server/testing/testApp';

/**
 * Matches no account's hash, so `keep` takes it from whichever sender delivers it.
 */
const installation = 'f'.repeat(64);

const eventOf = (id: string, user_id_hash = installation, more = {}) => ({
  event_id: id,
  event_name: 'app_opened',
  timestamp: '2026-05-20T08:00:00.000Z',
  user_id_hash,
  ...more,
});

async function send(app: TestApp, token: string, events: object[]): Promise<number> {
  const headers = { authorization: `Bearer ${token}` };
  return (await app.server.inject({ method: 'POST', url: '/qem/events/batch', payload: { events }, headers })).statusCode;
}

const keptIds = (app: TestApp) => app.context.store.prepare('SELECT event_id FROM usage_events ORDER BY event_id').pluck().all();

test('events are kept once, and only with a fresh token', async () => {
  let time = Date.UTC(2026, 4, 20);
  const app = openTestApp({ now: () => new Date(time) });
  const { token, expiresIn } = await app.addUser().post('/qem/ingestion-token');
  expect(token).toMatch(/^[\w-]+\.[\w-]+\.[\w-]+$/);
  // The array awaits its entries in order, so each batch meets what the earlier ones stored: the
  // second `b` is ignored, and `broken` is dropped without spoiling its batch. The 51 events stay
  // well under the byte limit and fail on their number alone, while one note of 41,000 characters
  // exceeds the 40,960 bytes.
  expect([
    await send(app, token, [eventOf('a'), eventOf('b'), { event_id: 'broken' }]),
    await send(app, token, [eventOf('b'), eventOf('c')]),
    await send(app, `${token}x`, [eventOf('d')]),
    await send(app, '', [eventOf('d')]),
    await send(app, token, []),
    await send(
      app,
      token,
      Array.from({ length: 51 }, (_, index) => eventOf(`e${index}`)),
    ),
    await send(app, token, [eventOf('d', installation, { note: 'x'.repeat(41_000) })]),
  ]).toEqual([200, 200, 401, 401, 400, 400, 413]);
  // Lands exactly on the token's `exp`, which already counts as run out, since `userOfToken` wants
  // it to be later than now.
  time += expiresIn * 1000;
  expect(await send(app, token, [eventOf('d')])).toBe(401);
  expect(keptIds(app)).toEqual(['a', 'b', 'c']);
});

test('nobody speaks for another account, and with an account goes all it has sent', async () => {
  const app = openTestApp();
  const [ada, bob] = [app.addUser('ada'), app.addUser('bob')];
  const [adasToken, bobsToken] = [(await ada.post('/qem/ingestion-token')).token, (await bob.post('/qem/ingestion-token')).token];
  const [adasHash, bobsHash] = [ada, bob].map(({ id }) => usageHash(app.context, id));
  // `a2` names an installation and is kept under Ada as its sender; `a3` names Bob's account and
  // is dropped, though the reply doesn't say so.
  await send(app, adasToken, [eventOf('a1', adasHash), eventOf('a2'), eventOf('a3', bobsHash)]);
  await send(app, bobsToken, [eventOf('b1', bobsHash)]);
  expect(keptIds(app)).toEqual(['a1', 'a2', 'b1']);

  // The deletion asks for the current password, so a known one is stored first.
  app.context.store.prepare('UPDATE users SET password_hash = ? WHERE id = ?').run(await hashPassword('Difference1', 4), ada.id);
  expect(await ada.post('/account/delete', { currentPassword: 'Difference1', confirmation: 'DELETE' })).toMatchObject({ success: true });
  // This token hasn't run out and its signature still fits; the check with `isLeaving` is what
  // refuses it.
  expect(await send(app, adasToken, [eventOf('a4', adasHash)])).toBe(401);
  expect(keptIds(app)).toEqual(['b1']);
});
