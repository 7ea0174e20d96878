import { expect, test } from 'vitest';
import { openTestApp } from '#server/testApp';

test('a query for months and years that no calendar has is answered all the same', async () => {
  const user = openTestApp({ now: () => new Date(2026, 2, 15) }).addUser();
  const ask = async (query: object) => (await user.post('/api/transaction/process', query)).cashFlow?.state;
  const allTime = await ask({ months: [0], viewYears: [1] });
  expect(allTime).toMatchObject({ startYear: 2026 });
  for (const viewYears of [[3_000_000], [2026.5], ['x'], [], null]) expect(await ask({ months: [13], viewYears }), String(viewYears)).toEqual(allTime);
  expect(await ask({ viewYears: [2025, 3_000_000] })).toMatchObject({ startYear: 2025, totalPerMonth_i: { length: 12 } });
});
