import { beforeEach, expect, test } from 'vitest';
import type { MappingContent } from '#domain/savedMapping';
import { openTestApp, type TestApp, type TestUser } from '#server/testing/testApp';

let app: TestApp;
let user: TestUser;

const mapping: MappingContent = {
  version: 1,
  csvFileName: 'october.csv',
  headers: [{ id: 'csv_0', label: 'Payee', position: { x: 0, y: 50 } }],
  connections: [{ source: 'csv_0', target: 'merchant' }],
  labelBlocks: [],
  conditionBlocks: [],
  leftOut: [
    { column: 'State', values: ['Declined'] },
    { column: 'Payee', values: ['Easy Saver'], areNames: true },
  ],
};
const save = (body: object) => user.post('/api/bulk-import/mappings', { title: 'Monzo', mapping, ...body });
const titles = async (who = user) => (await who.get('/api/bulk-import/mappings')).mappings.map(({ title }: { title: string }) => title);

beforeEach(() => {
  let minute = 0;
  app = openTestApp({ now: () => new Date(2026, 9, 20, 12, minute++) });
  user = app.addUser();
});

test('a mapping comes back as it was saved, is saved over, copied and deleted', async () => {
  const first = await save({});
  expect(first).toMatchObject({ success: true, mapping: { ...mapping, title: 'Monzo' } });
  expect(Object.keys(first.resourceVersions)).toEqual(['bulkImportMap']);
  const { id } = first.mapping;
  await save({ title: 'Copy' });
  expect(await titles()).toEqual(['Copy', 'Monzo']);
  await save({ id, title: 'Monzo', mapping: { ...mapping, connections: [] } });
  const { mappings } = await user.get('/api/bulk-import/mappings');
  expect(mappings).toMatchObject([{ id, connections: [] }, { title: 'Copy' }]);
  expect((await user.post('/delete/bulk-import/mapping', { id })).mappings).toHaveLength(1);
  expect(await save({ id })).toMatchObject({ success: false, message: 'It was deleted meanwhile. Save it as a new map.' });
});

test('a mapping that another device has changed is not saved over, but for a save that is sent again', async () => {
  const { id, savedAt } = (await save({})).mapping;
  const theirs = { id, savedAt, mapping: { ...mapping, connections: [] } };
  const saved = await save(theirs);
  expect(saved.success).toBe(true);
  expect(await save({ id, savedAt, mapping: { ...mapping, leftOut: [] } })).toMatchObject({
    success: false,
    message: 'It was changed on another device meanwhile. Save it as a new map.',
  });
  expect((await save(theirs)).success).toBe(true);
});

test('a first save that is sent again for want of an answer leaves one mapping', async () => {
  await save({ key: 'a' });
  await save({ key: 'a', title: 'Monzo card' });
  await save({ key: 'b' });
  await app.addUser('Other').post('/api/bulk-import/mappings', { key: 'a', title: 'Theirs', mapping });
  expect(await titles()).toEqual(['Monzo', 'Monzo card']);
});

test('nobody reaches the mappings of somebody else', async () => {
  const { id } = (await save({})).mapping;
  const other = app.addUser('Other');
  expect(await titles(other)).toEqual([]);
  expect(await other.post('/delete/bulk-import/mapping', { id })).toMatchObject({ success: false });
  expect(await other.post('/api/bulk-import/mappings', { id, title: 'Mine', mapping })).toMatchObject({ success: false });
  expect(await titles()).toEqual(['Monzo']);
});

test.each<[string, object]>([
  ['no title', { title: ' ' }],
  ['a title that no card holds', { title: 'x'.repeat(81) }],
  ['nothing mapped', { mapping: {} }],
  ['a place that is none', { mapping: { ...mapping, headers: [{ id: 'csv_0', label: 'Payee', position: { x: 'left', y: 0 } }] } }],
  ['more than fits', { mapping: { ...mapping, leftOut: [{ column: 'Id', values: ['x'.repeat(600_000)] }] } }],
])('%s is refused and changes nothing', async (_name, fault) => {
  expect(await save(fault)).toMatchObject({ success: false });
  expect(await titles()).toEqual([]);
});
