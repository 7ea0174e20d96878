import { expect, test } from 'vitest';
import { readQemEvent, safeEventName, safeId, sanitiseProperties } from './usage';

test('identifiers are short and hold nothing but plain characters', () => {
  const values = [' Help  Centre ', 'v1.2.3', 'x'.repeat(130), 0, null, '_private', 'ada@example.org', '12 High St, Leeds'];
  expect(values.map((value) => safeId(value))).toEqual(['help_centre', 'v1.2.3', 'x'.repeat(120), '', '', '', '', '']);
  expect(safeEventName('x'.repeat(81))).toHaveLength(80);
});

test('properties with sensitive names or unsuitable values are left out', () => {
  const sensitive = { 'Merchant Name': 'a', 'merchant-name': 'a', 'bank.name': 'a', amount: 5, Email: 'a', loan: true };
  const unsuitable = { path: 'a/b', record: {}, list: ['a'], nothing: null, endless: Infinity, huge: 1e308, is_internal: 'yes' };
  const suitable = { Source: 'Tool Bar', dwell: 12.345, first: false, visible_to_user: true };
  expect(sanitiseProperties({ ...sensitive, ...unsuitable, ...suitable })).toEqual({
    source: 'tool_bar',
    dwell: 12.35,
    first: false,
    visible_to_user: true,
  });
  const many = Object.fromEntries(Array.from({ length: 40 }, (_, index) => [`p${index}`, index]));
  expect(Object.keys(sanitiseProperties(many))).toHaveLength(30);
});

test('an event that came in holds no more than the application would have sent', () => {
  const event = { event_id: 'a-1', event_name: 'opened', timestamp: '2026-05-20T08:00:00.000Z', user_id_hash: 'A'.repeat(64) };
  const noise = { note: 'Paid Ada £40', container: 'Paid Ada £40', properties: { amount: 40, source: 'toolbar' } };
  expect(readQemEvent({ ...event, ...noise })).toEqual({
    ...event,
    app_version: '',
    container: '',
    environment: '',
    platform: '',
    properties: { source: 'toolbar' },
    screen: '',
    session_id: '',
    user_id_hash: 'a'.repeat(64),
  });
  const broken = [null, 'event', { ...event, event_id: '' }, { ...event, timestamp: 'today' }, { ...event, user_id_hash: 'ada' }];
  expect(broken.map(readQemEvent)).toEqual([null, null, null, null, null]);
});
