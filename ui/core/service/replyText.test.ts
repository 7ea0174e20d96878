/*
 * Checks that a reply read line by line equals the same JSON read at once, that long lists leave
 * the window time to act, and that damaged text is refused.
 */
import { expect, test } from 'vitest';
import { readReply } from './replyText';

const read = (text: string) => readReply(text.split('\n'));

const lines = (records: unknown[]) => `[\n${records.map((record) => JSON.stringify(record)).join(',\n')}\n]`;

test('a long list is read in parts, between which the window answers', async () => {
  // The name holds a line break and a bracket on purpose: JSON escapes the break, so a record
  // still takes up one line.
  const rows = Array.from({ length: 40_000 }, (_, id) => ({ id, name: 'Tesco\n],', dpa: [{ id }], note: 'x'.repeat(100) }));
  const others = rows.slice(0, 5000);
  let turns = 0;
  const count = setInterval(() => (turns += 1));
  const reply = await read(`{"success":true,"transaction":${lines(rows)},"others":${lines(others)},"years":["2026"]}`);
  clearInterval(count);
  expect(reply).toEqual({ success: true, transaction: rows, others, years: ['2026'] });
  expect(turns).toBeGreaterThan(0);
});

test('a text that was cut off is refused, and anybody’s JSON is read', async () => {
  const rows = Array.from({ length: 30_000 }, (_, id) => ({ id, name: 'Tesco' }));
  const text = `{"list":${lines(rows)}}`;
  // The last cut leaves every record whole and loses only the closing brackets, so the final parse
  // has to notice.
  for (const length of [10, text.length / 2, text.length - 3]) await expect(read(text.slice(0, length))).rejects.toThrow();
  expect(await read(JSON.stringify([rows], null, 1))).toEqual([rows]);
});
