/*
 * Checks a request to the API server and rebuilds it from the values it has read. The address
 * comes first, because the path rule needs the parsed pathname and the method rule needs that
 * path. Body and headers follow, and the first failure throws. `validateLumetoOptions` gives the
 * full result with the path split out, and `normaliseLumetoRequest` cuts it back to the shape of
 * the options.
 */
import { settings } from '#settings';
import type { LumetoRequestOptions } from '../records.ts';
import { isAllowedLumetoMethod, isAllowedLumetoPath } from './lumetoPaths.ts';
import { assertAllowedKeys, isPlainRecord } from './plainRecord.ts';
import { readHeaders } from './requestHeaders.ts';
import { byteLength } from './textSize.ts';

export const LUMETO_HOST = settings.apiHost;
const MAX_LUMETO_BODY_BYTES = 5 * 1024 * 1024;

const LUMETO_OPTION_KEYS = ['body', 'headers', 'method', 'url'];
const LUMETO_ALLOWED_HEADERS = ['accept', 'content-type', 'x-csrf-token', 'x-requested-with', 'if-none-match'];

interface LumetoRequest {
  body: string | null;
  headers: Record<string, string>;
  method: string;
  /** With the query. */
  path: string;
  pathname: string;
  url: string;
}

function normaliseLumetoHeaders(headers: unknown): Record<string, string> {
  return readHeaders(headers, { allowed: LUMETO_ALLOWED_HEADERS, label: 'Lumeto' });
}

/** The host's check, which the bridge runs too, so that a request the host would refuse never leaves the page. */
export function validateLumetoOptions(options: unknown): LumetoRequest {
  if (!isPlainRecord(options)) throw new Error('Lumeto options must be an object');
  assertAllowedKeys(options, LUMETO_OPTION_KEYS, 'Lumeto options');

  const url = new URL(String(options.url ?? ''));
  if (url.protocol !== 'https:' || url.hostname !== LUMETO_HOST || url.username || url.password)
    throw new Error('Lumeto URL is not allowed');
  // A fragment is dropped, not refused, while the query stays: `/a?b=1#c` leaves the path
  // `/a?b=1`.
  url.hash = '';
  // Works on the parsed pathname, in which `..` segments are already resolved.
  if (!isAllowedLumetoPath(url.pathname)) throw new Error('Lumeto path is not allowlisted');

  // An empty or missing method means GET. Upper case is needed because the rule compares exactly.
  const method = String(options.method || 'GET').toUpperCase();
  if (!isAllowedLumetoMethod(url.pathname, method)) throw new Error('Lumeto method is not allowed');

  const body = options.body ?? null;
  if (body !== null && typeof body !== 'string') throw new Error('Lumeto body must be a string');
  // Null and empty text skip the measuring and stay distinct in the result. Exactly 5,242,880
  // still passes.
  if (body && byteLength(body) > MAX_LUMETO_BODY_BYTES) throw new Error('Lumeto body exceeded size limit');

  return {
    body,
    headers: normaliseLumetoHeaders(options.headers),
    method,
    path: url.pathname + url.search,
    pathname: url.pathname,
    url: url.href,
  };
}

/** What the bridge sends on: the options as the check read them. */
export function normaliseLumetoRequest(options: unknown): LumetoRequestOptions {
  // Leaves out `path` and `pathname`: they aren't option keys, so a second run of the check would
  // refuse them.
  const { body, headers, method, url } = validateLumetoOptions(options);
  return { body, headers, method, url };
}
