import { expect, test } from 'vitest';
import { openTestApp } from '#server/testing/testApp';

test('events are kept once, and only with a fresh token', async () => {
  let time = Date.UTC(2026, 4, 20);
  const app = openTestApp({ now: () => new Date(time) });
  const { token, expiresIn } = await app.addUser().post('/qem/ingestion-token');
  expect(token).toMatch(/^[\w-]+\.[\w-]+\.[\w-]+$/);
  const send = async (bearer: string, ids: string[]) => {
    const payload = { events: ids.map((id) => ({ event_id: id, event_name: 'opened' })) };
    return (await app.server.inject({ method: 'POST', url: '/qem/events/batch', payload, headers: { authorization: `Bearer ${bearer}` } }))
      .statusCode;
  };
  expect([await send(token, ['a', 'b']), await send(token, ['b', 'c']), await send(`${token}x`, ['d']), await send('', ['d'])]).toEqual([
    200, 200, 401, 401,
  ]);
  time += expiresIn * 1000;
  expect(await send(token, ['d'])).toBe(401);
  expect(app.context.store.prepare('SELECT event_id FROM usage_events').pluck().all()).toEqual(['a', 'b', 'c']);
});
