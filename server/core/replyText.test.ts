import { expect, test } from 'vitest';
import { writeReply } from './replyText';

test('a reply is JSON, and a long list in it has several lines', () => {
  const record = { name: 'Break\n], {"a', date: new Date(0), none: undefined };
  const list = Array.from({ length: 1501 }, () => record);
  const reply = { success: true, missing: undefined, list, short: [record], count: 2 };
  const text = writeReply(reply);
  expect(JSON.parse(text)).toEqual(JSON.parse(JSON.stringify(reply)));
  expect(text.split('\n').map((line) => line.split('Break').length - 1)).toEqual([0, 1000, 501, 1]);
  expect(writeReply({ short: [record] })).toBe(JSON.stringify({ short: [record] }));
});
