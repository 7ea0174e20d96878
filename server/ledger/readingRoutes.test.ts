import { expect, test } from 'vitest';
import { openTestApp } from '#server/testing/testApp';
import { addEntry } from './entries';

test('a query for months and years that no calendar has is answered all the same', async () => {
  const user = openTestApp({ now: () => new Date(2026, 2, 15) }).addUser();
  const ask = async (query: object) => (await user.post('/api/transaction/process', query)).cashFlow?.state;
  const allTime = await ask({ months: [0], viewYears: [1] });
  expect(allTime).toMatchObject({ startYear: 2026 });
  for (const viewYears of [[3_000_000], [2026.5], ['x'], [], null])
    expect(await ask({ months: [13], viewYears }), String(viewYears)).toEqual(allTime);
  expect(await ask({ viewYears: [2025, 3_000_000] })).toMatchObject({ startYear: 2025, totalPerMonth_i: { length: 12 } });
});

test('the trade behind a brokerage row is told to its owner alone', async () => {
  const app = openTestApp();
  const [ada, bob] = [app.addUser('ada'), app.addUser('bob')];
  const brokerage = { id: '20260310-0000-4000-8000-000000000000', rows: [{ label: 'Shares sold', value: '5' }] };
  addEntry(app.context.store, ada.id, { ledger: 'Income', day: 20260310, pence: 5, name: 'NVIDIA', brokerage });
  const path = `/api/snaptrade/activity/${brokerage.id}/details`;
  expect(await ada.get(path)).toMatchObject({ success: true, brokerage });
  expect(await bob.get(path)).toMatchObject({ success: false, message: expect.any(String) });
});
