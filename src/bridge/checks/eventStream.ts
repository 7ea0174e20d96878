/*
 * Checks the event stream at its two ends. Options for starting one are refused by throwing, and
 * give back a trimmed id and the parsed address. Notices are matched to a stream by that id and
 * give null when they belong to another stream or break a limit. What passes is a frozen object
 * without the id.
 */
import { pathOf } from '#domain/api/contract';
import { settings } from '#settings';
import type { LumetoStreamStartOptions } from '../records.ts';
import type { DeliveredStreamEvent, DeliveredStreamState } from '../surface.ts';
import { assertAllowedKeys, isPlainRecord } from './plainRecord.ts';

export const MAX_STREAM_EVENT_BYTES = 16 * 1024;

const LUMETO_STREAM_PATHS = [pathOf('GET /api/events')];
const DELIVERED_EVENTS = ['resources-changed', 'resources-snapshot'];
const MAX_EVENT_ID_LENGTH = 128;
const STREAM_ID_PATTERN = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;

export function normaliseLumetoStreamUrl(value: unknown): string {
  // A missing address becomes empty text, on which the parser throws its own error before the
  // check below is reached.
  const url = new URL(String(value ?? ''));
  // The parser empties `port` when it is the scheme's default, so an explicit 443 passes and 8443
  // is refused.
  const isAllowed =
    url.protocol === 'https:' &&
    url.hostname === settings.apiHost &&
    !(url.port || url.username || url.password || url.search || url.hash) &&
    LUMETO_STREAM_PATHS.includes(url.pathname);
  if (!isAllowed) throw new Error('Lumeto stream URL is not allowed');
  return url.href;
}

export function validateStreamOptions(options: unknown): LumetoStreamStartOptions {
  if (!isPlainRecord(options)) throw new Error('Lumeto stream options must be an object');
  assertAllowedKeys(options, ['streamId', 'url'], 'Lumeto stream');
  const streamId = String(options.streamId ?? '').trim();
  // Tested after trimming, and the trimmed id is what the caller gets. Upper-case letters pass and
  // are kept.
  if (!STREAM_ID_PATTERN.test(streamId)) throw new Error('Lumeto stream ID is invalid');
  return { streamId, url: normaliseLumetoStreamUrl(options.url) };
}

/** The event for the page, or null when it is not for this stream or not one the page knows. */
export function normaliseLumetoStreamEvent(payload: unknown, streamId: string): DeliveredStreamEvent | null {
  // An exact comparison: an id that differs only in letter case belongs to another stream.
  if (!isPlainRecord(payload) || payload.streamId !== streamId) return null;
  const event = String(payload.event ?? '');
  const data = String(payload.data ?? '');
  const lastEventId = String(payload.lastEventId ?? '');
  if (!DELIVERED_EVENTS.includes(event) || data.length > MAX_STREAM_EVENT_BYTES || lastEventId.length > MAX_EVENT_ID_LENGTH) return null;
  return Object.freeze({ data, event, lastEventId });
}

export function normaliseLumetoStreamState(payload: unknown, streamId: string): DeliveredStreamState | null {
  if (!isPlainRecord(payload) || payload.streamId !== streamId) return null;
  const { state } = payload;
  // `'403'` becomes 403, while a missing or non-numeric status becomes 0 and passes. Numbers such
  // as 600 or 200.5 survive this line and are refused below.
  const statusCode = Number(payload.statusCode) || 0;
  if (state !== 'open' && state !== 'retrying') return null;
  if (!Number.isInteger(statusCode) || statusCode < 0 || statusCode > 599) return null;
  return Object.freeze({ state, statusCode });
}
