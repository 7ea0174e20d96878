import http, { type ClientRequest, type IncomingHttpHeaders, type IncomingMessage } from 'node:http';
import https from 'node:https';
import { promisify } from 'node:util';
import { brotliDecompress, gunzip, inflate } from 'node:zlib';

const MAX_RESPONSE_BYTES = 5 * 1024 * 1024;
const DEFAULT_TIMEOUT_MS = 15_000;

/** A server on this computer that answers for a host name, and the one certificate it is trusted with. */
interface ServerAddress {
  address: string;
  port: number;
  /** PEM. */
  certificate: string;
}

export type LocateServer = (hostname: string) => ServerAddress | null;

interface TransportRequest {
  hostname: string;
  path: string;
  method?: string;
  headers?: Record<string, string>;
  body?: string | null;
  /** Milliseconds of silence on the connection, not of the whole request. */
  timeout?: number;
}

interface TransportReply {
  statusCode: number;
  statusMessage: string;
  headers: IncomingHttpHeaders;
  body: string;
}

/** The host's way out: certificates are always checked, a local server's against its own. */
export class HttpsTransport {
  constructor(private readonly locateServer: LocateServer) {}

  open({ hostname, path, method = 'GET', headers, timeout = DEFAULT_TIMEOUT_MS }: TransportRequest): ClientRequest {
    const server = this.locateServer(hostname);
    const target = server
      ? { host: server.address, port: server.port, servername: hostname, ca: server.certificate }
      : { host: hostname, port: 443 };
    const request = https.request({ ...target, path, method, headers: { Host: hostname, ...headers }, timeout });
    limitHandshake(request, timeout);
    return request;
  }

  requestHttps(request: TransportRequest): Promise<TransportReply> {
    return exchange(this.open(request), request.body, 'HTTPS');
  }
}

export function requestHttp(request: TransportRequest & { port: number }): Promise<TransportReply> {
  const { hostname, port, path, method = 'GET', headers, timeout = DEFAULT_TIMEOUT_MS } = request;
  return exchange(http.request({ host: hostname, port, path, method, headers, timeout }), request.body, 'HTTP');
}

/** Node takes its own greeting for traffic, and would wait twice as long for a server that never greets back. */
function limitHandshake(request: ClientRequest, timeout: number): void {
  const silence = setTimeout(() => request.emit('timeout'), timeout);
  const stop = (): void => clearTimeout(silence);
  request.once('close', stop);
  request.once('socket', (socket) => (socket.connecting ? socket.once('secureConnect', stop) : stop()));
}

function exchange(outgoing: ClientRequest, body: string | null | undefined, protocol: string): Promise<TransportReply> {
  return new Promise((resolve, reject) => {
    outgoing.on('timeout', () => outgoing.destroy(new Error(`${protocol} request timed out`)));
    outgoing.on('error', reject);
    outgoing.on('response', (incoming) => readResponse(incoming).then(resolve, reject));
    outgoing.end(body || undefined);
  });
}

async function readResponse(incoming: IncomingMessage): Promise<TransportReply> {
  const chunks: Buffer[] = [];
  let size = 0;
  // Leaving the loop early drops the connection, and with it the rest of the reply.
  for await (const chunk of incoming as AsyncIterable<Buffer>) {
    size += chunk.length;
    if (size > MAX_RESPONSE_BYTES) throw new Error('Response exceeded size limit');
    chunks.push(chunk);
  }
  const decoded = await decodeResponse(Buffer.concat(chunks), incoming.headers['content-encoding'] ?? '');
  return {
    statusCode: incoming.statusCode ?? 0,
    statusMessage: incoming.statusMessage ?? '',
    headers: incoming.headers,
    body: decoded.toString('utf8'),
  };
}

const decoders: [name: string, decode: (bytes: Buffer) => Promise<Buffer>][] = [
  ['br', promisify<Buffer, Buffer>(brotliDecompress)],
  ['gzip', promisify<Buffer, Buffer>(gunzip)],
  ['deflate', promisify<Buffer, Buffer>(inflate)],
];

async function decodeResponse(bytes: Buffer, encoding: string): Promise<Buffer> {
  const name = encoding.toLowerCase();
  // A reply without a body, such as 304, may still name the encoding that the body would have had.
  if (bytes.length === 0 || name === '' || name === 'identity') return bytes;
  const decoder = decoders.find(([known]) => name.includes(known));
  if (!decoder) throw new Error(`Unsupported content encoding: ${encoding}`);
  return decoder[1](bytes);
}
