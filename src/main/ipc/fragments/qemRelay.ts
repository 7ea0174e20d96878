import { QEM_LOOPBACK_PORT, validateQemOptions } from '#bridge/checks/qemRequest';
import type { QemProxyReply } from '#bridge/records';
import { appOrigin } from '#settings';
import { requestHttp, type HttpsTransport } from './transport.ts';

const QEM_TIMEOUT_MS = 5000;

/** Carries a batch of usage events to the collector, which knows its sender by the bearer token alone. */
export async function requestQem(transport: Pick<HttpsTransport, 'requestHttps'>, options: unknown = {}): Promise<QemProxyReply> {
  const { body, headers, method, url } = validateQemOptions(options);
  const { hostname, pathname, protocol } = new URL(url);
  const request = {
    hostname,
    method,
    path: pathname,
    headers: {
      Accept: 'application/json',
      Origin: appOrigin,
      ...headers,
      ...(body ? { 'Content-Length': String(Buffer.byteLength(body)) } : {}),
    },
    body,
    timeout: QEM_TIMEOUT_MS,
  };
  const reply = await (protocol === 'https:' ? transport.requestHttps(request) : requestHttp({ ...request, port: QEM_LOOPBACK_PORT }));
  return { body: reply.body, statusCode: reply.statusCode, statusMessage: reply.statusMessage };
}
