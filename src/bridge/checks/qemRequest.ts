/*
 * Checks a request that posts a batch of events to one fixed path, either on the API server over
 * HTTPS or on this machine over plain HTTP. Address, method, body and headers are read in that
 * order, and the first failure throws. The result holds the values as read, with the method in
 * upper case and the headers trimmed.
 */
import { pathOf } from '#domain/api/contract';
import { settings } from '#settings';
import type { QemRequestOptions } from '../records.ts';
import { assertAllowedKeys, isPlainRecord } from './plainRecord.ts';
import { readHeaders } from './requestHeaders.ts';
import { byteLength } from './textSize.ts';

export const QEM_LOOPBACK_PORT = 3002;

const QEM_BATCH_PATH = pathOf('POST /qem/events/batch');
const QEM_LOOPBACK_HOSTS = ['127.0.0.1', 'localhost'];
const QEM_OPTION_KEYS = ['body', 'headers', 'method', 'url'];
const QEM_ALLOWED_HEADERS = ['authorization', 'content-type'];
const MAX_QEM_BODY_BYTES = 40 * 1024;
const MAX_QEM_AUTH_HEADER_LENGTH = 4096;
/**
 * Three non-empty parts joined by dots: `Bearer a.b.c` matches and `Bearer a.b` doesn't. Only the
 * shape is tested.
 */
const BEARER_TOKEN = /^Bearer [\w-]+\.[\w-]+\.[\w-]+$/;

interface QemRequest {
  body: string | null;
  headers: Record<string, string>;
  method: string;
  url: string;
}

function isAllowedQemUrl(url: URL): boolean {
  if (url.username || url.password || url.pathname !== QEM_BATCH_PATH || url.search) return false;
  // The parser leaves out the port that belongs to the scheme.
  if (url.protocol === 'https:') return url.hostname === settings.apiHost && url.port === '';
  // The port must be written out here: without one `port` is empty and doesn't equal `'3002'`.
  return url.protocol === 'http:' && QEM_LOOPBACK_HOSTS.includes(url.hostname) && url.port === String(QEM_LOOPBACK_PORT);
}

function normaliseQemHeaders(headers: unknown): Record<string, string> {
  const kept = readHeaders(headers, {
    allowed: QEM_ALLOWED_HEADERS,
    label: 'QEM',
    // `readHeaders` calls this with the name in lower case and before it leaves out empty values,
    // so an empty authorization header fails here as invalid, not below as missing.
    check(name, value) {
      if (name === 'authorization' && (value.length > MAX_QEM_AUTH_HEADER_LENGTH || !BEARER_TOKEN.test(value)))
        throw new Error('QEM authorization header is invalid');
    },
  });
  // Kept names have the page's letter case, so `Authorization` is found only after lowering it.
  if (!Object.keys(kept).some((name) => name.toLowerCase() === 'authorization')) throw new Error('QEM authorization header is required');
  return kept;
}

export function validateQemOptions(options: unknown): QemRequest {
  if (!isPlainRecord(options)) throw new Error('QEM options must be an object');
  assertAllowedKeys(options, QEM_OPTION_KEYS, 'QEM options');

  const url = new URL(String(options.url ?? ''));
  if (!isAllowedQemUrl(url)) throw new Error('QEM URL is not allowed');
  // The URL rule doesn't look at a fragment, so it is removed here before `href` is read.
  url.hash = '';

  const method = String(options.method || 'POST').toUpperCase();
  if (method !== 'POST') throw new Error('QEM method is not allowed');

  const body = options.body ?? null;
  if (body !== null && typeof body !== 'string') throw new Error('QEM body must be a string');
  if (body && byteLength(body) > MAX_QEM_BODY_BYTES) throw new Error('QEM body exceeded size limit');

  return { body, headers: normaliseQemHeaders(options.headers), method, url: url.href };
}

/**
 * Needs no step of its own, since the check's result already has just the four option keys.
 */
export const normaliseQemRequest: (options: unknown) => QemRequestOptions = validateQemOptions;
