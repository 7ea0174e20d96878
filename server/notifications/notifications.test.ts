import { expect, test } from 'vitest';
import { openTestApp } from '#server/testing/testApp';

const note = (id: string, more: object = {}) => ({ id, title: id, message: 'm', eyebrow: 'e', tone: 'info', ...more });

test('an entry is kept once under the id of its client, and once for what it tells of', async () => {
  const app = openTestApp();
  const [ada, bob] = [app.addUser('ada'), app.addUser('bob')];
  const first = await ada.post('/api/notifications', note('a', { sourceKey: 'bank-renewal:1', destination: 'connections' }));
  expect(first).toMatchObject({
    created: true,
    entry: { id: 'a', unread: true, sourceKey: 'bank-renewal:1', sequence: expect.any(String) },
  });
  const repeated = await ada.post('/api/notifications', note('a', { sourceKey: 'bank-renewal:1' }));
  expect(repeated).toEqual({ ...first, resourceVersions: {} });
  expect(await ada.post('/api/notifications', note('b', { sourceKey: 'bank-renewal:1' }))).toMatchObject({
    created: false,
    entry: { id: 'a' },
  });
  expect(await bob.post('/api/notifications', note('a', { sourceKey: 'bank-renewal:1' }))).toMatchObject({ created: true });

  await ada.post('/api/notifications/read', { ids: ['a'] });
  await ada.post('/api/notifications/clear', { through: first.entry.sequence, keepIds: [] });
  for (const id of ['a', 'c'])
    expect(await ada.post('/api/notifications', note(id, { sourceKey: 'bank-renewal:1' })), id).toEqual({
      success: true,
      created: false,
      resourceVersions: {},
    });
});

test('the longest texts a client sends are kept', async () => {
  const user = openTestApp().addUser();
  const longest = { eyebrow: 'é'.repeat(100), title: '🎉'.repeat(100), message: '\n'.repeat(8000), sourceKey: 'k'.repeat(200) };
  expect(await user.post('/api/notifications', note('a', longest))).toMatchObject({ success: true, entry: longest });
  expect(await user.post('/api/notifications', note('b', { title: 'x'.repeat(201) }))).toMatchObject({ success: false });
});

test('history goes back page by page, and clearing leaves what is unread, kept or newer', async () => {
  const user = openTestApp().addUser();
  const sequences: string[] = [];
  for (let index = 0; index < 120; index += 1) sequences.push((await user.post('/api/notifications', note(`n${index}`))).entry.sequence);
  const pages: string[][] = [];
  let cursor = '';
  do {
    const page = await user.get(`/api/notifications?before=${cursor}`);
    pages.push(page.entries.map((entry: { id: string }) => entry.id));
    cursor = page.nextCursor;
  } while (cursor);
  expect(pages.flat()).toEqual(Array.from({ length: 120 }, (_, index) => `n${119 - index}`));

  const ids = pages.flat().slice(20);
  await user.post('/api/notifications/read', { ids: [...ids.slice(0, 99), 'unknown'] });
  expect(await user.post('/api/notifications/read', { ids })).toMatchObject({ success: true, unreadCount: 20 });
  await user.post('/api/notifications', note('late'));
  await user.post('/api/notifications/read', { ids: ['late'] });
  const cleared = await user.post('/api/notifications/clear', { through: sequences[110], keepIds: ['n3'] });
  expect(cleared.keptIds).toEqual(['n3', ...Array.from({ length: 11 }, (_, index) => `n${100 + index}`)]);
  expect(await user.get('/api/notifications')).toMatchObject({ unreadCount: 20, clearedCount: 99, entries: { length: 22 } });
});
