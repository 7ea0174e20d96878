/*
 * Pins down the stream checks on both sides: what the page may ask to open, and which of the
 * host's notices reach it. Refused options are recognised by their message, refused notices by
 * null. The shared id and address are valid, so a case that alters one of them fails for that
 * change.
 */
import { expect, test } from 'vitest';
import { apiOrigin } from '#settings';
import { normaliseLumetoStreamEvent, normaliseLumetoStreamState, validateStreamOptions } from './eventStream.ts';

/**
 * The upper-case letters matter: the pattern accepts them, yet the lower-case copy used further
 * down counts as another stream.
 */
const streamId = '0F8FAD5B-d9cb-469f-a165-70867728950e';
const url = `${apiOrigin}/api/events`;

// Replacing `-4` turns the group `469f` into `169f`, and the pattern wants a 4 there. Without an
// address the URL parser itself throws, hence the different message.
test.each([
  ['Lumeto stream options must be an object', null],
  ['Lumeto stream contains an unsupported key', { streamId, url, since: 4 }],
  ['Lumeto stream ID is invalid', { url }],
  ['Lumeto stream ID is invalid', { streamId: streamId.replace('-4', '-1'), url }],
  ['Invalid URL', { streamId }],
  ...[
    `${url}/`,
    `${url}?since=4`,
    `${url}#top`,
    `${apiOrigin}:8443/api/events`,
    `${apiOrigin}/api/config`,
    url.replace('https', 'http'),
    url.replace('//', '//me@'),
  ].map((refused): [string, unknown] => ['Lumeto stream URL is not allowed', { streamId, url: refused }]),
])('%s: %o', (message, options) => expect(() => validateStreamOptions(options)).toThrow(message));

test('starts with a trimmed id and the parsed address', () => {
  // The parser writes the scheme in lower case, while the id loses its surrounding blanks but
  // keeps its letter case.
  expect(validateStreamOptions({ streamId: ` ${streamId}\n`, url: url.replace('https', 'HTTPS') })).toEqual({ streamId, url });
});

test('hands the page its own stream’s events only, within their limits', () => {
  // Both texts are exactly at their limits, so the one extra character in the cases below is
  // enough for a refusal.
  const event = { streamId, event: 'resources-changed', data: 'x'.repeat(16_384), lastEventId: 'i'.repeat(128) };
  expect(normaliseLumetoStreamEvent(event, streamId)).toEqual({ event: event.event, data: event.data, lastEventId: event.lastEventId });
  expect(normaliseLumetoStreamEvent({ streamId, event: 'resources-snapshot' }, streamId)).toMatchObject({ data: '', lastEventId: '' });
  for (const change of [
    { streamId: streamId.toLowerCase() },
    { event: 'ping' },
    { data: `${event.data}x` },
    { lastEventId: `${event.lastEventId}i` },
  ])
    expect(normaliseLumetoStreamEvent({ ...event, ...change }, streamId)).toBeNull();
});

test('hands the page the two states with a status that exists', () => {
  expect(normaliseLumetoStreamState({ streamId, state: 'retrying', statusCode: '403' }, streamId)).toEqual({
    state: 'retrying',
    statusCode: 403,
  });
  // A missing status reads as 0 and doesn't make the notice invalid.
  expect(normaliseLumetoStreamState({ streamId, state: 'open' }, streamId)).toEqual({ state: 'open', statusCode: 0 });
  for (const change of [{ state: 'closed' }, { statusCode: 600 }, { statusCode: 200.5 }, { streamId: '' }])
    expect(normaliseLumetoStreamState({ streamId, state: 'open', ...change }, streamId)).toBeNull();
});
