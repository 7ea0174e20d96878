import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { parseSetCookieHeader } from './setCookie.ts';

const URL_OF_REQUEST = 'https://api.lumeto.example/auth';
const NOW = Date.parse('2026-06-01T12:00:00Z') / 1000;
const FUTURE = 'Wed, 01 Jul 2026 12:00:00 GMT';
const PAST = 'Fri, 01 May 2026 12:00:00 GMT';

beforeEach(() => void vi.useFakeTimers({ now: NOW * 1000, toFake: ['Date'] }));
afterEach(() => void vi.useRealTimers());

test('a bare pair becomes a secure cookie of the whole host', () => {
  expect(parseSetCookieHeader('lumeto_auth = a=b ', URL_OF_REQUEST)).toEqual({
    name: 'lumeto_auth',
    remove: false,
    details: {
      name: 'lumeto_auth',
      value: ' a=b',
      domain: 'api.lumeto.example',
      path: '/',
      hostOnly: true,
      secure: true,
      httpOnly: false,
      sameSite: 'unspecified',
    },
  });
});

test.each([
  [
    'Domain=.LUMETO.example; HttpOnly; Path=/auth; SameSite=None',
    { domain: 'lumeto.example', hostOnly: false, httpOnly: true, path: '/auth', sameSite: 'none' },
  ],
  ['Domain=eto.example; Path=; SameSite=other', { domain: 'api.lumeto.example', hostOnly: true, path: '/', sameSite: 'unspecified' }],
  ['Max-Age=60', { expires: NOW + 60 }],
  ['Max-Age=soon; Expires=never', {}],
  [`Max-Age=0; Expires=${FUTURE}`, { expires: Date.parse(FUTURE) / 1000 }],
])('reads %s', (attributes, details) => {
  expect(parseSetCookieHeader(`a=1; ${attributes}`, URL_OF_REQUEST)).toMatchObject({ remove: false, details });
});

test.each(['Max-Age=0', 'Max-Age=-5', `Expires=${PAST}`, `Expires=${PAST}; Max-Age=60`, `Expires=${FUTURE}; Max-Age=0`])(
  '%s deletes',
  (attributes) => {
    expect(parseSetCookieHeader(`a=1; ${attributes}`, URL_OF_REQUEST)?.remove).toBe(true);
  },
);

test.each(['', 'a', '=1', ' =1'])('"%s" names no cookie', (header) => {
  expect(parseSetCookieHeader(header, URL_OF_REQUEST)).toBeNull();
});
