import { expect, test } from 'vitest';
import { openTestApp, type TestReply } from '#server/testing/testApp';

const usual = { includeOtherRegions: true, primaryLimit: 7, otherRegionLimit: 2, otherRegionSuggestionLimit: 2, limit: 6 };
const rowsOf = ({ success: _success, ...rows }: TestReply) => Object.values(rows) as { name: string; region: string; image_hash: string }[];

test('a merchant is found by the beginning of any of its names, the region’s own before those of others', async () => {
  const user = openTestApp().addUser();
  const find = async (q: string, region: string) =>
    rowsOf(await user.post('/search/lookup', { ...usual, q, region })).map((row) => `${row.name} (${row.region})`);

  expect(await find('mcdonalds', 'France')).toEqual(["McDonald's (France)"]);
  expect((await find('caffe n', 'United Kingdom'))[0]).toBe('Caffè Nero (United Kingdom)');
  expect(await find('marks and s', 'United Kingdom')).toContain('Marks & Spencer (United Kingdom)');
  expect((await find('tfl', 'United Kingdom'))[0]).toBe('Transport for London (United Kingdom)');
  expect(await find('carr', 'United Kingdom')).toEqual(['Carrefour (France)', 'Carrefour City (France)', 'Carris (Portugal)']);
  expect(await find('  ', 'United Kingdom')).toEqual([]);
  const [exact, ...others] = await find('next', 'United Kingdom');
  expect([exact, others]).toEqual(['Next (United Kingdom)', []]);
});

test('every merchant found has an icon, and an icon is reported once however often', async () => {
  const app = openTestApp();
  const user = app.addUser();
  const [row] = rowsOf(await user.post('/search/lookup', { ...usual, q: 'netflix', region: 'Spain' }));
  const icon = await app.server.inject(`/merchants/${row.image_hash}.webp`);
  expect([icon.statusCode, icon.headers['content-type']]).toEqual([200, 'image/svg+xml']);
  expect((await app.server.inject(`/merchants/${'0'.repeat(32)}.webp`)).statusCode).toBe(404);

  const report = { ...row, reason: 'outdated_branding' };
  for (const _time of [1, 2]) expect((await user.post('/merchant-icons/report', report)).success).toBe(true);
  expect(app.context.store.prepare('SELECT reason FROM merchant_icon_reports').pluck().all()).toEqual(['outdated_branding']);
  expect((await user.post('/merchant-icons/report', { ...report, reason: 'ugly' })).success).toBe(false);
});
