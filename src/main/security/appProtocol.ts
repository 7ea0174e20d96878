import { readFile } from 'node:fs/promises';
import { extname, isAbsolute, join, relative, resolve } from 'node:path';
import type { Platform, SchemeReply, SchemeRequest } from '../platform/types.ts';
import { isStructurallyTrustedLumetoUrl } from './trustedRenderer.ts';

const CONTENT_TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.mp4': 'video/mp4',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webm': 'video/webm',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};

/** Asked for with a click, these two reach the person without any permission rule being heard. */
const PERMISSIONS_POLICY = 'display-capture=(), fullscreen=()';

const NOT_FOUND: SchemeReply = { status: 404, headers: { 'content-type': 'text/plain' }, body: Buffer.from('Not found') };

/** Serves the workspace's own files, and nothing outside their folder. */
export function registerAppProtocol(platform: Pick<Platform, 'appPath' | 'isPackaged' | 'serveScheme'>): void {
  if (platform.isPackaged) serveFolder(platform, join(platform.appPath, 'dist'));
}

/** Takes the place of the folder that was served before. */
export function serveFolder(platform: Pick<Platform, 'serveScheme'>, folder: string): void {
  platform.serveScheme((request) => serveFile(folder, request));
}

async function serveFile(folder: string, { url, headers }: SchemeRequest): Promise<SchemeReply> {
  if (!isStructurallyTrustedLumetoUrl(url)) return NOT_FOUND;
  const path = decodeURIComponent(new URL(url).pathname) || '/';
  const file = resolve(folder, `.${path === '/' ? '/index.html' : path}`);
  const place = relative(folder, file);
  if (place.startsWith('..') || isAbsolute(place)) return NOT_FOUND;
  const body = await readFile(file);
  return cutToRange(headers.range, {
    status: 200,
    headers: {
      'content-type': CONTENT_TYPES[extname(file).toLowerCase()] ?? 'application/octet-stream',
      'permissions-policy': PERMISSIONS_POLICY,
    },
    body,
  });
}

/** Videos are asked for in ranges when they are wound. */
function cutToRange(range: string | undefined, reply: SchemeReply): SchemeReply {
  const [, first = '', last = ''] = /^bytes=(\d+)-(\d*)$/.exec(range ?? '') ?? [];
  const size = reply.body.length;
  const start = Number(first);
  if (!first || start >= size) return reply;
  const end = Math.min(last ? Number(last) : size - 1, size - 1);
  return {
    status: 206,
    headers: { ...reply.headers, 'accept-ranges': 'bytes', 'content-range': `bytes ${start}-${end}/${size}` },
    body: reply.body.subarray(start, end + 1),
  };
}
