import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';
import type { FastifyInstance } from 'fastify';

/** Below this the computer's own network is quicker than any compression. */
const SMALLEST_CHARACTERS = 64 * 1024;

const brotli = promisify(brotliCompress);
const gzipped = promisify(gzip);

/** A ledger of many years must stay below the size that clients accept. */
export function compressLargeReplies(server: FastifyInstance): void {
  server.addHook('onSend', async (request, reply, payload) => {
    if (typeof payload !== 'string' || payload.length < SMALLEST_CHARACTERS) return payload;
    const accepted = String(request.headers['accept-encoding'] ?? '').split(/[\s,;]+/);
    reply.header('vary', 'Accept-Encoding, Origin');
    if (accepted.includes('br')) {
      reply.header('content-encoding', 'br').removeHeader('content-length');
      return brotli(payload, { params: { [constants.BROTLI_PARAM_QUALITY]: 1 } });
    }
    if (accepted.includes('gzip')) {
      reply.header('content-encoding', 'gzip').removeHeader('content-length');
      return gzipped(payload, { level: 1 });
    }
    return payload;
  });
}
